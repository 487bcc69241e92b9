import '../shell/theme.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { DistributionTarget, Release } from '../../common/releases/releases.ts';
import type { SnapshotPublication } from '../../common/sync/snapshots.ts';
import { branches } from '../branches/branches.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { backgroundSync } from '../cloud/background-sync.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { exchanges } from '../workspace/library-files.ts';
import { platforms } from '../workspace/platforms.ts';
import { NOTHING_PUBLISHED, published } from './published/published-releases.ts';
import { ReleasesPage } from './releases-page.tsx';

/**
 * The name decides the kind: target(1, 'acme-ui') is an npm target labelled acme-ui, and target(2,
 * null) is an artifact_only one, which distributionTargetLabel calls “Artifacts”.
 */
const target = (id: number, packageName: string | null): DistributionTarget => {
  return { id, kind: packageName ? 'npm' : 'artifact_only', packageName, registryUrl: null, platform: '' };
};

/**
 * Looked up by name at each call, so a test can replace an entry while the page is open and the
 * next request gets the new answer.
 */
let answers: Answers;
const calls: [string, unknown][] = [];
const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Always reports a failure, so opening the publish form has something to warn about.
 */
const sync = async () => ({
  branch: 'main',
  reasons: [{ kind: 'failed' as const, message: 'The cloud is out of reach.' }],
});
const show = () =>
  mount(
    <main>
      <ReleasesPage projectName="northwind" projectKey="/northwind" busy={false} sync={sync} />
    </main>,
  );

beforeEach(() => {
  document.documentElement.dataset.surface = 'inverse';
  calls.length = 0;
  // Shared by the three answers below. After a cut, listReleases returns the new version, and the
  // suggestion names it as previousVersion with an empty diff, which the page words as “Nothing
  // has changed since”.
  let releases: Release[] = [];
  answers = {
    listBranches: () => ({ branches: [], current: 'main', standings: {} }),
    listChangeRequests: () => ({ changeRequests: [] }),
    listReleases: () => ({ releases, targets: [target(1, 'acme-ui'), target(2, null)] }),
    getReleaseSuggestion: () => ({
      suggestedVersion: '1.0.0',
      suggestedChangelog: 'First',
      previousVersion: releases[0]?.version ?? null,
      diff: { components: releases.length > 0 ? [] : [{ name: 'Button', kind: 'added', to: 4 }], tokens: [] },
    }),
    cutRelease: ({ version, changelog }: Release) => {
      // An empty createdAt makes an invalid date, which releaseDate turns into '', so no text
      // depends on the locale or the day.
      const release = { version, changelog: changelog ?? '', branch: 'main', createdAt: '', components: 1 };
      releases = [release];
      return { release };
    },
  };
  standInDesktop(
    {},
    {
      invoke: async (name: string, argument: unknown) => {
        // Noted before the answer is sought, so calls that throw, or that have no answer at all,
        // are recorded too.
        calls.push([name, argument]);
        return answers[name]?.(argument as never);
      },
    },
  );
  // Vitest runs a function returned from beforeEach after the test. The published store belongs to
  // the module, so without this a form or a build left open would carry over into the next test.
  return () => published.set(NOTHING_PUBLISHED);
});

