/*
 * Checks the figures and sentences worked out from a list of steps. Two of the four sample steps
 * are completed, which makes 50 per cent.
 */
import { expect, test } from 'vitest';
import { planFailureText, planProgress, planStatusText } from './plan-progress.ts';

const steps = [
  { title: 'Spec', status: 'completed' as const },
  { title: 'Tokens', status: 'completed' as const },
  { title: 'Build', status: 'running' as const },
  { title: 'Check', status: 'error' as const },
];

test('progress comes from the steps unless it is given, and stays within the bar', () => {
  // An empty list gives 0 instead of dividing by zero, and a given 130 is cut to 100.
  expect([planProgress([], undefined), planProgress(steps, undefined), planProgress(steps, 130)]).toEqual([0, 50, 100]);
});

test('the spoken texts name the first step that runs and the first that failed', () => {
  // 33.3 is rounded for speech only.
  expect(planStatusText('running', 33.3, steps)).toBe('33 percent complete. Running: Build.');
  expect(planStatusText('running', 0, [])).toBe('0 percent complete.');
  expect([planFailureText(steps), planFailureText([])]).toEqual(['Check failed.', '']);
});
