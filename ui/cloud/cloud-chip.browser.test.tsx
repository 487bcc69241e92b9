/*
 * Mounts the chip in a real browser, puts chosen states into the stores it reads, and checks what
 * it says. A table of states covers text, tooltip and accessibility; a last test covers the press
 * and the accessible name. The stores outlive a single test, so each one starts from a known state
 * and lays its own changes over it.
 */
import '../shell/theme.css';
import '../shell/app-status-bar.css';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { branches } from '../branches/branches.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { page as shownPage } from '../workspace/page.ts';
import { type BackgroundSync, backgroundSync, type SyncSummary } from './background-sync.ts';
import { CloudSyncChip } from './cloud-chip.tsx';
import { cloudSync } from './cloud-sync.ts';

const tokens = { pushed: 0, pulled: 0, written: [], unrepresentable: [], texts: [] };
const components = { pushed: [], pulled: [], conflicts: [], unchanged: [] };
/**
 * The calm baseline: a sync has finished, nothing is wrong and the connection is live.
 * `lastSummary` must be filled, or each row without a reason of its own would say "Syncing…".
 */
const fine: BackgroundSync = {
  status: 'idle',
  error: null,
  obstacle: null,
  lastSummary: { tokens, components },
  lastSyncedAt: 1,
  realtimeStatus: 'connected',
  isLate: false,
};
/**
 * Lays extra findings over the component half of a finished sync. It copies `components`, so no
 * row can alter the baseline that the others share.
 */
const after = (more: Partial<SyncSummary['components']>) => ({
  lastSummary: { tokens, components: { ...components, ...more } },
});
/**
 * Only the name differs, since the chip reads nothing but the number of conflicts.
 */
const conflict = (name: string) => ({
  name,
  platform: 'react',
  base: 1,
  conflict: { currentVersion: 2, currentManifest: {}, currentSpecSha: null },
});
const spec = (name: string) => ({ name, platform: 'react', message: `${name}: line 3 has a tab.` });
const skipped = { platform: 'vue', indexedPlatform: 'react' };

// The rows set only some fields of the background state, so the whole of `fine` has to be put
// back, or an obstacle from one row would leak into the next.
beforeEach(() => {
  document.documentElement.dataset.surface = 'inverse';
  cloudSync.set({ conflicts: [] });
  backgroundSync.set(fine);
});

// The expected text is the bare `textContent`, in which branch, remark and count run together:
// "main3" is the branch with three conflicts, "mainOffline" the branch with a remark. The live dot
// holds no text, so only the title tells the first three rows apart. The first "Sync paused" row
// has a conflict as well, and proves that a reason that holds up the sync displaces both branch
// and count.
test.for<[text: string, title: string | RegExp, state: Partial<BackgroundSync>, conflicts?: string[]]>([
  ['main', 'On branch main — live sync connected. Open Releases.', {}],
  ['main', 'On branch main. Open Releases.', { realtimeStatus: 'off' }],
  ['main', 'On branch main. Open Releases.', { isLate: true }],
  ['main1', 'On main — 1 conflict needs resolving. Open Releases.', {}, ['Button']],
  ['main3', 'On main — 3 conflicts need resolving. Open Releases.', {}, ['Button', 'Card', 'Table']],
  ['Sync paused', /^Component sync is paused\..*"react" library, but "vue" is active/, after({ skipped }), ['Button']],
  ['Sync paused', 'Git was here.', { obstacle: 'paused', error: 'Git was here.' }],
  ['1 invalid spec', /^Not pushed until the spec YAML is fixed: Button\./, after({ invalidSpecs: [spec('Button')] })],
  [
    '2 invalid specs',
    'Not pushed until the spec YAML is fixed: Button, Card.\n\nButton: line 3 has a tab.\n\nCard: line 3 has a tab.',
    after({ invalidSpecs: [spec('Button'), spec('Card')] }),
  ],
  ['Not in the cloud', 'Not yet.', { obstacle: 'not-in-cloud', error: 'Not yet.' }],
  ['Signed out', 'It has ended.', { obstacle: 'session-ended', error: 'It has ended.' }],
  ['mainOffline', /stay on this computer/, { obstacle: 'unreachable', error: 'No answer.' }],
  ['mainNot synced', /The disk is full\./, { error: 'The disk is full.' }],
  ['mainNot all synced', /Too large\./, after({ leftOut: [{ ...spec('Logo'), message: 'Too large.' }] })],
  [
    'mainNew copies are behind',
    /New copies.*5,000/,
    { lastSummary: { tokens, components, snapshotFailure: '5,000 files.' } },
  ],
  ['mainOnly here', /“main” doesn’t take changes/, after({ heldBack: [spec('Button')] })],
  ['mainSyncing…', /first sync/, { lastSummary: null }],
])('says "%s"', async ([text, title, state, conflicts = []]) => {
  backgroundSync.set(state);
  cloudSync.set({ conflicts: conflicts.map(conflict) });
  await mount(<CloudSyncChip />);
  const chip = page.getByRole('button').element();
  expect(chip.textContent).toBe(text);
  // A string has to equal the whole title, a pattern only has to occur in it.
  if (typeof title === 'string') expect(chip.getAttribute('title')).toBe(title);
  else expect(chip.getAttribute('title')).toMatch(title);
  expect(await accessibilityFaults(chip)).toEqual([]);
});

test('leads to the releases, and has a name beside git’s', async () => {
  branches.set({ current: 'feature' });
  // `beforeEach` leaves the branch alone, so it is put back here, even if the test fails.
  onTestFinished(() => branches.set({ current: 'main' }));
  await mount(<CloudSyncChip label="Corvalen" />);
  // The name is made of three parts: the label, the branch, and the `aria-label` of the live dot.
  await page.getByRole('button', { name: 'Corvalen feature Live' }).click();
  expect(shownPage.get().id).toBe('releases');
});
