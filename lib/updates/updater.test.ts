/*
 * Runs a real `Updater` against a local feed server and a real installation in a temporary folder,
 * then starts the launcher to see which version answers. A test publishes a signed release, lets
 * an updater check and download it, and calls `install`, which moves the pointer that the launcher
 * follows. Folders, key and server are new for each test, while all updaters within one test push
 * to the same `events`. `install` has to come after `settled`, since it does nothing until a
 * download is ready.
 */
import { execFileSync, spawn } from 'node:child_process';
import { sign } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UpdateInfo, UpdaterEvent } from '../../common/desktop/updates.ts';
import { publicHalf, publishRelease, returnToRelease, signingKey } from '../../scripts/publish-release.ts';
import { writeInstallation } from '../../scripts/release-folder.ts';
import { releaseFeed } from '../../stand-ins/release-feed.ts';
import type { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { Installation } from './installation.ts';
import { feedName, signedText } from './release-feed.ts';
import { Updater } from './updater.ts';

let folder: string;
let feedFolder: string;
let installed: string;
let key: string;
let server: StandInServer;
let events: UpdaterEvent[];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'corvalen-updates-'));
  feedFolder = join(folder, 'feed');
  installed = join(folder, 'Corvalen');
  key = signingKey(join(folder, 'key.pem'));
  server = await releaseFeed(feedFolder).start();
  events = [];
  writeInstallation(installed, '1.3.0');
  await writeRelease(join(installed, 'versions', '1.3.0'), '1.3.0');
});

afterEach(async () => {
  await server.stop();
  await rm(folder, { recursive: true });
});

/** The smallest release: it says its version and ends. */
async function writeRelease(release: string, version: string, moreFiles = 0): Promise<void> {
  await mkdir(release, { recursive: true });
  await writeFile(join(release, 'package.json'), JSON.stringify({ version }));
  // The output tells which version ran and that the launcher passed its arguments on: `1.3.0
  // --flag`.
  await writeFile(join(release, 'corvalen'), `#!/bin/sh\necho "${version} $*"\n`, { mode: 0o755 });
  // With 300 files this comes to 3,950,000 bytes, from 5,000 for file 0 to 15,000 for file 299,
  // which keeps an update busy long enough to be interrupted.
  for (let index = 0; index < moreFiles; index++)
    await writeFile(join(release, `${index}`), String(index).repeat(5000));
}

/**
 * The default for `signedBy` is read at each call, so it is the key that `beforeEach` made for the
 * current test.
 */
async function publish(version: string, { signedBy = key, releaseNotes = 'New', moreFiles = 0 } = {}): Promise<void> {
  const release = join(folder, 'release');
  await writeRelease(release, version, moreFiles);
  await publishRelease(release, feedFolder, signedBy, { version, releaseNotes });
}

/** Signed again with a key. */
async function changeFeed(change: object, signedBy?: string): Promise<void> {
  const file = join(feedFolder, feedName());
  const { signature: before, ...feed } = JSON.parse(await readFile(file, 'utf8'));
  const changed = { ...feed, ...change };
  // Without a key the former signature stays and no longer fits the changed text. With one, the
  // feed passes as genuine and reaches the checks that come after the signature.
  const signature = signedBy ? sign(null, signedText(changed), signedBy).toString('base64') : before;
  await writeFile(file, JSON.stringify({ ...changed, signature }));
}

/**
 * `feed` is spread last, so a test can replace the address or forbid plain http. Each call gives
 * an updater that has nothing ready, as after a fresh start of the application.
 */
function updater(version = '1.3.0', feed = {}): Updater {
  const updates = new Updater({
    version,
    installation: new Installation(installed),
    feed: { address: server.address, publicKey: publicHalf(key), allowLoopbackHttp: true, ...feed },
    log: () => {},
  });
  updates.onEvent = (event) => events.push(event);
  return updates;
}

async function checkAndQuit(updates: Updater): Promise<void> {
  // The rejection can be dropped because the same failure arrives as an `error` event. The
  // download is already under way when `check` resolves, so `settled` has something to wait for.
  await updates.check().catch(() => {});
  await updates.settled();
  updates.install();
}

const start = () => execFileSync(join(installed, 'corvalen'), ['--flag'], { encoding: 'utf8' }).trim();

test('the release that the feed names runs after the next quit, an older one too', async () => {
  await publish('1.2.0');
  const updates = updater();
  const release = await updates.check();
  await updates.settled();
  // The download is complete, but the pointer moves only with `install`.
  expect(start()).toBe('1.3.0 --flag');
  updates.install();

  expect(start()).toBe('1.2.0 --flag');
  const total = release.files[0]?.size as number;
  // The small archive comes in one chunk, so the first progress report is also the last, at 100
  // percent.
  expect(events).toEqual([
    { type: 'checking' },
    { type: 'available', version: '1.2.0', releaseNotes: 'New' },
    { type: 'progress', percent: 100, bytesPerSecond: expect.any(Number), transferred: total, total },
    { type: 'downloaded', version: '1.2.0', releaseNotes: 'New' },
  ]);
});

