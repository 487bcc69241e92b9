import { audits } from '../common/contract/audits.ts';
import { runAudit } from '../lib/checks/audits.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { type Desktop, inProject, serve } from './serve.ts';

export const registerAuditHandlers = ({ shell }: Desktop) =>
  serve(audits, {
    runAudit: inProject(async (projectRoot, { auditId, args = {} }) => {
      const platform = await getActivePlatformContext(projectRoot);
      return runAudit(auditId, args, { projectRoot, platform, standInBrowser: shell.installedBrowser });
    }),
  });
