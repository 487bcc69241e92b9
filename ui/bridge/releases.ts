import { type NewRelease, releases } from '../../common/contract/releases.ts';
import { client } from './client.ts';

export const listReleases = client(releases.listReleases);
export const getReleaseSuggestion = client(releases.getReleaseSuggestion);
export const cutRelease = client(releases.cutRelease, (release: NewRelease) => release);
export const distributeRelease = client(releases.distributeRelease, (version: string, targetId: number) => ({
  version,
  targetId,
}));
export const deployRelease = client(releases.deployRelease, (version: string, targetIds: number[]) => ({
  version,
  targetIds,
}));
export const listDeployments = client(releases.listDeployments);
