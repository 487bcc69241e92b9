/*
 * Checks the text that formatAuditResult makes of an audit's result, for the accessibility runner
 * and for shell commands. Reports are built by small helpers in the shape the test runner writes,
 * and many are deliberately incomplete, since the formatter has to give a readable answer for
 * those too.
 */
import { expect, test } from 'vitest';
import { formatAuditResult } from './audit-report.ts';

const a11y = (result: unknown) =>
  formatAuditResult('check_accessibility', { runnerType: 'vitest-storybook', reportType: 'a11y', result }, 'Card');

/**
 * A story that ran, with its accessibility report. The two entries in passes are what the text
 * counts as "2 checks".
 */
const story = (title: string, violations: unknown[]) => ({
  title,
  status: 'passed',
  meta: { reports: [{ type: 'a11y', result: { violations, passes: [1, 2] } }] },
});
const contrast = {
  id: 'color-contrast',
  impact: 'serious',
  description: 'Too little contrast',
  helpUrl: 'https://example.com/contrast',
  nodes: [{ html: '<b>', failureSummary: 'Make it darker' }],
};

test('tells of each story, the failed ones with what to fix', () => {
  // A story that crashed has no accessibility report, only failure messages. Their colour codes
  // must not show up in the text.
  const crashed = { title: 'Broken', status: 'failed', failureMessages: ['\u001b[31mNo such file\u001b[39m', 'at x'] };
  const files = [
    { assertionResults: [story('Default', []), story('Pale', [contrast, { ...contrast, impact: null }])] },
  ];
  // The stories of both files are counted together: two violations in "Pale" and one for the crash
  // make 3, in 2 of 3 stories. An impact of null is shown as UNKNOWN.
  expect(
    a11y({ testResults: [...files, { assertionResults: [crashed] }] }),
  ).toBe(`Found 3 accessibility violation(s) across 2/3 stories for "Card":

Story "Default" — passed (2 checks)

Story "Pale" — 2 violation(s):
  [SERIOUS] color-contrast: Too little contrast
    Help: https://example.com/contrast
    Affected elements:
    - <b>
      Fix: Make it darker

  [UNKNOWN] color-contrast: Too little contrast
    Help: https://example.com/contrast
    Affected elements:
    - <b>
      Fix: Make it darker

Story "Broken" — 1 violation(s):
  No such file
at x`);
});

test('names what only a person can judge', () => {
  const gradient = { ...contrast, nodes: [{ html: '<b>', failureSummary: 'The background is a gradient' }] };
  const seen = story('Default', []);
  // An incomplete result is one the audit could not decide. It doesn't make the story fail, but
  // the passing text has to mention it.
  Object.assign(seen.meta.reports[0]?.result ?? {}, { incomplete: [gradient] });
  expect(a11y({ testResults: [{ assertionResults: [seen] }] })).toMatch(
    /^Accessibility audit passed for the one story of .*, but a person has to look at 1 result:\n[\s\S]* a person [\s\S]*a gradient$/,
  );
});

// A story without a report passes along with one that has a report, but on its own it means that
// there is no accessibility data. Of seven affected elements five are listed, and the rest become
// "2 more".
test.for<[report: unknown, expected: string]>([
  [{ testResults: [{ assertionResults: [story('Default', []), { status: 'passed' }] }] }, 'passed for all 2 stories'],
  [
    { testResults: [{ assertionResults: [{ title: 'A', status: 'passed' }] }] },
    'No accessibility data for "Card" (1 story)',
  ],
  [
    {
      testResults: [{ assertionResults: [story('List', [{ ...contrast, nodes: Array(7).fill(contrast.nodes[0]) }])] }],
    },
    'Make it darker\n    … and 2 more',
  ],
  [{ error: 'No project', stderr: 'why' }, 'Error: No project\nwhy'],
  [{ testResults: [] }, 'No test results found for "Card".'],
  [
    { testResults: [{ assertionResults: [], message: 'Failed to import Card.stories.tsx' }] },
    'addon is configured.\nFailed to import Card.stories.tsx',
  ],
  [null, 'No test results found'],
  [
    { testResults: [{}, { assertionResults: [{ meta: { reports: [{ type: 'a11y' }] } }] }] },
    'Story "unknown" — passed (0 checks)',
  ],
])('reads whatever the runner wrote: %j', ([report, expected]) => {
  expect(a11y(report)).toContain(expected);
});

test('a command shows what it wrote', () => {
  const audit = { runnerType: 'shell' as const, command: 'lint', args: ['--json', 'Card'], exitCode: 2 };
  // The error output holds only white space, so its section is left out altogether.
  expect(
    formatAuditResult('lint', { ...audit, stdout: '{}', stderr: ' \n', parsed: {} }),
  ).toBe(`Audit "lint" — exit code 2
Command: lint --json Card
--- stdout ---
{}
--- parsed ---
{}`);
});

test('a command that could not end says why, and a long answer is cut', () => {
  const audit = { runnerType: 'shell' as const, command: 'lint', args: [], exitCode: 1, stdout: '', stderr: '' };
  const stopped = 'lint was stopped after 60000 ms';
  expect(formatAuditResult('lint', { ...audit, stopped })).toContain(`It did not run to its end: ${stopped}`);
  // A million characters must come out as fewer than 60,000, headings included.
  expect(formatAuditResult('lint', { ...audit, parsed: 'x'.repeat(1e6) }).length).toBeLessThan(60_000);
});
