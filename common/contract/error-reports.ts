import { family, operation, outside } from './operation.ts';

export const errorReports = family({
  reportRendererError: operation<{ stack?: string }, void>(outside.bridgeOnly),
});
