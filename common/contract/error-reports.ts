import { family, operation, outside } from './operation.ts';
import { anything } from './shapes.ts';

export const errorReports = family({
  /** Never fails: the page would report that too. */
  reportRendererError: operation<void>(outside.bridgeOnly).taking(anything<{ stack?: string }>()),
});
