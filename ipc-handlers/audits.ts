/*
 * Serves the audits contract: it looks up the active platform anew at each call and runs the audit
 * under the caller's `stopAs`, whose signal travels in the context so that the audit can be
 * stopped midway.
 */
import { audits } from '../common/contract/audits.ts';
import { runAudit } from '../lib/checks/audits.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { stoppable } from '../lib/process/stoppable.ts';
import { type Desktop, inProject, serve } from './serve.ts';

export const registerAuditHandlers = ({ shell }: Desktop) =>
  serve(audits, {
    runAudit: inProject(async (projectRoot, { auditId, args = {}, stopAs }) => {
      const platform = await getActivePlatformContext(projectRoot);
      const context = { projectRoot, platform, standInBrowser: shell.installedBrowser };
      return stoppable(stopAs, (signal) => runAudit(auditId, args, { ...context, signal }));
    }),
  });
