/*
 * Declares the one operation that runs an audit: a record shape describes its arguments, and
 * outside the desktop app the call becomes a POST to `/api/run-audit`.
 */
import type { AuditResult } from '../checks/audits.ts';
import { family, operation, outside } from './operation.ts';
import { filled, optional, record, type Shaped, saying, text } from './shapes.ts';

/** What an audit is about. */
const about = record({ componentName: optional(text) });
/**
 * Derived from the shape, so a field added to `about` shows up here too.
 */
export type AuditArguments = Shaped<typeof about>;

export const audits = family({
  runAudit: operation<AuditResult>(outside.post('/api/run-audit', 'readable', 'Failed to run audit')).taking(
    record({
      auditId: saying('Missing auditId', filled),
      args: optional(about),
      /** The name by which `stopCommand` ends it. */
      stopAs: optional(text),
    }),
  ),
});
