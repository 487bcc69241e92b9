import type { AuditArguments, AuditResult } from '../checks/audits.ts';
import { family, operation, outside } from './operation.ts';
import { filled, optional, record, saying, text } from './shapes.ts';

interface AuditRequest {
  auditId: string;
  args?: AuditArguments;
  /** The name by which `stopCommand` ends it. */
  stopAs?: string;
}

export const audits = family({
  runAudit: operation<AuditRequest, AuditResult>(
    outside.post('/api/run-audit', 'readable', 'Failed to run audit'),
    record<AuditRequest>({
      auditId: saying('Missing auditId', filled),
      args: optional(record<AuditArguments>({ componentName: optional(text) })),
      stopAs: optional(text),
    }),
  ),
});
