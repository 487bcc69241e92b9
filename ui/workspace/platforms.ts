import type { StorybookState } from '../../common/canvas/storybook.ts';
import { storybookBaseUrl } from '../../common/canvas/storybook-address.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { LibrarySearch } from '../../common/platforms/found-library.ts';
import {
  conventionText,
  DEFAULT_COMPONENTS_DIR,
  type PlatformConventions,
} from '../../common/platforms/platform-conventions.ts';
import type { PlatformList, PlatformSummary } from '../../common/platforms/platforms.ts';
import type { RemotePlatforms } from '../../common/sync/components.ts';
import { findLibrary, getPlatformConventions, listPlatforms, switchPlatform } from '../bridge/platforms.ts';
import { isDesktopShell } from '../bridge/shell.ts';
import { getStorybookStatus, onStorybookEvent } from '../bridge/storybook.ts';
import { listRemotePlatforms } from '../bridge/sync.ts';
import { createStore, createTurns } from '../store/store.ts';

interface Platforms {
  active: string;
  /** The enabled ones, in the order in which they are offered. */
  enabled: PlatformSummary[];
  all: PlatformSummary[];
  /** The active platform's `platform.yml`, as text and parsed. */
  conventionsText: string;
  conventions: PlatformConventions;
  /** Why the file can't be read now. What it said before still holds. */
  conventionsProblem: string | null;
  /** What the project brings along, where the active platform has no library yet. */
  found: LibrarySearch;
  /** Teammates have the project too. */
  isInCloud: boolean;
  remote: RemotePlatforms | null;
  /** Where Storybook serves since its last start, which the file may say otherwise by now. */
  storybook: Pick<StorybookState, 'address' | 'platformId'>;
}

export const platforms = createStore<Platforms>({
  active: 'react',
  enabled: [],
  all: [],
  conventionsText: '',
  conventions: {},
  conventionsProblem: null,
  found: { library: null },
  isInCloud: false,
  remote: null,
  storybook: { platformId: null },
});

const turn = createTurns();

let latest = Promise.resolve();

/** Reads the platforms afresh. Whoever waits for it then finds what holds, also when a newer reading has overtaken it. */
export async function loadPlatforms(): Promise<void> {
  latest = Promise.resolve().then(readPlatforms);
  let awaited: Promise<void> | undefined;
  while (awaited !== latest) {
    awaited = latest;
    await awaited;
  }
}

/** What can't be read stays as it was, but never one platform's conventions for another. */
async function readPlatforms(): Promise<void> {
  const isNewest = turn();
  const [list, { readYamlRecord }] = await Promise.all([
    listPlatforms().catch(() => null),
    // Comes while the services answer: no screen before the studio needs the parser.
    import('../../common/text/yaml-record.ts'),
  ]);
  if (!list) return;
  const active = list.platforms.find(({ id }) => id === list.active);
  const isNew = active !== undefined && !active.initialized && !active.awaitingSetup;
  const [read, found] = await Promise.all([
    getPlatformConventions().catch(() => null),
    isNew ? findLibrary(list.active).catch(() => null) : null,
  ]);
  if (!isNewest()) return;
  const problem = read?.problem ?? null;
  const earlier = list.active === platforms.get().active ? platforms.get().conventionsText : '';
  const text = read && !problem ? read.yaml : earlier;
  platforms.set({
    ...fromPlatformList(list),
    conventionsText: text,
    conventions: text === platforms.get().conventionsText ? platforms.get().conventions : readYamlRecord(text),
    conventionsProblem: problem,
    found: found ?? { library: null },
    isInCloud: read?.isInCloud ?? false,
  });
}

/** The folder of the components where the active platform uses a library of the project's own; else null. */
export function chosenLibrary({ conventions }: Pick<Platforms, 'conventions'>): string | null {
  const root = conventionText(conventions, 'paths', 'libraryRoot');
  if (root === null) return null;
  const components = conventionText(conventions, 'paths', 'componentsDir') ?? DEFAULT_COMPONENTS_DIR;
  return [root, components].filter((part) => part !== '.').join('/') || '.';
}

/** Where the active platform's Storybook is served; null while that would be a guess. */
export function knownStorybookUrl({ active, storybook, ...read }: Platforms): string | null {
  // The one of the platform before may run for a while yet.
  const isOthers = storybook.platformId !== null && storybook.platformId !== active;
  if (storybook.address !== undefined && !isOthers) return storybook.address;
  return read.conventionsProblem && !read.conventionsText ? null : storybookBaseUrl(read.conventions);
}

/**
 * Storybook is served as `platform.yml` says when it starts, or on the next port where a stranger has that one. The
 * screens then have to look for it at the same address, which may have been changed since the project was opened.
 */
export function followStorybookStarts(): Unsubscribe | undefined {
  if (!isDesktopShell()) return;
  const take = ({ address, platformId }: Platforms['storybook']) =>
    platforms.set({ storybook: { platformId, ...(address && { address }) } });
  getStorybookStatus()
    .then(take)
    .catch(() => {});
  return onStorybookEvent((event) => {
    if (event.type !== 'status') return;
    take(event);
    if (event.status === 'starting') void loadPlatforms();
  });
}

export async function changePlatform(id: string): Promise<void> {
  try {
    await switchPlatform(id);
  } finally {
    // A switch can be written and fail after that.
    await loadPlatforms();
  }
}

function fromPlatformList({ active, platforms: all, enabled = [active] }: PlatformList) {
  return { active, all, enabled: all.filter(({ id }) => enabled.includes(id)) };
}

const remoteTurn = createTurns();

/** Asks which platforms the cloud has. Signed out or without a connection, it counts as having none. */
export async function loadRemotePlatforms(): Promise<void> {
  const isNewest = remoteTurn();
  const remote = await listRemotePlatforms().catch(() => null);
  if (isNewest()) platforms.set({ remote });
}

/** Platforms that the project's cloud copy holds and this machine has no library for. */
export function cloudOnlyPlatforms({ all, remote }: Platforms): { id: string; name: string }[] {
  const isHere = (id: string) => all.some((one) => one.id === id && (one.initialized || one.awaitingSetup));
  return (remote?.platforms ?? [])
    .filter((id) => id !== remote?.defaultPlatform && !isHere(id))
    .map((id) => ({ id, name: all.find((one) => one.id === id)?.name ?? id }));
}
