import { onTestFinished } from 'vitest';
import type { BridgeObject } from '../../common/bridge-object.ts';

/** What each operation answers, or fails with. Those left out answer nothing. */
export type Answers = Record<string, (argument: never) => unknown>;

/** For browser tests: puts the page into a desktop shell with these services until the test ends. */
export function standInDesktop(answers: Answers, more: Partial<Record<keyof BridgeObject, unknown>> = {}): void {
  const invoke = async (name: string, argument: unknown) => answers[name]?.(argument as never);
  window.loomDesk = { isDesktop: true, invoke, ...more } as BridgeObject;
  onTestFinished(() => {
    delete window.loomDesk;
  });
}
