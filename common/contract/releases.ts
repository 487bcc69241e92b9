import type {
  Deployment,
  DistributionResult,
  DistributionTarget,
  Release,
  ReleaseSuggestion,
} from '../releases/releases.ts';
import { family, operation, outside } from './operation.ts';
import { filled, flag, listOf, number, optional, record, type Shaped, text } from './shapes.ts';

/** Packages hold one brand: the one that is open, unless another is named. */
const brand = optional(filled);
const newRelease = record({ version: filled, name: optional(text), changelog: optional(text), brand });
export type NewRelease = Shaped<typeof newRelease>;

const desktopOnly = outside.fails('Releases are only available in the desktop app.');

export const releases = family({
  /** Without targets, `problem` says why they would be of no use. */
  listReleases: operation<{ releases: Release[]; targets: DistributionTarget[]; problem: string | null }>(desktopOnly),
  getReleaseSuggestion: operation<ReleaseSuggestion>(desktopOnly),
  cutRelease: operation<{ release: Release }>(desktopOnly).taking(newRelease),
  /** Builds the package on this machine, which takes minutes. */
  distributeRelease: operation<DistributionResult>(
    outside.fails('Distribution is only available in the desktop app.'),
  ).taking(record({ version: filled, targetId: number, brand })),
  deployRelease: operation<Deployment>(desktopOnly).taking(
    record({ version: filled, targetIds: listOf(number), storybook: optional(flag), brand }),
  ),
  /** The newest first. */
  listDeployments: operation<Deployment[]>(desktopOnly),
});
