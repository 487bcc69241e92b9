/** What the agent's and the studio's checks were about. */
import type { AgentEvent, ToolResultEvent } from '../../../common/agent/agent-events.ts';
import type { Artifact } from '../../workspace/artifact.ts';

export type CheckedFiles = NonNullable<Artifact['component']>;

const checked = new WeakMap<AgentEvent, CheckedFiles>();

/** For a check that reads the files by itself. Others were given their text. */
export function noteFiles(event: AgentEvent, files: CheckedFiles | null): void {
  if (files) checked.set(event, files);
}

/** Whether the files still hold what the check has seen of them, as far as anybody knows. */
export function areAsChecked(event: ToolResultEvent, kinds: readonly (keyof CheckedFiles)[], now: CheckedFiles) {
  const seen: Record<string, unknown> = { ...checked.get(event), ...event.input };
  return kinds.every((kind) => {
    const text = seen[kind];
    return typeof text !== 'string' || unformatted(text) === unformatted(now[kind]);
  });
}

/** A formatter may go over each file that is written. */
const unformatted = (text: string) => text.replace(/[\s'"`;,()]+/g, '');