test('a release that lies ready is not fetched again, and not installed once it is withdrawn', async () => {
  await publish('1.4.0');
  const updates = updater();
  // The second call gets the promise of the first, so both share one reading of the feed and one
  // download.
  await Promise.all([updates.check(), updates.check()]);
  await updates.settled();
  // This updater has nothing in memory and finds 1.4.0 by the digest stored in its folder. Only
  // the check is awaited, hence the wait for its `downloaded` event below.
  await updater().check();
  await vi.waitFor(() => expect(events.filter(({ type }) => type === 'downloaded')).toHaveLength(2));
  expect(server.received.filter(({ path }) => path.endsWith('.zst'))).toHaveLength(1);

  // The feed names the running version again, which clears what `updates` had ready. The folder of
  // 1.4.0 may stay on disk, but `install` no longer points to it.
  await publish('1.3.0');
  await checkAndQuit(updates);
  expect(events.at(-1)).toEqual({ type: 'not-available', version: '1.3.0' });
  expect(start()).toBe('1.3.0 --flag');
});

test('a release that is withdrawn while it is on its way is not installed', async () => {
  await publish('1.3.0');
  await publish('1.4.0', { moreFiles: 300 });
  const updates = updater();
  await updates.check();
  // The first fetch is still at work here. The second check marks the release as withdrawn, and
  // the fetch reads that mark after unpacking, before it would set the version ready.
  returnToRelease(feedFolder, key, '1.3.0');
  await checkAndQuit(updates);
  expect(start()).toBe('1.3.0 --flag');
  expect(events.map(({ type }) => type)).not.toContain('downloaded');
});

test('a download that ends while the application quits leaves the version that was just installed', async () => {
  await publish('1.4.0');
  const updates = updater();
  await checkAndQuit(updates);
  await publish('1.5.0');
  await updates.check();
  // Cleaning up after 1.5.0 is told to keep only 1.5.0 and 1.3.0. 1.4.0 survives because the
  // pointer names it; without that rule the launcher would lead to a deleted folder.
  await updates.settled();
  expect(start()).toBe('1.4.0 --flag');
});

const NOT_SIGNED = 'The release feed is not signed by Corvalen.';
const NOT_THE_ONE = 'The downloaded release is not the one that the feed describes.';

// Each row holds a name, what is spoiled, a part of the expected message and changes to the feed
// settings. The version `../x` needs no new signature, as the form of a release is checked before
// its signature. The disk row does need one to get as far as the space check: 1e15 bytes plus the
// archive round up to 1,000,000,001 MB, so the expected text ends before the last digits.
test.each<[string, () => Promise<unknown>, string, object?]>([
  ['another key', async () => publish('1.4.0', { signedBy: signingKey(join(folder, 'other.pem')) }), NOT_SIGNED],
  ['a changed feed', () => changeFeed({ version: '1.5.0' }), NOT_SIGNED],
  ['a version that leads elsewhere', () => changeFeed({ version: '../x' }), 'no release'],
  ['a changed archive', () => changeArchive((bytes) => bytes.fill(0, 100, 110)), NOT_THE_ONE],
  ['half an archive', () => changeArchive((bytes) => bytes.subarray(0, bytes.length / 2)), NOT_THE_ONE],
  ['too long an archive', () => changeArchive((bytes) => Buffer.concat([bytes, bytes])), NOT_THE_ONE],
  ['an unencrypted feed', async () => {}, 'Releases come over https only', { allowLoopbackHttp: false }],
  ['a page in place of the feed', () => writeFile(join(feedFolder, feedName()), '<html>'), 'no release'],
  ['no connection', async () => {}, 'The release feed could not be reached.', { address: 'http://127.0.0.1:1' }],
  ['too small a disk', () => changeFeed({ unpackedSize: 1e15 }, key), 'The update needs 1,000,000,'],
  ['an archive that failed here', () => failArchive(), 'Version 1.4.0 could not start here'],
  ['no feed', () => rm(join(feedFolder, feedName())), 'The release feed answered 404'],
])('%s changes nothing', async (_, spoil, sentence, feed) => {
  // Comes first, since most rows alter a feed or an archive that is valid until then.
  await publish('1.4.0');
  await spoil();
  await checkAndQuit(updater('1.3.0', feed));
  expect(events.at(-1)).toEqual({ type: 'error', message: expect.stringContaining(sentence) });
  expect(start()).toBe('1.3.0 --flag');
  // The exact list also proves that no `.incoming-` folder is left behind.
  expect(await readdir(join(installed, 'versions'))).toEqual(['1.3.0']);
});

