import type { NewRelease } from '../../../common/contract/releases.ts';
import type { Deployment, DistributionTarget, Release, ReleaseSuggestion } from '../../../common/releases/releases.ts';
import { listBrands } from '../../bridge/brands.ts';
import { cloudFailureText } from '../../bridge/cloud-failure.ts';
import {
  cutRelease,
  deployRelease,
  distributeRelease,
  getReleaseSuggestion,
  listDeployments,
  listReleases,
} from '../../bridge/releases.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { project } from '../../workspace/project.ts';
import { isAccountOf, settings } from '../../workspace/settings.ts';
import { type Outcome, outcomeHere, outcomeOf } from './build-outcome.ts';
import { leftOutOf, type SyncOutcome } from './left-out.ts';
import { inBrand } from './release-texts.ts';

const POLL_MS = 4000;
const LONGEST_WATCH_MS = 20 * 60_000;
/** A connection may come back; the build goes on meanwhile. */
const MOST_FAILED_POLLS = 5;

/** It lives as long as the window: a build goes on when its page is left. */
export interface PublishedState {
  /** The newest first. */
  releases: Release[];
  targets: DistributionTarget[];
  /** Why there may be more releases than these. */
  loadError: string | null;
  isLoaded: boolean;
  targetId: number | null;
  /** Where there are no targets: why packages couldn't be made anyway. */
  problem: string | null;
  /** What has changed since the last version; null while nobody has said. */
  unpublished: Pick<ReleaseSuggestion, 'previousVersion' | 'diff' | 'missingImports' | 'sharedNames'> | null;
  isFormOpen: boolean;
  isSuggesting: boolean;
  version: string;
  changelog: string;
  /** What of this copy the version won't hold. */
  leftOut: string[];
  isInstallable: boolean;
  /** Of several, the one that is open here: packages hold no other. Null for a project's only one. */
  brand: string | null;
  isPublishing: boolean;
  isBuildingHere: boolean;
  isDeploying: boolean;
  /** The version that is being built, or was last, and in which brand. */
  builtVersion: string;
  outcome: Outcome | null;
  /** Why the cloud doesn't take the version that the form holds. */
  refusal: string | null;
  error: string | null;
}

export const NOTHING_PUBLISHED: PublishedState = {
  releases: [],
  targets: [],
  loadError: null,
  isLoaded: false,
  targetId: null,
  problem: null,
  unpublished: null,
  isFormOpen: false,
  isSuggesting: false,
  version: '',
  changelog: '',
  leftOut: [],
  isInstallable: true,
  brand: null,
  isPublishing: false,
  isBuildingHere: false,
  isDeploying: false,
  builtVersion: '',
  outcome: null,
  refusal: null,
  error: null,
};

export const published = createStore(NOTHING_PUBLISHED);

const listTurn = createTurns();
const suggestionTurn = createTurns();
const brandTurn = createTurns();
const formTurn = createTurns();

/** All requests go out at once. What can't be had is empty. */
export async function loadReleases(): Promise<void> {
  await Promise.all([loadBrand(), loadList(), loadUnpublished()]);
}

async function loadBrand(): Promise<void> {
  // The question would give the project its first one.
  if (!project.get().hasTokens) return published.set({ brand: null });
  const isNewest = brandTurn();
  const { active = null, brands = [] } = (await listBrands().catch(() => null)) ?? {};
  if (isNewest()) published.set({ brand: brands.length > 1 ? active : null });
}

async function loadList(): Promise<void> {
  const isNewest = listTurn();
  const answer = await listReleases().then(
    (found) => ({ ...found, loadError: null }),
    (error) => ({ releases: [], targets: [], problem: null, loadError: cloudFailureText(error) }),
  );
  if (!isNewest()) return;
  const { targetId } = published.get();
  const isThere = answer.targets.some(({ id }) => id === targetId);
  published.set({ ...answer, isLoaded: true, targetId: isThere ? targetId : (answer.targets[0]?.id ?? null) });
}

export async function loadUnpublished(): Promise<void> {
  const isNewest = suggestionTurn();
  const unpublished = await getReleaseSuggestion().catch(() => null);
  if (!isNewest()) return;
  published.set({ unpublished });
  if (unpublished) renewOffer(unpublished);
}

/** What the form was last given. */
let offered = { version: '', changelog: '' };

/** A teammate may have published since the form was opened. What the designer has typed stays. */
function renewOffer({ suggestedVersion, suggestedChangelog }: ReleaseSuggestion): void {
  const { isFormOpen, isSuggesting, isPublishing, version, changelog } = published.get();
  if (!isFormOpen || isSuggesting || isPublishing) return;
  const before = offered;
  offered = { version: suggestedVersion, changelog: suggestedChangelog };
  if (version === before.version) published.set({ version: suggestedVersion });
  if (changelog === before.changelog) published.set({ changelog: suggestedChangelog });
}