test('a first version is published, and built on this machine', async () => {
  show();
  await expect.element(page.getByText('Ready for the first release — components: 1 new')).toBeVisible();
  await expect.element(page.getByText('Nothing published yet.')).toBeVisible();
  await button('Publish a version').click();
  // What is missing from a version is missing for ever.
  await expect.element(page.getByRole('alert').getByText('The cloud is out of reach.')).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
  const version = page.getByRole('textbox', { name: 'Version' });
  await expect.element(version).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Publish a version')).toHaveFocus();
  // Enter works only because Escape has handed the focus back to the button that opened the form.
  await userEvent.keyboard('{Enter}');
  await expect.element(version).toHaveFocus();
  await version.fill('2.0.0');
  // isInstallable starts out true, so this click turns it off. publish then stops after the cut,
  // which is why no deployRelease is among the calls expected at the end.
  await page.getByText('Also make it installable').click();
  await button('Publish 2.0.0').click();

  await expect.element(page.getByText('Nothing has changed since 2.0.0.')).toBeVisible();
  // A promise that the test settles itself keeps the build under way long enough to see the
  // progress text, and to see that Deploy is gone meanwhile.
  const { promise: built, resolve: finish } = Promise.withResolvers();
  answers.distributeRelease = () => built;
  await button('Build on this machine').click();
  const progress = page.getByText('Building 2.0.0 on this machine… this can take a few minutes.');
  await expect.element(progress).toBeVisible();
  expect(button('Deploy').query()).toBeNull();
  finish({ ok: true, distributionId: 1, artifacts: ['a.tgz'] });
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // It says so for a moment only, which may be over once the click is reported.
  await Promise.all([expect.element(button('Copied')).toBeVisible(), button('Copy').click()]);
  expect(write).toHaveBeenCalledWith('npm install acme-ui@2.0.0');
  expect(page.getByText(/^Make 2\.0\.0 installable/).query()).toBeNull();
  expect(await accessibilityFaults()).toEqual([]);
  // The changelog is the suggested one, left untouched while the version was overtyped. Target 1
  // is there because loadList falls back to the first target when none is selected.
  expect(calls.filter(([name]) => /^(cut|deploy|distribute)/.test(name))).toEqual([
    ['cutRelease', { version: '2.0.0', changelog: 'First' }],
    ['distributeRelease', { version: '2.0.0', targetId: 1 }],
  ]);
});

test('“Check now” also finds what a teammate has published', async () => {
  show();
  await expect.element(page.getByText('Nothing published yet.')).toBeVisible();
  // Called directly and not through the bridge, so the cloud gets a version that the page knows
  // nothing of, just as if somebody else had published it.
  answers.cutRelease?.({ version: '1.0.0' } as never);
  await button('Check now').click();
  await expect.element(page.getByText('Nothing has changed since 1.0.0.')).toBeVisible();
});

test('what the next version would bring follows the syncs that move something', async () => {
  answers.cutRelease?.({ version: '1.1.0' } as never);
  show();
  await expect.element(page.getByText('Nothing has changed since 1.1.0.')).toBeVisible();
  const diff = { components: [{ name: 'Card', kind: 'changed', from: 1, to: 2 }], tokens: [] };
  // The suggested texts can be missing here: renewOffer returns early while the form is closed and
  // never reads them.
  answers.getReleaseSuggestion = () => ({ previousVersion: '1.1.0', diff });
  // A raised count is what the page takes for a sync that moved something. The subscription in
  // useNews then asks for the suggestion again, with no click or focus needed.
  exchanges.set({ count: exchanges.get().count + 1 });
  await expect.element(page.getByText('Unpublished since 1.1.0 — components: 1 changed')).toBeVisible();
});

