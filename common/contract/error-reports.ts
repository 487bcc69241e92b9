import { family, operation, outside } from './operation.ts';
import { optional, record, text } from './shapes.ts';

export const errorReports = family({
  reportRendererError: operation<{ stack?: string }, void>(outside.bridgeOnly, record({ stack: optional(text) })),
});
