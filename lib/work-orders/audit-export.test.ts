/*
 * Pins the exact Markdown and file names of the audit export. One order without events is the
 * base; the tests spread it with the fields they need and compare the whole text, so a changed
 * blank line fails as surely as a wrong word. The step table pairs an event with its expected
 * body, and its test puts the heading and time around it.
 */
import { expect, test } from 'vitest';
import type { WorkOrder, WorkOrderStep } from '../../common/project/work-orders.ts';
import { auditFileName, formatAuditMarkdown } from './audit-export.ts';

const order: WorkOrder = {
  ...{ id: '0123456789', title: 'Q3: Button / Input!', status: 'open', createdAt: 'then', updatedAt: 'now' },
  ...{ messages: [], events: [] },
};
/**
 * Ends with the line break of the last entry: further entries can follow directly, and a leading
 * line break makes the blank line before the next heading.
 */
const HEAD = `# Work Order: Q3: Button / Input!

## Metadata

- **ID**: \`0123456789\`
- **Status**: open
- **Created**: then
- **Updated**: now
`;

test('an order without events says so', () => {
  // An empty reference joins to an empty text, so its entry is dropped.
  expect(formatAuditMarkdown({ ...order, externalRef: {} })).toBe(`${HEAD}\n## Audit Log\n\n_No recorded events._`);
  const full: WorkOrder = {
    ...{ ...order, description: 'One\r\ntwo', artifactKind: 'component', artifactName: 'Button', platformId: 'react' },
    externalRef: { system: 'Jira', url: 'https://jira.test/1' },
  };
  expect(formatAuditMarkdown(full)).toBe(`${HEAD}- **Artifact**: component \`Button\`
- **Platform**: react
- **External Reference**: Jira · <https://jira.test/1>

## Description

One
two

## Audit Log

_No recorded events._`);
});

/**
 * 1200 + 30 are 1230 tokens, and 1235 with 5 read from the cache; 30 tokens out in 4000 ms are 7.5
 * a second. A duration of 0 has no speed, hence the dash.
 */
const usage = { kind: 'usage', inputTokens: 1200, outputTokens: 30 } as const;
const result = { kind: 'tool_result', id: '1', name: 'write_file', result: 'a\r\nb' } as const;

test.each<[WorkOrderStep, string]>([
  [
    { kind: 'turn_start', role: 'user', text: 'A card', imageCount: 2, provider: 'anthropic', model: 'large' },
    '**User → anthropic/large**\n_(attached 2 image(s))_\n\n```\nA card\n```',
  ],
  [{ kind: 'turn_end' }, 'Turn ended.'],
  [{ kind: 'turn_end', stopReason: 'end_turn' }, 'Turn ended · stop reason: `end_turn`.'],
  [{ ...usage, durationMs: 0 }, '**Usage**: 1230 token(s) · 1200 in / 30 out · — tok/s · 0.0s'],
  [
    { ...usage, cacheReadInputTokens: 5, durationMs: 4000 },
    '**Usage**: 1235 token(s) · 1200 in / 30 out · 7.5 tok/s · 4.0s\nCache: 0 created / 5 read input token(s).',
  ],
  [{ kind: 'assistant_text', text: 'There.' }, '**Assistant**\n\nThere.'],
  [{ kind: 'tool_use', id: '1', name: 'write_file' }, '**Tool call**: `write_file` (id: `1`)'],
  [{ ...result, isError: false, imageCount: 0 }, '**Tool result**: `write_file` (id: `1`)\n\n```\na\nb\n```'],
  [
    { ...result, isError: true, durationMs: 0, imageCount: 1 },
    '**Tool result**: `write_file` (id: `1`) · ERROR · 0ms · 1 image(s)\n\n```\na\nb\n```',
  ],
  [{ kind: 'questionnaire_presented', questionCount: 3 }, 'Questionnaire presented with 3 question(s).'],
  [{ kind: 'questionnaire_answered', status: 'skipped' }, 'Questionnaire skipped.'],
  [{ kind: 'error', message: 'Gone' }, '**Error**: Gone'],
  [{ kind: 'note', text: 'Waits.' }, 'Waits.'],
])('the log tells a $0.kind', (step, body) => {
  // The lines of an event end with an empty one, which joining turns into the line break at the
  // end.
  const text = formatAuditMarkdown({ ...order, events: [{ ...step, at: 'then' }] });
  expect(text).toBe(`${HEAD}\n## Audit Log\n\n### then — ${step.kind}\n\n${body}\n`);
});

// Nothing is left of the second title once its characters are replaced and the hyphens trimmed, so
// the fallback stands in.
test.each([
  ['Q3: Button / Input!', 'work-order-Q3-Button-Input-01234567'],
  ['日本', 'work-order-work-order-01234567'],
])('the log of %j is saved as %s', (title, name) => {
  expect(auditFileName({ ...order, title })).toBe(name);
});
