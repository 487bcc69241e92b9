/*
 * Drives the publishing functions against a faked desktop and a faked clock, then checks the
 * `published` store and the calls that were made. Calls go through `invoke`, which notes name,
 * time and argument in `asked` and answers from `answers`. A test shapes a case by replacing an
 * answer or reassigning `deployment`, even while a deploy is being watched. What is shared is set
 * up anew before each test. The last two tests check wording without any calls.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type Deployment, type DistributionTarget, lackingSentence } from '../../../common/releases/releases.ts';
import { type Answers, standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { reasonsOf } from '../../cloud/reasons.ts';
import { settings } from '../../workspace/settings.ts';
import { leftOutOf } from './left-out.ts';
import {
  buildHere,
  deploy,
  loadReleases,
  NOTHING_PUBLISHED,
  openPublishForm,
  publish,
  published,
} from './published-releases.ts';
import { releaseDiffSummary, stripAnsi } from './release-texts.ts';

const TARGET: DistributionTarget = {
  id: 7,
  kind: 'npm',
  packageName: 'acme-ui',
  registryUrl: null,
  platform: 'react',
};
const NO_CHANGE = { components: [], tokens: [] };
const RELEASE = { version: '2.0.0', branch: 'main', createdAt: '2026-03-01T10:00:00Z', components: 3 };
/**
 * The result of a sync pass that leaves nothing behind, on the shared branch.
 */
const IN_STEP = async () => ({ branch: 'main', reasons: [] });

let answers: Answers;
let deployment: Deployment;
const asked: [name: string, at: number, argument: unknown][] = [];
/**
 * The moments at which one call was made, in milliseconds since the test began. Its length serves
 * as the number of calls.
 */
const times = (name: string) => asked.filter(([one]) => one === name).map(([, at]) => at);

beforeEach(() => {
  // Starting at 0 lets the noted times be read as time elapsed.
  vi.useFakeTimers({ now: 0 });
  // Emptied in place, because `invoke` and `times` hold on to this one array.
  asked.length = 0;
  // Not final, so a deploy is polled until a test changes the status.
  deployment = { id: 1, status: 'queued', builds: [] };
  answers = {
    listReleases: () => ({ releases: [RELEASE], targets: [TARGET] }),
    getReleaseSuggestion: () => ({
      suggestedVersion: '2.1.0',
      suggestedChangelog: '- Button',
      previousVersion: '2.0.0',
      diff: NO_CHANGE,
    }),
    cutRelease: () => ({ release: RELEASE }),
    // Reads the variable at the time of the call. A test that reassigns `deployment` therefore
    // changes what later polls get.
    deployRelease: () => deployment,
    listDeployments: () => [deployment],
  };
  const invoke = async (name: string, argument: unknown) => {
    // Noted before the answer is worked out, so calls that throw are counted as well.
    asked.push([name, Date.now(), argument]);
    // A throwing answer becomes a rejected promise, as this function is async. A name without an
    // answer gives undefined.
    return answers[name]?.(argument as never);
  };
  standInDesktop({}, { invoke });
  // The store belongs to its module and outlasts a test, so what the last one left has to be
  // overwritten.
  published.set({ ...NOTHING_PUBLISHED, releases: [RELEASE], targets: [TARGET], targetId: 7 });
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => void vi.useRealTimers();
});

test('a deploy is watched until the cloud is done, also over a bad line', async () => {
  let polls = 0;
  answers.listDeployments = () => {
    polls += 1;
    // Polls 2 to 5 fail, four in a row and one short of the five that end the watch. Poll 6 gets
    // through, and poll 7 brings the result.
    if (polls >= 2 && polls <= 5) throw new Error('Offline');
    const log = `npm ci\n${lackingSentence(['Badge'])}\n`;
    if (polls === 7) deployment = { ...deployment, status: 'succeeded', builds: [{ log }] };
    // The failed deployment comes first in the list and has another id, so the watch must look for
    // its own instead of taking the first.
    return [{ ...deployment, id: 9, status: 'failed' }, deployment];
  };
  const watched = deploy('2.0.0');
  // Seven polls at 4000 ms each. Failures don't alter the interval, as the list of times below
  // shows.
  await vi.advanceTimersByTimeAsync(28_000);
  await watched;
  expect(times('listDeployments')).toEqual([4000, 8000, 12_000, 16_000, 20_000, 24_000, 28_000]);
  expect(published.get()).toMatchObject({
    isDeploying: false,
    error: null,
    outcome: {
      ok: true,
      message: '2.0.0 was built in the cloud and is being published.',
      remark: lackingSentence(['Badge']),
      command: 'npm install acme-ui@2.0.0',
    },
  });
});