test('everybody reads which brand is published, and whether anybody can install it', async () => {
  // Two brands are needed for one to be named: with a single brand loadBrand stores null, and
  // neither the texts nor the requests mention it.
  answers.listBrands = () => ({ active: 'dusk', brands: ['default', 'dusk'], locked: false });
  // The first target is selected by default, and its problem is what whyNotInstallable returns, so
  // the checkbox starts disabled. The second has no problem, and choosing it makes the version
  // installable.
  const [own, scaffolded] = [{ ...target(1, 'acme-ui'), problem: 'It lives at packages/ui.' }, target(2, 'acme-web')];
  const { listReleases } = answers;
  answers.listReleases = () => ({ ...(listReleases?.({} as never) as object), targets: [own, scaffolded] });
  // A status other than queued or running ends watch before its first wait, so the test doesn't
  // sit through a polling interval.
  answers.deployRelease = () => ({ id: 1, status: 'succeeded', builds: [] });
  show();
  await button('Publish a version').click();
  await expect.element(page.getByText('It lives at packages/ui.')).toBeVisible();
  await expect.element(page.getByRole('checkbox')).toBeDisabled();
  await page.getByRole('combobox').selectOptions('acme-web');
  await expect.element(page.getByText(/^This version’s packages will be in the brand dusk/)).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
  await button('Publish 1.0.0').click();
  await expect.element(page.getByText(/^1\.0\.0 was built in the brand dusk in the cloud/)).toBeVisible();
  await button('Deploy').click();
  // The first deployment comes from publish itself, as the checkbox stayed ticked, and the second
  // from the button. Both carry target 2 and the brand.
  await vi.waitFor(() => expect(calls.filter(([name]) => name === 'deployRelease')).toHaveLength(2));
  expect(calls.filter(([name]) => /^(cut|deploy)/.test(name))).toEqual([
    ['cutRelease', { version: '1.0.0', changelog: 'First', brand: 'dusk' }],
    ['deployRelease', { version: '1.0.0', targetIds: [2], brand: 'dusk' }],
    ['deployRelease', { version: '1.0.0', targetIds: [2], brand: 'dusk' }],
  ]);
});

test('where packages have nowhere to go yet, the first version says so and leads to the dashboard', async () => {
  const releases = [{ version: '1.0.0', branch: '', createdAt: '', components: 1 }];
  answers.listReleases = () => ({ releases, targets: [], problem: null });
  show();
  await expect.element(page.getByText(/this project has no target/)).toBeVisible();
  await expect.element(page.getByRole('link', { name: 'Open the dashboard' })).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
  answers.listReleases = () => ({ releases, targets: [target(1, 'acme-ui')] });
  // Stands for coming back to the window, on which useNews loads the releases again. The new
  // target must appear without a remount.
  window.dispatchEvent(new Event('focus'));
  await expect.element(page.getByText(/^Make 1\.0\.0 installable/)).toBeVisible();
  expect(page.getByText(/has no target/).query()).toBeNull();
});

test('a version whose package is out is offered to install, and only to another target still to be built', async () => {
  const releases = ['2.0.0', '1.0.0'].map((version) => ({ version, branch: '', createdAt: '', components: 1 }));
  // Each target keeps its own list of versions that can be installed. The latest is 2.0.0, so
  // acme-ui offers the install command, while acme-web, which has only 1.0.0, still offers to
  // build.
  const targets = [
    { ...target(1, 'acme-ui'), installable: ['2.0.0'] },
    { ...target(2, 'acme-web'), installable: ['1.0.0'] },
  ];
  answers.listReleases = () => ({ releases, targets });
  show();
  await expect.element(page.getByText('npm install acme-ui@2.0.0')).toBeVisible();
  expect(page.getByText(/^Make 2\.0\.0 installable/).query()).toBeNull();
  expect(await accessibilityFaults()).toEqual([]);
  await page.getByRole('combobox').selectOptions('acme-web');
  await expect.element(page.getByText(/^Make 2\.0\.0 installable/)).toBeVisible();
  expect(page.getByText(/^npm install/).query()).toBeNull();
});

test('the log of a build that has failed opens at its end, and can be handed on', async () => {
  const log = [...Array(200).keys()].map((line) => `line ${line}`).join('\n');
  answers.distributeRelease = () => ({ ok: false, distributionId: 1, log });
  const releases = [{ version: '2.0.0', branch: '', createdAt: '', components: 1 }];
  answers.listReleases = () => ({ releases, targets: [target(1, null)] });
  show();
  await button('Build on this machine').click();
  await page.getByText('Build log', { exact: true }).click();
  const lines = document.querySelector('pre') as HTMLElement;
  // At the very end scrollTop plus clientHeight equals scrollHeight. The two pixels allow for
  // rounding, and the wait for scrolling that follows the opening.
  await vi.waitFor(() => expect(lines.scrollTop + lines.clientHeight).toBeGreaterThan(lines.scrollHeight - 2));
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  await button('Copy').click();
  expect(write).toHaveBeenCalledWith(log);
});

