import { compactName } from '../../../common/components/component-names.ts';
import { baseOfText } from '../tools/known-files.ts';
import type { ToolCallbacks } from '../tools/tool-callbacks.ts';
import type { RunServices } from './run-services.ts';

/**
 * A component that has followed its spec still does after a run that has changed both. Everything else leaves it behind
 * the spec, until somebody has compared the two.
 */
export function keepingMarks(callbacks: ToolCallbacks, { recordComponentConformance }: RunServices) {
  const written = new Map<string, string>();
  const platforms = new Map<string, string>();
  return {
    callbacks: {
      ...callbacks,
      onComponentWritten(name, ...texts) {
        written.set(compactName(name), name);
        callbacks.onComponentWritten?.(name, ...texts);
      },
      onSpecUpdated(name, yaml, followedOn) {
        if (followedOn !== undefined) platforms.set(compactName(name), followedOn);
        callbacks.onSpecUpdated?.(name, yaml);
      },
    } satisfies ToolCallbacks,
    /** At the end, since a run that was broken off may have changed only one of them. */
    async keep(): Promise<void> {
      for (const [spelling, name] of written) {
        const platform = platforms.get(spelling);
        if (platform === undefined) continue;
        const knownSpec = baseOfText({ callbacks }, ['spec', name]);
        await recordComponentConformance(platform, name, undefined, knownSpec).catch(() => {});
      }
    },
  };
}