/** The version takes what the cloud has, so this copy's work goes there first. */
export async function openPublishForm(sync: () => Promise<SyncOutcome>): Promise<void> {
  published.set({ isFormOpen: true, isSuggesting: true, error: null, refusal: null, leftOut: [] });
  const isNewest = formTurn();
  const leftOut = await sync().then(leftOutOf, (error) => [cloudFailureText(error)]);
  if (!isNewest()) return;
  published.set({ leftOut });
  const isNewestSuggestion = suggestionTurn();
  const suggestion = await getReleaseSuggestion().catch(() => null);
  if (!isNewest()) return;
  if (suggestion) {
    offered = { version: suggestion.suggestedVersion, changelog: suggestion.suggestedChangelog };
    published.set(offered);
    if (isNewestSuggestion()) published.set({ unpublished: suggestion });
  }
  published.set({ isSuggesting: false });
}

/** Keeps what was typed. */
export function closePublishForm(): void {
  formTurn();
  published.set({ isFormOpen: false, isSuggesting: false });
}

export async function publish(): Promise<void> {
  const { version: typed, changelog, isPublishing, brand } = published.get();
  const version = typed.trim();
  if (!version || isPublishing) return;
  published.set({ isPublishing: true, error: null, refusal: null });
  try {
    const about = { ...(changelog.trim() && { changelog: changelog.trim() }), ...(brand && { brand }) };
    const refusal = await cut({ version, ...about });
    if (refusal !== null) return published.set({ refusal });
    published.set({ isFormOpen: false, version: '', changelog: '', leftOut: [], outcome: null });
    void loadReleases();
    if (published.get().isInstallable && !whyNotInstallable(published.get())) await deploy(version, brand);
  } catch (error) {
    published.set({ error: cloudFailureText(error) || 'Publishing the version failed.' });
  } finally {
    published.set({ isPublishing: false });
  }
}

/** The versions that there were before the first try to publish one that isn't known to have got through. */
let tried: { version: string; before: string[] } | null = null;

/**
 * Answers why the cloud has refused the version, or null. The cloud may have cut it though the answer was lost, and
 * then refuses it the next time: one that has appeared since the first try, and bears the name of whoever is signed in
 * here, is the one that was asked for.
 */
async function cut(release: NewRelease): Promise<string | null> {
  const { version } = release;
  if (tried?.version !== version) {
    const { releases } = await listReleases();
    tried = { version, before: releases.map((one) => one.version) };
  }
  try {
    await cutRelease(release);
  } catch (error) {
    const found = await listReleases().catch(() => null);
    if (!found) throw error;
    published.set({ releases: found.releases });
    const author = found.releases.find((one) => one.version === version)?.author;
    if (!isAccountOf(settings.get(), author) || tried.before.includes(version)) return cloudFailureText(error);
  }
  tried = null;
  return null;
}

/** Has the cloud build the version for the selected target, and watches how it goes. */
export async function deploy(version: string, brand = published.get().brand): Promise<void> {
  const target = selectedTarget();
  if (!target || published.get().isDeploying) return;
  published.set({ isDeploying: true, builtVersion: version + inBrand(brand), outcome: null, error: null });
  try {
    const deployment = await watch(await deployRelease(version, [target.id], brand ?? undefined));
    published.set({ outcome: outcomeOf(deployment, { version, brand, target }) });
    // The text for those who build with the packages names the new one.
    void loadReleases();
  } catch (error) {
    published.set({ error: cloudFailureText(error) || 'Deploying failed.' });
  } finally {
    published.set({ isDeploying: false });
  }
}

/** Answers the deployment as it was last seen. */
async function watch(started: Deployment): Promise<Deployment> {
  const deadline = Date.now() + LONGEST_WATCH_MS;
  let deployment = started;
  let failures = 0;
  while (isUnderWay(deployment) && Date.now() < deadline) {
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
    try {
      const deployments = await listDeployments();
      deployment = deployments.find(({ id }) => id === started.id) ?? deployment;
      failures = 0;
    } catch (error) {
      failures += 1;
      if (failures === MOST_FAILED_POLLS) throw error;
    }
  }
  return deployment;
}

const isUnderWay = ({ status }: Deployment) => status === 'queued' || status === 'running';

export async function buildHere(version: string): Promise<void> {
  const target = selectedTarget();
  const { brand, isBuildingHere } = published.get();
  if (!target || isBuildingHere) return;
  published.set({ isBuildingHere: true, builtVersion: version + inBrand(brand), outcome: null, error: null });
  try {
    const result = await distributeRelease(version, target.id, brand ?? undefined);
    published.set({ outcome: outcomeHere(result, { version, brand, target }) });
    void loadReleases();
  } catch (error) {
    published.set({ error: cloudFailureText(error) || 'Building the package failed.' });
  } finally {
    published.set({ isBuildingHere: false });
  }
}

type Targets = Pick<PublishedState, 'targets' | 'targetId' | 'problem'>;

export const selectedTarget = ({ targets, targetId }: Targets = published.get()): DistributionTarget | undefined =>
  targets.find(({ id }) => id === targetId);

/** Why product teams can't get the selected library from here; null when they can. */
export function whyNotInstallable(state: Targets): string | null {
  const target = selectedTarget(state);
  return target ? (target.problem ?? null) : state.problem;
}
