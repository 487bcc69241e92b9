/*
 * Checks how saves wait while a folder's gate is closed, and how closings wait for saves and for
 * each other. The tests append words to one file in a fresh temporary project, so its text shows
 * which saves got through and in what order.
 */
import { AsyncResource } from 'node:async_hooks';
import { mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { updateFile, writeFileAtomic } from './atomic-file.ts';
import { throughGate, withGateClosed } from './project-gate.ts';

/** Runs what has nothing to do with the work around it. */
const outside = AsyncResource.bind((work: () => Promise<void>) => work());

let project: string;
let spec: string;
let elsewhere: string;

beforeEach(async () => {
  project = await mkdtemp(join(tmpdir(), 'corvalen-gate-'));
  elsewhere = await mkdtemp(join(tmpdir(), 'corvalen-gate-'));
  spec = join(project, 'spec.yaml');
  await writeFile(spec, 'old');
});

afterEach(() => Promise.all([project, elsewhere].map((folder) => rm(folder, { recursive: true }))));

const add = (line: string) => updateFile(spec, (now) => `${now} ${line}`);

test('a save that comes while the files are replaced is made in what they hold afterwards', async () => {
  const { promise: looked, resolve: look } = Promise.withResolvers<void>();
  const replacing = withGateClosed(project, async () => {
    await looked;
    await writeFile(spec, 'other branch');
    await add('own');
  });
  // With no save under way, `withGateClosed` closes the gate before its first await, so this save
  // already finds it closed.
  const saved = add('edit');
  // Elsewhere nobody waits.
  await writeFileAtomic(join(elsewhere, 'notes'), '');
  expect(await readFile(spec, 'utf8')).toBe('old');
  look();
  await Promise.all([replacing, saved]);
  // `own` was saved from within the passage and went straight through; `edit` read the file only
  // after the gate had opened, so it comes last and loses nothing.
  expect(await readFile(spec, 'utf8')).toBe('other branch own edit');
});

test('a project that was opened through a link is closed under its other name too', async () => {
  const link = join(elsewhere, 'link');
  await symlink(project, link);
  let saved: Promise<void> | undefined;
  await withGateClosed(link, async () => {
    // As if from outside, where the work hasn't begun it.
    saved = outside(() => add('edit'));
    // Gives a save that didn't wait the time to show up in the file.
    await setTimeout(20);
    expect(await readFile(spec, 'utf8')).toBe('old');
  });
  // Awaited out here because inside the work it would wait for a gate that opens only when the
  // work ends.
  await saved;
  expect(await readFile(spec, 'utf8')).toBe('old edit');
});

test('it waits for a save of several files, and one of them runs at a time, whatever fails', async () => {
  const log: string[] = [];
  const save = throughGate(project, async () => {
    await add('one');
    log.push('half');
    await add('two');
    log.push('saved');
  });
  const replacing = ['first', 'second'].map((name) =>
    withGateClosed(project, async () => {
      log.push(`${name} begins`);
      // A closing within a closing runs at once; otherwise it would wait for its own end.
      await withGateClosed(project, () => add(name));
      log.push(`${name} ends`);
      if (name === 'first') throw new Error('no');
    }),
  );
  const outcomes = await Promise.allSettled([save, ...replacing, add('later')]);
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled', 'fulfilled']);
  expect(log).toEqual(['half', 'saved', 'first begins', 'first ends', 'second begins', 'second ends']);
});

test('what a replacement leaves running waits like everybody once it is over', async () => {
  let tick = () => {};
  const later = new Promise<void>((resolve) => {
    tick = resolve;
  });
  let straggler: Promise<void> | undefined;
  await withGateClosed(project, async () => {
    // The callback keeps the passage in which `then` was called, that of the first closing. It is
    // over when `tick` runs, so the save has to ask at the gate, although `tick` is called within
    // the second closing.
    straggler = later.then(() => add('straggler'));
  });
  await withGateClosed(project, async () => {
    tick();
    await setTimeout(20);
    expect(await readFile(spec, 'utf8')).toBe('old');
  });
  await straggler;
  expect(await readFile(spec, 'utf8')).toBe('old straggler');
});
