/*
 * Checks how `auditItems` turns the events of a run into one status per check. Where null stands
 * for the files, the newest event alone decides; where files are given, the run counts as over and
 * the result must also fit what they hold now.
 */
import { expect, test } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import { formatAuditResult } from '../generated-code/audit-report.ts';
import { auditItems } from './audit-items.ts';

/**
 * The fixed id does no harm, since events are found by tool name and position.
 */
const start = (name: string): AgentEvent => ({ type: 'tool_use_start', id: '1', name });
const result = (name: string, text: string, is_error = false): AgentEvent => ({
  type: 'tool_result',
  id: '1',
  name,
  result: text,
  is_error,
});
const FILES = { tsx: '', css: '', stories: '' };
const shellAudit = (exitCode: number) =>
  formatAuditResult('check_accessibility', {
    runnerType: 'shell',
    command: 'npm',
    args: ['run', 'a11y'],
    exitCode,
    stdout: 'All done',
    stderr: '',
  } as never);

// In the second row the start comes after the result, so the check is running again. In the list
// of issues the indented point counts like the others and the empty one is dropped. An error
// without text falls back to a general sentence.
test.each<[AgentEvent[], object]>([
  [[], { status: 'pending' }],
  [[result('validate_css', 'valid'), start('validate_css')], { status: 'running' }],
  [[start('validate_css'), result('validate_css', 'valid')], { status: 'passed' }],
  [
    [result('validate_css', 'Validation found 2 issues:\n- #fff is no token\n  - 3px is no token\n- ')],
    {
      status: 'failed',
      reason: 'Validation found 2 issues:',
      issues: ['#fff is no token', '3px is no token'],
    },
  ],
  [[result('validate_css', '', true)], { status: 'failed', reason: 'Validation failed.', issues: [] }],
])('the newest event of a tool says how its check went (%#)', (events, outcome) => {
  expect(auditItems(events, null)[0]).toEqual({
    id: 'css',
    label: 'CSS Validation',
    toolName: 'validate_css',
    ...outcome,
  });
});

// "code 01" must fail because the pattern ends right after the 0. Bullets become issues only when
// the result is an error.
test.each([
  ['Accessibility audit passed for all 3 stories of "Card".', false, 'passed', undefined],
  [shellAudit(0), false, 'passed', undefined],
  [shellAudit(1), false, 'failed', undefined],
  [shellAudit(0).replace('code 0', 'code 01'), false, 'failed', undefined],
  ['Error: no browser\n- install one', true, 'failed', ['install one']],
])('accessibility: %s', (text, isError, status, issues) => {
  expect(auditItems([result('check_accessibility', text, isError)], null)[1]).toMatchObject({
    status,
    ...(issues && { issues }),
  });
});

// The reason is taken out of the first line, gets a capital and ends in a full stop.
test('a passed audit says what is left for a person', () => {
  const text = 'Accessibility audit passed for all 2 stories of "Card", but a person has to look at 1 result:';
  expect(auditItems([result('check_accessibility', text)], null)[1]).toMatchObject({
    status: 'passed',
    reason: 'A person has to look at 1 result.',
  });
});

// With files given the run has ended, so a start without a result falls back to "pending".
test('a check that a stop broke off doesn’t go on', () => {
  expect(auditItems([start('validate_css')], FILES)[0]).toMatchObject({ status: 'pending' });
});

test('a fault that was found in other files than these doesn’t count, unless only a formatter has been there', () => {
  // `input.css` is the text that the check saw, and the one compared with the files.
  const event = {
    ...result('validate_css', 'Found 1 issue(s):\n- #fff'),
    input: { css: ".a{content:'x'}" },
  } as AgentEvent;
  const itemWith = (css: string) => auditItems([event], { ...FILES, css })[0];
  // Whitespace, quotes and semicolons are ignored: both texts come down to `.a{content:x}`. With
  // "y" they differ, and the issues go while the reason stays.
  expect(itemWith('.a {\n  content: "x";\n}\n')).toMatchObject({ status: 'failed', issues: ['#fff'] });
  const { issues, ...mended } = itemWith('.a { content: "y"; }') ?? {};
  expect([mended, issues]).toEqual([
    expect.objectContaining({ status: 'outdated', reason: '1 issue found' }),
    undefined,
  ]);
});
