import type { UpdateCheck, UpdateSource } from '../desktop/updates.ts';
import { family, operation, outside } from './operation.ts';

export const updater = family({
  requestUpdateCheck: operation<void, UpdateCheck>(outside.bridgeOnly),
  /** Quits and starts again in the downloaded release. */
  installUpdate: operation<void, void>(outside.bridgeOnly),
  getCurrentVersion: operation<void, string>(outside.bridgeOnly),
  getUpdateSource: operation<void, UpdateSource>(outside.answers(null)),
});
