import type { PlatformJobEvent } from '../../../common/platforms/platform-job.ts';
import type { FollowedJob } from '../../workspace/followed-job.ts';

export interface Stage {
  title: string;
  state: 'pending' | 'running' | 'done' | 'failed';
}

/** In the job's order. `from` is the share of the whole, in per cent, that is behind it when the stage begins. */
const STAGES = [
  { title: 'Tokens and specs', from: 2, steps: /^(copy_|create_platforms)/ },
  { title: 'Component library', from: 8, steps: /^(scaffold_|write_platform|create_vite)/ },
  { title: 'Packages', from: 20, steps: /^(npm_install|install_)/ },
  { title: 'Styles and components', from: 84, steps: /^(build_tokens|seed_|rebuild_tokens)/ },
  { title: 'Your project', from: 96, steps: /^save_settings/ },
];

/** How long it takes until two thirds of a stage seem done. Nobody knows how long packages take to arrive. */
const PACE_MS = 25_000;

/** How far a project's creation is. The share grows within a stage too, ever slower, and never runs ahead of it. */
export function scaffoldProgress({ status, events }: FollowedJob, now: number): { percent: number; stages: Stage[] } {
  const { index, since } = currentStage(events);
  const stages = STAGES.map(({ title }, at): Stage => {
    if (status === 'success' || at < index) return { title, state: 'done' };
    if (at > index) return { title, state: 'pending' };
    return { title, state: status === 'failed' ? 'failed' : 'running' };
  });
  if (status === 'success') return { percent: 100, stages };
  const from = STAGES[index]?.from ?? 0;
  const span = (STAGES[index + 1]?.from ?? 100) - from;
  const passed = since === null ? 0 : 1 - Math.exp(-Math.max(0, now - since) / PACE_MS);
  return { percent: from + span * passed, stages };
}

function currentStage(events: readonly PlatformJobEvent[]): { index: number; since: number | null } {
  let current = { index: 0, since: null as number | null };
  for (const event of events) {
    if (event.type !== 'step') continue;
    const index = STAGES.findIndex(({ steps }) => steps.test(event.step));
    if (index > current.index || current.since === null) current = { index: Math.max(index, 0), since: event.ts };
  }
  return current;
}
