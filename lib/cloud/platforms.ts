/** The platforms whose libraries a project keeps in the cloud. */
import type { RemotePlatforms } from '../../common/sync/components.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { requestControlPlane } from '../account/control-plane.ts';
import { askProject, branchPath, projectPath, type TransportConfig } from './project-requests.ts';

/** Lists the cloud's platforms; none where the server refuses to say, as one does that knows no platforms. */
export async function describeRemotePlatforms(config: TransportConfig): Promise<RemotePlatforms> {
  const { ok, fields } = await requestControlPlane(config, branchPath(config, 'platforms'), {});
  const { platforms, multi_platform, default_platform } = ok ? fields : {};
  return {
    platforms: Array.isArray(platforms) ? platforms.filter((id): id is string => typeof id === 'string') : [],
    multiPlatform: multi_platform === true,
    defaultPlatform: filledText(default_platform),
  };
}

/** Takes a platform's library off every branch; its history stays. Answers how many units that were. */
export async function retireRemotePlatform(config: TransportConfig, platformId: string): Promise<{ removed: number }> {
  const failure = `Removing the ${platformId} library from the cloud failed`;
  const request = { method: 'DELETE' as const, failure };
  const { removed } = await askProject(config, projectPath(config, 'platforms', platformId), request);
  return { removed: typeof removed === 'number' ? removed : 0 };
}

/** Tells the cloud whose the history from before platforms had names is. Doing so again changes nothing. */
export async function adoptPlatformAxis(
  config: TransportConfig,
  platformId: string,
): Promise<Omit<RemotePlatforms, 'platforms'>> {
  const request = { body: { platform: platformId }, failure: 'Enabling multi-platform sync failed' };
  const fields = await askProject(config, projectPath(config, 'platforms', 'adopt'), request);
  return { multiPlatform: fields.multi_platform === true, defaultPlatform: filledText(fields.default_platform) };
}