test('a build goes on while another page is shown', async () => {
  // Never settles, so isBuildingHere stays true for the rest of the test.
  answers.distributeRelease = () => new Promise(() => {});
  published.set({ releases: [{ version: '2.0.0', branch: '', createdAt: '', components: 1 }] });
  // Echoes the store, so the reload on each mount keeps the release that was put there by hand.
  answers.listReleases = () => ({ releases: published.get().releases, targets: [target(1, null)] });
  const { render } = show();
  await button('Build on this machine').click();
  // Takes the page down entirely. That the progress text returns with the next render shows that
  // it comes from the store and not from component state.
  render(null);
  render(<ReleasesPage projectName="northwind" projectKey="/northwind" busy={false} sync={sync} />);
  await expect.element(page.getByText(/^Building 2\.0\.0 on this machine/)).toBeVisible();
  await expect.element(button('Publish a version')).toBeDisabled();
});

test('a project that is in no cloud has one way on, which the page leaves as soon as it is there', async () => {
  onTestFinished(() => backgroundSync.set({ obstacle: null, error: null }));
  backgroundSync.set({ obstacle: 'not-in-cloud', error: 'This project is not in the cloud yet.' });
  answers.publishStorybook = () => {
    throw new Error('Storybook could not be built.');
  };
  show();
  await expect.element(page.getByText(/^This notes the project’s address in corvalen\.yml/)).toBeVisible();
  // The obstacle replaces all stages, so the share button is the only one on the page.
  expect(page.getByRole('button').elements()).toHaveLength(1);
  expect(await accessibilityFaults()).toEqual([]);
  await button('Share preview site').click();
  await expect.element(page.getByText('Storybook could not be built.')).toBeVisible();
  answers.publishStorybook = () => ({ publicationId: '1', viewUrl: 'about:blank' });
  // Keeps the shared site from opening a real window during the test.
  vi.spyOn(window, 'open').mockReturnValue(null);
  await button('Share preview site').click();
  // The test never clears the obstacle itself, so this button can appear only if sharing has done
  // so.
  await expect.element(button('Publish a version')).toBeVisible();
});

test('without a library there is nothing to share yet, and the page says where to begin', async () => {
  onTestFinished(() => {
    backgroundSync.set({ obstacle: null, error: null });
    platforms.set({ all: [] });
  });
  const react = { id: 'react', name: 'React', framework: 'react', awaitingSetup: false, customElementPrefix: null };
  platforms.set({ active: 'react', all: [{ ...react, initialized: false }] });
  backgroundSync.set({ obstacle: 'not-in-cloud', error: 'This project is not in the cloud yet.' });
  show();
  await expect.element(page.getByText(/Set one up first, on the Components page/)).toBeVisible();
  await expect.element(button('Share preview site')).toBeDisabled();
  // Sets just the list, so react stays the active platform, now with its library initialized.
  platforms.set({ all: [{ ...react, initialized: true }] });
  await expect.element(button('Share preview site')).toBeEnabled();
});

test('where a session has ended before anything was shown, signing in is the one way on', async () => {
  onTestFinished(() => backgroundSync.set({ obstacle: null, error: null }));
  answers.listBranches = () => {
    throw new Error('Your session has ended.');
  };
  // SignInFirst needs both: an ended session and no known branches. The failing listBranches above
  // keeps a reload from filling them in.
  branches.set({ all: null });
  backgroundSync.set({ obstacle: 'session-ended', error: 'Your session has ended.' });
  show();
  await expect.element(button('Sign in again')).toBeVisible();
  expect(page.getByRole('button').elements()).toHaveLength(1);
  expect(await accessibilityFaults()).toEqual([]);
});

