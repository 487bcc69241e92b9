/*
 * Checks the log line for each kind of job event, including one that yields no line.
 */
import { expect, test } from 'vitest';
import type { PlatformJobEvent } from '../../../common/platforms/platform-job.ts';
import { formatJobEvent } from './format-job-event.ts';

// A status without a message leaves no trailing space. Log output loses its line end but keeps its
// indentation.
test.each([
  [{ type: 'status', status: 'running', message: 'Scaffolding lit platform' }, '[running] Scaffolding lit platform'],
  [{ type: 'status', status: 'success' }, '[success]'],
  [{ type: 'step', step: 'create_vite' }, '> create_vite'],
  [{ type: 'log', stream: 'stdout', message: '  added 9 packages\n' }, '  added 9 packages'],
  [{ type: 'error', message: 'npm could not reach its registry.' }, '! npm could not reach its registry.'],
  [{ type: 'progress' }, ''],
])('%o reads "%s"', (event, line) => {
  expect(formatJobEvent({ ts: 0, ...event } as PlatformJobEvent)).toBe(line);
});
