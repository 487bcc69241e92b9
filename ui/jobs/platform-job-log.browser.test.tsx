import { expect, test } from 'vitest';
import type { PlatformJobEvent } from '../../common/platforms/platform-job.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { PlatformJobLog } from './platform-job-log.tsx';

const log = (events: PlatformJobEvent[]) => (
  <PlatformJobLog job={{ id: 'job-1', platformId: 'lit', status: 'running', events, error: null }} />
);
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
  const expected = events.map(({ message }) => message.trim()).filter(Boolean);
  expect(output.textContent?.split('\n')).toEqual(expected);
  const newest = output.querySelector('code')?.lastElementChild as HTMLElement;
  expect(newest.getBoundingClientRect().bottom).toBeLessThanOrEqual(output.getBoundingClientRect().bottom);
});
