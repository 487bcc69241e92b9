/*
 * Runs an audit that a signal can end; `stopAs` joins the argument only when `untilAborted` hands
 * one over.
 */
import { type AuditArguments, audits } from '../../common/contract/audits.ts';
import { client } from './client.ts';
import { untilAborted } from './stopping.ts';

const run = client(audits.runAudit);
/** Ends with the signal. */
export const runAudit = (auditId: string, args: AuditArguments, signal?: AbortSignal) =>
  untilAborted(signal, (stopAs) => run({ auditId, args, ...(stopAs && { stopAs }) }));