test('what looks like older files of git’s can be sent as the designer’s own, and an ended session be renewed', async () => {
  onTestFinished(() => backgroundSync.set({ obstacle: null, error: null }));
  show();
  // Neither early return of ReleasesPage matches “paused”, so the page stays and offers the way on
  // within it.
  backgroundSync.set({ obstacle: 'paused', error: 'Git has put older files into this project: color.brand.' });
  await expect.element(button('These are my changes: send them')).toBeVisible();
  await button('These are my changes: send them').click();
  await vi.waitFor(() => expect(calls.map(([name]) => name)).toContain('claimFiles'));
  backgroundSync.set({ obstacle: 'session-ended', error: 'Your session has ended.' });
  await expect.element(button('Sign in again')).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
});

test('a file that can’t travel is named where the page and the form tell of it, until it can', async () => {
  onTestFinished(() => backgroundSync.set({ lastSummary: null }));
  const tokens = { pushed: 0, pulled: 0, written: [], unrepresentable: [], texts: [] };
  const nothing = { pushed: [], pulled: [], conflicts: [], unchanged: [] };
  const file = 'platforms/react/ds-lib/src/components/Card/hero.png';
  const leftBehind = [{ name: 'Card', platform: 'react', file, message: 'hero.png is larger than 10 MB.' }];
  const snapshot: SnapshotPublication = { published: false, reason: 'unchanged', files: 9, tooLarge: [file] };
  show();
  await button('Publish a version').click();
  await expect.element(page.getByRole('textbox', { name: 'Version' })).toHaveFocus();
  // Set after the form has opened, so its warning has to follow the store and can't rest on what
  // the sync reported at opening.
  backgroundSync.set({ lastSummary: { tokens, components: { ...nothing, leftBehind }, snapshot } });
  for (const place of [page.getByRole('complementary'), page.getByRole('alert')]) {
    await expect.element(place.getByText(/hero\.png/)).toHaveTextContent('Card: hero.png is larger than 10 MB.');
  }
  expect(await accessibilityFaults()).toEqual([]);
  // A later summary without leftBehind must clear the message from both places.
  backgroundSync.set({ lastSummary: { tokens, components: nothing } });
  await vi.waitFor(() => expect(page.getByText(/hero\.png/).elements()).toEqual([]));
});

test('an Enter too many publishes nothing: a version takes a press on its own button', async () => {
  // Never answers, so a cut that has begun stays under way and the calls can be counted.
  const cut = vi.fn(() => new Promise(() => {}));
  answers.cutRelease = cut;
  show();
  await button('Publish a version').click();
  await expect.element(page.getByRole('textbox', { name: 'Version' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(button('Publish 1.0.0')).toBeEnabled();
  expect(cut).not.toHaveBeenCalled();
  await button('Publish 1.0.0').click();
  // Polled because the request doesn't go out with the click: for a version not tried before, cut
  // first lists the existing releases.
  await expect.poll(() => cut.mock.calls.length).toBe(1);
});

test('releases that can’t be had are no reason to believe that there are none', async () => {
  const { listReleases } = answers;
  answers.listReleases = () => {
    throw new Error('The cloud is out of reach.');
  };
  show();
  await expect.element(page.getByText('The cloud is out of reach.')).toBeVisible();
  // loadList also sets isLoaded and an empty list when it fails, so it is loadError, shown in
  // place of ReleaseList, that keeps this sentence away.
  expect(page.getByText('Nothing published yet.').query()).toBeNull();
  // Not before the press: the page also reads them by itself, and takes the button away.
  const mend = () => Object.assign(answers, { listReleases });
  // Capturing on the window runs ahead of the button's own handler, so the retry that this very
  // click starts already gets the working answer.
  window.addEventListener('click', mend, { capture: true, once: true });
  await button('Try again').click();
  await expect.element(page.getByText('Nothing published yet.')).toBeVisible();
});