test('the watch ends after five failures in a row, and after twenty minutes', async () => {
  answers.listDeployments = () => {
    throw new Error('Offline');
  };
  // Not awaited, because the promise can't settle until the faked clock is moved on.
  void deploy('2.0.0');
  // A minute has room for fifteen polls. That there are just five shows that the watch gave up
  // after 20 seconds.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(times('listDeployments')).toHaveLength(5);
  expect(published.get()).toMatchObject({ isDeploying: false, error: 'Offline', outcome: null });

  deployment = { ...deployment, status: 'running' };
  answers.listDeployments = () => [deployment];
  void deploy('2.0.0');
  // One millisecond short of the limit, counted from this second deploy and not from the start of
  // the test. That `error` is null again shows that a new deploy clears the old failure.
  await vi.advanceTimersByTimeAsync(20 * 60_000 - 1);
  expect(published.get()).toMatchObject({ isDeploying: true, error: null });
  // The last millisecond ends the watch. This is no error: the build may still succeed, so the
  // outcome is `ok` and points to the web.
  await vi.advanceTimersByTimeAsync(1);
  expect(published.get()).toMatchObject({
    isDeploying: false,
    outcome: {
      ok: true,
      message: '2.0.0 is still building in the cloud. Check the Releases page on the web for progress.',
    },
  });
});

test('a cloud build that has failed says why', async () => {
  deployment = { ...deployment, status: 'failed', builds: [{ log: '', failure_reason: 'No room' }] };
  // The answer to the deploy is final already, so this can be awaited without moving the clock.
  await deploy('2.0.0');
  expect(published.get().outcome).toMatchObject({ ok: false, log: 'No room' });
});

test('a version is suggested once everything is in the cloud, and becomes a package', async () => {
  const order: string[] = [];
  answers.getReleaseSuggestion = () => {
    order.push('suggestion');
    return { suggestedVersion: '2.1.0', suggestedChangelog: '- Button', previousVersion: '2.0.0', diff: NO_CHANGE };
  };
  // The form is given its sync pass as a function, which lets the test note that it runs before
  // the suggestion is asked for.
  await openPublishForm(async () => {
    order.push('sync');
    return IN_STEP();
  });
  expect(order).toEqual(['sync', 'suggestion']);
  expect(published.get()).toMatchObject({ version: '2.1.0', changelog: '- Button', isSuggesting: false });

  // Spaces around the number are to be trimmed, and a changelog of nothing but spaces is not to be
  // sent.
  published.set({ version: ' 2.1.0 ', changelog: '  ' });
  const publishing = publish();
  deployment = { ...deployment, status: 'succeeded' };
  await vi.advanceTimersByTimeAsync(4000);
  await publishing;
  // Keeps the arguments of `cutRelease` and `deployRelease`, in the order of the calls. The deploy
  // must name the chosen target, 7.
  const sent = asked.filter(([name]) => /^(cut|deploy)/.test(name)).map(([, , argument]) => argument);
  expect(sent).toEqual([{ version: '2.1.0' }, { version: '2.1.0', targetIds: [7] }]);
  expect(published.get()).toMatchObject({ isFormOpen: false, version: '', isPublishing: false });
  expect(published.get().outcome?.command).toBe('npm install acme-ui@2.1.0');
});

test('an open form follows what a teammate publishes, but for what was typed', async () => {
  await openPublishForm(IN_STEP);
  published.set({ changelog: 'Rounder' });
  // Asks the answer directly and not through `invoke`, so this call isn't noted in `asked`.
  const before = await answers.getReleaseSuggestion?.(undefined as never);
  answers.getReleaseSuggestion = () => ({ ...(before as object), suggestedVersion: '2.2.0', suggestedChangelog: '' });
  await loadReleases();
  // The version was left as suggested and so moves on from 2.1.0 to 2.2.0. The changelog was typed
  // over and stays.
  expect(published.get()).toMatchObject({ version: '2.2.0', changelog: 'Rounder' });
});

test('a version that is refused stays in the form, and none starts a second deploy', async () => {
  answers.cutRelease = () => {
    throw new Error('Version 2.0.0 exists already.');
  };
  published.set({ isFormOpen: true, version: '2.0.0', changelog: 'Mine' });
  await publish();
  expect(published.get()).toMatchObject({
    isFormOpen: true,
    version: '2.0.0',
    changelog: 'Mine',
    refusal: 'Version 2.0.0 exists already.',
  });

  answers.cutRelease = () => ({ release: RELEASE });
  // Left running: its deployment is queued and the clock stands still, so it is still under way
  // when `publish` is called.
  void deploy('2.0.0');
  published.set({ version: '2.1.0' });
  await publish();
  // The one call is that of the deploy before. The new version is cut and the form closes, but no
  // package is started for it.
  expect(times('deployRelease')).toHaveLength(1);
  expect(published.get()).toMatchObject({ isFormOpen: false, isDeploying: true });
});

