import { onTestFinished } from 'vitest';
import type { BridgeObject } from '../../common/desktop/bridge-object.ts';

/** What each operation answers, or fails with. Those left out answer nothing. */
export type Answers = Record<string, (argument: never) => unknown>;

/**
 * Puts the interface's code into a desktop shell with these services, in a page or in plain Node, until the test ends.
 * Its streams tell nothing.
 */
export function standInDesktop(answers: Answers, more: Partial<Record<keyof BridgeObject, unknown>> = {}): void {
  const invoke = async (name: string, argument: unknown) => answers[name]?.(argument as never);
  globalThis.loomDesk = { isDesktop: true, invoke, onStream: () => () => {}, ...more } as BridgeObject;
  onTestFinished(() => {
    globalThis.loomDesk = undefined;
  });
}
