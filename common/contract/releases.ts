import type {
  Deployment,
  DistributionResult,
  DistributionTarget,
  Release,
  ReleaseSuggestion,
} from '../releases/releases.ts';
import { family, operation, outside } from './operation.ts';
import { filled, flag, listOf, number, optional, record, text } from './shapes.ts';

export interface NewRelease {
  version: string;
  name?: string;
  changelog?: string;
}

interface DeployRequest {
  version: string;
  targetIds: number[];
  storybook?: boolean;
}

const desktopOnly = outside.fails('Releases are only available in the desktop app.');

export const releases = family({
  listReleases: operation<void, { releases: Release[]; targets: DistributionTarget[] }>(desktopOnly),
  getReleaseSuggestion: operation<void, ReleaseSuggestion>(desktopOnly),
  cutRelease: operation<NewRelease, { release: Release }>(
    desktopOnly,
    record<NewRelease>({ version: filled, name: optional(text), changelog: optional(text) }),
  ),
  /** Builds the package on this machine, which takes minutes. */
  distributeRelease: operation<{ version: string; targetId: number }, DistributionResult>(
    outside.fails('Distribution is only available in the desktop app.'),
    record({ version: filled, targetId: number }),
  ),
  deployRelease: operation<DeployRequest, Deployment>(
    desktopOnly,
    record<DeployRequest>({ version: filled, targetIds: listOf(number), storybook: optional(flag) }),
  ),
  /** The newest first. */
  listDeployments: operation<void, Deployment[]>(desktopOnly),
});