test('a feed goes back to an earlier release by a new statement, not by an old one', async () => {
  const feed = join(feedFolder, feedName());
  await publish('1.2.0');
  const old = await readFile(feed);
  // `JSON.stringify` drops an undefined value both from the signed text and from the file, so the
  // signature holds. A missing statement counts as 0, which a new installation accepts because it
  // has seen none.
  await changeFeed({ statement: undefined }, key);
  const without = await readFile(feed);
  await checkAndQuit(updater());
  expect(start()).toBe('1.2.0 --flag');

  await writeFile(feed, old);
  await publish('1.4.0');
  await checkAndQuit(updater('1.2.0'));
  // Both are properly signed and name 1.2.0; only their statements, lower than the one remembered
  // with 1.4.0, rule them out.
  for (const outdated of [old, without]) {
    await writeFile(feed, outdated);
    await checkAndQuit(updater('1.4.0'));
    expect(events.at(-1)).toEqual({ type: 'error', message: expect.stringContaining('old list of releases') });
    expect(start()).toBe('1.4.0 --flag');
  }
  returnToRelease(feedFolder, key, '1.2.0');
  await checkAndQuit(updater('1.4.0'));
  expect(start()).toBe('1.2.0 --flag');
});

test('a version that somebody runs stays, and goes once nobody does', async () => {
  const inUse = join(installed, 'versions', '1.1.0');
  await writeRelease(inUse, '1.1.0');
  // `read` blocks until its input closes, which keeps a process running from this folder. Its
  // first output shows that it is up before the update looks for running versions.
  await writeFile(join(inUse, 'corvalen'), '#!/bin/sh\necho up\nread end\n');
  const other = spawn(join(inUse, 'corvalen'));
  await once(other.stdout, 'data');
  await publish('1.4.0');
  await checkAndQuit(updater());
  // The folder in use has no archive digest, so it doesn't count as this release and would have to
  // be replaced, which is refused while the script runs.
  await publish('1.1.0');
  await checkAndQuit(updater('1.4.0'));
  expect(events.at(-1)).toEqual({ type: 'error', message: expect.stringContaining('1.1.0 is in use') });
  expect(await readdir(join(installed, 'versions'))).toEqual(['1.1.0', '1.3.0', '1.4.0']);

  // Closing the input ends `read`. The exit is awaited so that the process is gone when the next
  // update looks.
  other.stdin.end();
  await once(other, 'exit');
  await checkAndQuit(updater('1.4.0'));
  expect(start()).toBe('1.1.0 --flag');
});

test('what a killed update left goes, unless another user’s is under way', async () => {
  const versions = join(installed, 'versions');
  // The first name has no process id and the last has one that no process bears, so both go. The
  // middle one carries the id of this test, which is alive.
  const left = ['.incoming', `.incoming-${process.pid}`, '.incoming-999999999'];
  for (const name of left) await mkdir(join(versions, name));
  await new Installation(installed).tidy();
  expect(await readdir(versions)).toEqual([`.incoming-${process.pid}`, '1.3.0']);
});

async function failArchive(): Promise<void> {
  const { files } = JSON.parse(await readFile(join(feedFolder, feedName()), 'utf8')) as UpdateInfo;
  // The digest marks the archive, not the version number: another build of 1.4.0 would still be
  // tried.
  await writeFile(join(installed, 'failed-archive'), files[0]?.sha512 as string);
}

async function changeArchive(change: (bytes: Buffer) => Buffer): Promise<void> {
  const { files } = JSON.parse(await readFile(join(feedFolder, feedName()), 'utf8')) as UpdateInfo;
  const file = join(feedFolder, files[0]?.url as string);
  // The feed stays as it was, so its size and digest still describe the unchanged bytes.
  await writeFile(file, change(await readFile(file)));
}

test('an application that is killed at any moment of an update starts again', async () => {
  await publish('1.4.0', { moreFiles: 300 });
  const module = (name: string) => JSON.stringify(join(import.meta.dirname, name));
  const feed = { address: server.address, publicKey: publicHalf(key), allowLoopbackHttp: true };
  // Runs in a process of its own, since SIGKILL gives it no chance to clean up and would end the
  // test too.
  const program = `
    const { Updater } = await import(${module('updater.ts')});
    const { Installation } = await import(${module('installation.ts')});
    const installation = new Installation(${JSON.stringify(installed)});
    const updates = new Updater({ version: '1.3.0', installation, feed: ${JSON.stringify(feed)}, log: () => {} });
    console.log('started');
    await updates.check();
    await updates.settled();
    updates.install();
    console.log('installed');`;
  const run = async (limitMs?: number) => {
    const child = spawn(process.execPath, ['--input-type=module', '--eval', program]);
    // Listens before the first wait, so that an early exit isn't missed.
    const end = once(child, 'exit');
    // The time limit counts from the first output, after the modules have loaded.
    await once(child.stdout, 'data');
    if (limitMs !== undefined) await Promise.race([end, wait(limitMs)]);
    if (limitMs !== undefined) child.kill('SIGKILL');
    await end;
  };
  // The runs share one installation, so each also has to cope with what the one before left.
  // Either version may start, depending on whether the pointer had moved.
  for (const limit of [5, 15, 30, 60]) {
    await run(limit);
    expect(['1.3.0 --flag', '1.4.0 --flag']).toContain(start());
  }
  // Without a limit the update runs to its end, which shows that the leftovers don't block it.
  await run();
  expect(start()).toBe('1.4.0 --flag');
});
