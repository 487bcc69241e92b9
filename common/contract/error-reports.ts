import { family, operation, outside } from './operation.ts';
import { anything } from './shapes.ts';

export const errorReports = family({
  /** Never fails: the page would report that too. */
  reportRendererError: operation<{ stack?: string }, void>(outside.bridgeOnly, anything()),
});
