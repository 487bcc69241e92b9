import { beforeEach, expect, test, vi } from 'vitest';
import type { StorybookEvent } from '../../common/canvas/storybook.ts';
import { storybookPort } from '../../common/canvas/storybook-address.ts';
import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import type { PlatformList, PlatformSummary } from '../../common/platforms/platforms.ts';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { notice } from './notice.ts';
import { platformJob, setUpPlatform } from './platform-job.ts';
import { changePlatform, followStorybookStarts, knownStorybookUrl, loadPlatforms, platforms } from './platforms.ts';

const summaries = ['react', 'vue'].map((id) => ({ id, name: id })) as PlatformSummary[];
const listOf = (active: string): PlatformList => ({
  active,
  platforms: summaries,
  enabled: [],
  enabledDeclared: false,
});

let active: string;
let answers: Record<string, () => unknown>;
let report: (event: PlatformJobEvent) => void;
let isFollowed: boolean;
let tellOfStorybook: (event: StorybookEvent) => void;

beforeEach(async () => {
  // The store outlives each test, and a reading doesn't touch `storybook`, so an address left by
  // an earlier test would win over the conventions in `knownStorybookUrl`.
  platforms.set({ storybook: { platformId: null } });
  active = 'react';
  answers = {
    listPlatforms: () => listOf(active),
    getPlatformConventions: () => ({ id: active, yaml: `name: ${active}` }),
    createPlatform: () => ({ ok: true, jobId: 'job-1' }),
  };
  const onPlatformJobEvent = (_: string, listener: typeof report) => {
    report = listener;
    isFollowed = true;
    return () => {
      isFollowed = false;
    };
  };
  const onStorybookEvent = (listener: typeof tellOfStorybook) => {
    tellOfStorybook = listener;
  };
  standInDesktop(answers, { onPlatformJobEvent, onStorybookEvent });
  await loadPlatforms();
});

test('a switch that fails after it was written leaves the screens on the platform that is active', async () => {
  answers.switchPlatform = () => {
    active = 'vue';
    throw new Error('The vue library lies outside the project.');
  };
  // Without conventions for vue the text falls back to an empty one, not to react's `name: react`,
  // because the active platform has changed since the last reading.
  answers.getPlatformConventions = () => {
    throw new Error('The vue library lies outside the project.');
  };
  await expect(changePlatform('vue')).rejects.toThrow('outside the project');
  expect(platforms.get()).toMatchObject({ active: 'vue', conventions: {} });
});

test('an answer that comes after a newer one is dropped; one that fails changes nothing', async () => {
  const late = Promise.withResolvers<PlatformList>();
  answers.listPlatforms = () => late.promise;
  const older = loadPlatforms();
  answers.listPlatforms = () => listOf('vue');
  await loadPlatforms();
  late.resolve(listOf('react'));
  await older;
  expect(platforms.get().active).toBe('vue');
  // The failed list becomes null, and the reading returns before it writes to the store.
  answers.listPlatforms = () => Promise.reject(new Error('offline'));
  await loadPlatforms();
  expect(platforms.get().active).toBe('vue');
});

test('a switch has happened for its caller, also when Storybook’s start has the platforms read again', async () => {
  followStorybookStarts();
  const late = Promise.withResolvers<PlatformList>();
  answers.switchPlatform = () => {
    active = 'vue';
  };
  answers.listPlatforms = () => {
    // The next reading begins while this one is under way, and ends later.
    answers.listPlatforms = () => late.promise;
    // Starts the second reading inside the first. The first has taken its turn already and is
    // outdated when it ends: its list is dropped, and `loadPlatforms` must go on to wait for the
    // second, or the caller would still find react.
    tellOfStorybook({ type: 'status', status: 'starting', platformId: null });
    return listOf(active);
  };
  const change = changePlatform('vue').then(() => platforms.get().active);
  setTimeout(() => late.resolve(listOf(active)), 20);
  expect(await change).toBe('vue');
});

test('an address that was changed in the file counts from the next start of Storybook', async () => {
  followStorybookStarts();
  const serves = (status: 'starting' | 'running', port: number) =>
    tellOfStorybook({
      type: 'status',
      status,
      platformId: status === 'running' ? active : null,
      address: `http://localhost:${port}`,
    });
  const change = (port: number) => {
    answers.getPlatformConventions = () => ({ id: active, yaml: `storybook: { baseUrl: "http://localhost:${port}" }` });
  };
  serves('running', 6006);
  change(7007);
  await loadPlatforms();
  // The conventions say 7007 by now, but the address that Storybook reported for react comes
  // first.
  expect(knownStorybookUrl(platforms.get())).toBe('http://localhost:6006');
  change(8008);
  serves('starting', 8008);
  // The start has the platforms read without anybody waiting for it, so the result has to be
  // polled for.
  await vi.waitFor(() => expect(storybookPort(platforms.get().conventions)).toBe(8008));
  serves('running', 8008);
  expect(knownStorybookUrl(platforms.get())).toBe('http://localhost:8008');
});

test('a mistake in the file changes no address, and nobody goes by the default one instead', async () => {
  answers.getPlatformConventions = () => ({ id: active, yaml: 'storybook: { baseUrl: "http://localhost:7007" }' });
  await loadPlatforms();
  answers.getPlatformConventions = () => ({ id: active, yaml: '', problem: 'There is a mistake in line 2.' });
  await loadPlatforms();
  expect(knownStorybookUrl(platforms.get())).toBe('http://localhost:7007');
  // For react the earlier text, with port 7007, outlived the mistake. Vue has no earlier text, so
  // a problem with nothing to go by gives null.
  active = 'vue';
  await loadPlatforms();
  expect(knownStorybookUrl(platforms.get())).toBeNull();
});

test('a failed set-up is followed until it has told why', async () => {
  await setUpPlatform('lit', 'acme');
  // The reading that the failed status sets off finds this platform. The `error` event after it
  // sets off none, since the last event is then no status.
  active = 'lit';
  report({ ts: 1, type: 'step', step: 'create_vite' });
  report({ ts: 2, type: 'status', status: 'failed', message: 'npm is missing' });
  report({ ts: 3, type: 'error', message: 'npm is missing' });
  expect(platformJob.get().job).toMatchObject({ status: 'failed', error: 'npm is missing', events: { length: 3 } });
  expect(isFollowed).toBe(false);
  await vi.waitFor(() => expect(platforms.get().active).toBe('lit'));
});

test('what a set-up warns of is told when it has ended', async () => {
  await setUpPlatform('react');
  report({ ts: 1, type: 'log', stream: 'stderr', message: 'npm warn deprecated' });
  report({ ts: 2, type: 'log', stream: 'stderr', message: 'Warning: no tokens.' });
  // Warnings are gathered when a status ends the job, from messages that begin with `Warning: `,
  // so npm's own line is left out.
  expect(notice.get().text).toBeNull();
  report({ ts: 3, type: 'status', status: 'success' });
  expect(notice.get().text).toBe('Warning: no tokens.');
});
