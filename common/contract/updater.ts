/*
 * Declares the updater's operations. Three exist over the bridge alone; the source query answers
 * null elsewhere, as for a copy that nobody updates.
 */
import type { UpdateCheck, UpdateSource } from '../desktop/updates.ts';
import { family, operation, outside } from './operation.ts';

export const updater = family({
  requestUpdateCheck: operation<UpdateCheck>(outside.bridgeOnly),
  /** Quits and starts again in the downloaded release. */
  installUpdate: operation<void>(outside.bridgeOnly),
  getCurrentVersion: operation<string>(outside.bridgeOnly),
  getUpdateSource: operation<UpdateSource>(outside.answers(null)),
});
