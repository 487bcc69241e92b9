import type { AuditArguments } from '../../common/checks/audits.ts';
import { audits } from '../../common/contract/audits.ts';
import { client } from './client.ts';

export const runAudit = client(audits.runAudit, (auditId: string, args: AuditArguments) => ({ auditId, args }));
