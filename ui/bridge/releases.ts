/*
 * Lists, suggests, cuts, distributes and deploys releases, and lists the deployments.
 */
import { type NewRelease, releases } from '../../common/contract/releases.ts';
import { client } from './client.ts';

export const listReleases = client(releases.listReleases);
export const getReleaseSuggestion = client(releases.getReleaseSuggestion);
export const cutRelease = client(releases.cutRelease, (release: NewRelease) => release);
/**
 * Takes a single target, where `deployRelease` takes a list of them. In both, a `brand` that is
 * left out is undefined in the request.
 */
export const distributeRelease = client(
  releases.distributeRelease,
  (version: string, targetId: number, brand?: string) => ({ version, targetId, brand }),
);
export const deployRelease = client(releases.deployRelease, (version: string, targetIds: number[], brand?: string) => ({
  version,
  targetIds,
  brand,
}));
export const listDeployments = client(releases.listDeployments);