test.each([
  ['counts as published when it appeared since, under the own name', 'Mira Okafor', [], true],
  ['is refused when it was there before', 'Mira Okafor', ['2.1.0'], false],
  ['is refused when it is somebody else’s', 'Noor Haddad', [], false],
])('after a lost answer a version %s', async (_, author, before, isPublished) => {
  settings.set({ corvalenUserName: 'Mira Okafor' });
  const release = (version: string) => ({ ...RELEASE, version, author });
  // What the cloud has before the attempt: nothing, or in the second case 2.1.0 already.
  let releases = before.map(release);
  let isReachable = true;
  answers.listReleases = () => {
    if (!isReachable) throw new Error('Offline');
    return { releases, targets: [TARGET] };
  };
  // The version is created, but its answer gets lost, and from then on the list can't be read
  // either. So the first attempt can't find out what happened.
  answers.cutRelease = () => {
    releases = [release('2.1.0')];
    isReachable = false;
    throw new Error('Offline');
  };
  published.set({ isFormOpen: true, version: '2.1.0' });
  await publish();
  // The form stays open for another try, and the failed listing hasn't emptied the targets.
  expect(published.get()).toMatchObject({ isFormOpen: true, error: 'Offline', targets: [TARGET] });

  isReachable = true;
  // The second attempt is told that the version exists. Whether that is the user's own from the
  // first try has to be told from its author and from what was there before.
  answers.cutRelease = () => {
    throw new Error('Version 2.1.0 exists already.');
  };
  // Final from the start, so that `publish` needs no polling here.
  deployment = { ...deployment, status: 'succeeded' };
  await publish();
  expect(published.get()).toMatchObject({ isFormOpen: !isPublished, releases: [{ version: '2.1.0' }] });
  // A version recognized as the user's own goes on to become a package; a refused one must not be
  // deployed.
  expect(times('deployRelease')).toHaveLength(isPublished ? 1 : 0);
});

test('a build on this machine ends as a package or with its log', async () => {
  // Three artifacts, yet the message speaks of one package: the others are parts of it.
  answers.distributeRelease = () => ({ ok: true, distributionId: 1, artifacts: ['a.tgz', 'b', 'c'] });
  await buildHere('2.0.0');
  expect(published.get().outcome).toMatchObject({
    ok: true,
    message: '2.0.0 is installable — 1 package built',
    command: 'npm install acme-ui@2.0.0',
  });
  // The outcome follows `ok`, and a failure hands on its log without a command.
  answers.distributeRelease = () => ({ ok: false, distributionId: 1, log: 'No such file' });
  await buildHere('2.0.0');
  expect(published.get().outcome).toMatchObject({ ok: false, log: 'No such file' });
});

test('releases that can’t be had are told apart from none', async () => {
  answers.listReleases = () => {
    throw new Error('Offline');
  };
  await loadReleases();
  // The release and target set up before the test are gone: a failed first load shows its error
  // and not old entries.
  expect(published.get()).toMatchObject({ releases: [], targets: [], loadError: 'Offline' });
  answers.listReleases = () => ({ releases: [], targets: [TARGET] });
  await loadReleases();
  // A release list that is really empty leaves `loadError` null, which is how the two cases are
  // told apart.
  expect(published.get()).toMatchObject({ loadError: null, targetId: 7 });
});

test('what stays on this computer is named, the most pressing first', () => {
  const unit = { platform: 'react', message: 'It is too large.' };
  const conflict = { base: 1, conflict: { currentVersion: 2, currentManifest: {}, currentSpecSha: null } };
  // The conflict stands first here but last in the expected sentences, so the order must come from
  // how pressing a reason is and not from the order of these fields.
  const components = {
    pushed: [],
    pulled: [],
    unchanged: [],
    conflicts: [{ name: 'recipe:Home', platform: 'react', ...conflict }],
    invalidSpecs: [{ name: 'Card', ...unit, message: 'Line 3 has no value.' }],
    leftOut: [{ name: 'library:@platform.yml', ...unit }],
    heldBack: [{ name: 'Button', platform: 'react' }],
  };
  const tokens = { pushed: 0, pulled: 0, written: [], unrepresentable: [], texts: [] };
  const lastSummary = { tokens, components, snapshotFailure: 'Too many files.' };
  // Brings together the three sources of reasons: the error of the pass, its summary for
  // components, and the failed snapshot.
  const reasons = reasonsOf({ error: 'Offline.', obstacle: 'unreachable', lastSummary });
  expect(leftOutOf({ branch: 'button-fix', reasons })).toEqual([
    'You are on “button-fix”. What you changed there isn’t part of the version until it is added to the shared copy.',
    'Line 3 has no value.',
    'Offline.',
    'Button was changed here, but not reviewed. “Start new work” takes it along.',
    'Library settings (platform.yml): It is too large.',
    'New copies of this project don’t start from its latest files. Too many files.',
    'Home was changed in two places. Settle that first.',
  ]);
  // On the shared branch with no reasons there is nothing to warn of, and the form shows no such
  // alert.
  expect(leftOutOf({ branch: 'main', reasons: [] })).toEqual([]);
});

test('changes are counted by what has happened', () => {
  const components = (['added', 'added', 'changed'] as const).map((kind, index) => ({ name: `C${index}`, kind }));
  // Components are grouped by kind, tokens counted by the length of their list, and shared files
  // mentioned without a number.
  expect(releaseDiffSummary({ components, shared: ['hooks'], tokens: [1, 2, 3] })).toEqual([
    'components: 2 new, 1 changed',
    'shared files changed',
    '3 tokens changed',
  ]);
  // Sequences count as colour codes only with the escape character before them, so the plain
  // `[1m]` at the end is kept.
  expect(stripAnsi('\u001b[31;1mred\u001b[0m [1m]')).toBe('red [1m]');
});
