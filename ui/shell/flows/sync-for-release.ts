import { DEFAULT_BRANCH } from '../../../common/sync/branches.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { syncComponents, syncTokens } from '../../bridge/sync.ts';
import type { SyncOutcome } from '../../releases/releases-page.tsx';
import { tellReplacedFiles } from '../../workspace/library-files.ts';

/** Brings this copy's work into the cloud: a version is cut from what is there. */
export async function syncForRelease(): Promise<SyncOutcome> {
  const failures: string[] = [];
  const fail = (error: unknown) => {
    failures.push(failureText(error));
    return null;
  };
  const tokens = await syncTokens().catch(fail);
  failures.push(...(tokens?.failures ?? []));
  // Without a way to the cloud the second would only say the same.
  const components = tokens && (await syncComponents().catch(fail));
  const isPulled = tokens && tokens.texts.length + tokens.written.length > 0;
  // A pass that has failed may have written some of them.
  if (isPulled || (tokens && !components) || components?.pulled.length) tellReplacedFiles();
  return { branch: DEFAULT_BRANCH, components, failures };
}
