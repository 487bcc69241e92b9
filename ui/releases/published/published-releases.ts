import type { NewRelease } from '../../../common/contract/releases.ts';
import { installCommand, installNote } from '../../../common/releases/package-installing.ts';
import {
  type Deployment,
  type DistributionResult,
  type DistributionTarget,
  lackingIn,
  type Release,
  type ReleaseDiff,
} from '../../../common/releases/releases.ts';
import { counted } from '../../../common/text/counted.ts';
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
import { platforms } from '../../workspace/platforms.ts';
import { isAccountOf, settings } from '../../workspace/settings.ts';
import { leftOutOf, type SyncOutcome } from './left-out.ts';

const POLL_MS = 4000;
const LONGEST_WATCH_MS = 20 * 60_000;
/** A connection may come back; the build goes on meanwhile. */
const MOST_FAILED_POLLS = 5;

/** How the last build or deploy has ended. */
export interface Outcome {
  ok: boolean;
  message: string;
  /** What the package's users would miss. */
  remark?: string | undefined;
  command?: string | null;
  /** Follows the command. */
  note?: string | null;
  log?: string | null;
  /** The platform whose library has to get its packages first. */
  lacksPackages?: string;
}

/** It lives as long as the window: a build goes on when its page is left. */
export interface PublishedState {
  /** The newest first. */
  releases: Release[];
  targets: DistributionTarget[];
  /** Why there may be more releases than these. */
  loadError: string | null;
  isLoaded: boolean;
  targetId: number | null;
  /** What has changed since the last version; null while nobody has said. */
  unpublished: { previousVersion: string | null; diff: ReleaseDiff } | null;
  isFormOpen: boolean;
  isSuggesting: boolean;
  version: string;
  changelog: string;
  /** What of this copy the version won't hold. */
  leftOut: string[];
  isInstallable: boolean;
  isPublishing: boolean;
  isBuildingHere: boolean;
  isDeploying: boolean;
  /** The version that is being built, or was last. */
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
  unpublished: null,
  isFormOpen: false,
  isSuggesting: false,
  version: '',
  changelog: '',
  leftOut: [],
  isInstallable: true,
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
const formTurn = createTurns();

/** Both requests go out at once. What can't be had is empty. */
export async function loadReleases(): Promise<void> {
  await Promise.all([loadList(), loadUnpublished()]);
}

async function loadList(): Promise<void> {
  const isNewest = listTurn();
  const answer = await listReleases().then(
    (found) => ({ ...found, loadError: null }),
    (error) => ({ releases: [], targets: [], loadError: cloudFailureText(error) }),
  );
  if (!isNewest()) return;
  const { targetId } = published.get();
  const isThere = answer.targets.some(({ id }) => id === targetId);
  published.set({ ...answer, isLoaded: true, targetId: isThere ? targetId : (answer.targets[0]?.id ?? null) });
}

async function loadUnpublished(): Promise<void> {
  const isNewest = suggestionTurn();
  const unpublished = await getReleaseSuggestion().catch(() => null);
  if (isNewest()) published.set({ unpublished });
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
    published.set({ version: suggestion.suggestedVersion, changelog: suggestion.suggestedChangelog });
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
  const { version: typed, changelog, isPublishing } = published.get();
  const version = typed.trim();
  if (!version || isPublishing) return;
  published.set({ isPublishing: true, error: null, refusal: null });
  try {
    const refusal = await cut({ version, ...(changelog.trim() && { changelog: changelog.trim() }) });
    if (refusal !== null) return published.set({ refusal });
    published.set({ isFormOpen: false, version: '', changelog: '', leftOut: [], outcome: null });
    void loadReleases();
    if (published.get().isInstallable) await deploy(version);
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
export async function deploy(version: string): Promise<void> {
  const target = selectedTarget();
  if (!target || published.get().isDeploying) return;
  published.set({ isDeploying: true, builtVersion: version, outcome: null, error: null });
  try {
    const deployment = await watch(await deployRelease(version, [target.id]));
    published.set({ outcome: outcomeOf(deployment, version, target) });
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

function installing(target: DistributionTarget, version: string): Pick<Outcome, 'command' | 'note'> {
  return { command: installCommand(target, version), note: installNote(target) };
}

function outcomeOf({ status, builds: [build] }: Deployment, version: string, target: DistributionTarget): Outcome {
  switch (status) {
    case 'succeeded':
      return {
        ok: true,
        message: `${version} was built in the cloud and is being published.`,
        remark: lackingIn(build?.log ?? ''),
        ...installing(target, version),
      };
    case 'failed':
      return {
        ok: false,
        message:
          'The cloud build failed. The version is published, just not installable yet. The full log is on the Releases page on the web, or build it on this machine instead.',
        log: build?.log || build?.failure_reason || null,
      };
    default:
      return {
        ok: true,
        message: `${version} is still building in the cloud. Check the Releases page on the web for progress.`,
      };
  }
}

export async function buildHere(version: string): Promise<void> {
  const target = selectedTarget();
  if (!target || published.get().isBuildingHere) return;
  published.set({ isBuildingHere: true, builtVersion: version, outcome: null, error: null });
  try {
    const result = await distributeRelease(version, target.id);
    published.set({ outcome: outcomeHere(result, version, target) });
  } catch (error) {
    published.set({ error: cloudFailureText(error) || 'Building the package failed.' });
  } finally {
    published.set({ isBuildingHere: false });
  }
}

function outcomeHere(result: DistributionResult, version: string, target: DistributionTarget): Outcome {
  if (result.ok) {
    const message = `${version} is installable — ${counted(result.artifacts.length, 'package')} built`;
    return { ok: true, message, remark: result.remark, ...installing(target, version) };
  }
  const { lacksPackages, log } = result;
  if (lacksPackages !== undefined) {
    const name = platforms.get().all.find(({ id }) => id === lacksPackages)?.name ?? lacksPackages;
    const message = `The packages of the ${name} library aren’t installed on this computer yet. Install them, then build ${version} again.`;
    return { ok: false, message, lacksPackages };
  }
  return {
    ok: false,
    message:
      'The package build failed — the version is published, just not installable yet. Copy the build log below to a developer.',
    log,
  };
}

function selectedTarget(): DistributionTarget | undefined {
  const { targets, targetId } = published.get();
  return targets.find(({ id }) => id === targetId);
}
