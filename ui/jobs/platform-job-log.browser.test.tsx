/*
 * Mounts the job log in a real browser, since the checks rest on measured layout: whether the
 * newest line is in sight and how high the block is in each status. Each test draws into the same
 * host again and again, so what is checked is the change from one state to the next.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import type { FollowedJob } from '../workspace/followed-job.ts';
import { PlatformJobLog } from './platform-job-log.tsx';

const log = (events: PlatformJobEvent[], status: FollowedJob['status'] = 'running') => (
  <PlatformJobLog job={{ id: 'job-1', platformId: 'lit', status, events, error: null }} />
);
/**
 * Chunks 3, 10, 17 and so on are bare line breaks: 143 of 1000, which leaves 857 lines to be seen.
 */
const lines = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    ts: 0,
    type: 'log' as const,
    stream: 'stdout' as const,
    // Now and then a chunk that holds nothing but its line break.
    message: index % 7 === 3 ? '\n' : `line ${index}\n`,
  }));

test('shows every line once and stays at the newest', async () => {
  const { host, render } = mount(log([]));
  const output = host.querySelector('pre') as HTMLElement;
  expect(output.textContent).toBe('Waiting for output...');
  expect(await accessibilityFaults(host)).toEqual([]);

  const events = lines(1000);
  render(log(events));
  // Trimming turns a bare line break into an empty string, which the filter drops, so the log may
  // not show blank lines for them.
  const expected = events.map(({ message }) => message.trim()).filter(Boolean);
  expect(output.textContent?.split('\n')).toEqual(expected);
  const newest = output.querySelector('code')?.lastElementChild as HTMLElement;
  expect(newest.getBoundingClientRect().bottom).toBeLessThanOrEqual(output.getBoundingClientRect().bottom);
});

test('leaves the conversation its room once all went well, and stays open over a failure', async () => {
  const { host, render } = mount(log(lines(20)));
  const height = () => host.firstElementChild?.clientHeight ?? 0;
  const whole = height();
  render(log(lines(20), 'failed'));
  expect(height()).toBe(whole);
  render(log(lines(20), 'success'));
  expect(height()).toBeLessThan(48);
  await userEvent.click(page.getByText('Platform setup: lit'));
  expect(height()).toBe(whole);
});
