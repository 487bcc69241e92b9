/*
 * Checks how the system guidance document is read, cleaned up, summarized, merged and deleted, in
 * a project that each test makes for itself. Raw YAML goes in through project.lay and comes back
 * through readGuidanceResult, while documents go in through writeSystemGuidance, whose answer is
 * compared along with what is stored. The third argument of a write matters: without it the
 * document replaces the file, with an earlier document only the difference is merged in.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { readGuidanceResult } from './guidance-summary.ts';
import { deleteSystemGuidance, readSystemGuidance, writeSystemGuidance } from './system-guidance.ts';

const HEADING = '# System guidance — authored in Corvalen (Guidance page). Read by agents, never written by them.\n';
const OPENING = `# System Guidance

This is the design system's own voice: follow it over platform conventions, but an explicit user request overrides it. Component specs may tighten the accessibility baseline, never loosen it.`;
const nothing = { guidance: null, summary: null, tokenEstimate: 0 };

test('an empty document is a document', async () => {
  const project = await freshProject();
  expect(await readGuidanceResult(project.root)).toEqual(nothing);
  // A blank intent and a principle without text are dropped, so only specVersion reaches the file.
  // Just `ok` is compared, because without a base `now` is the document as it was sent, blanks
  // included.
  expect(await writeSystemGuidance(project.root, { intent: ' ', principles: [{ principle: '' }] })).toMatchObject({
    ok: true,
  });
  expect(await project.text('system-guidance.yaml')).toBe(`${HEADING}specVersion: 1\n`);
  expect(await readGuidanceResult(project.root)).toEqual({
    guidance: { specVersion: 1 },
    summary: OPENING,
    tokenEstimate: 53,
  });
  // The second call meets a file that is already gone and must not fail.
  await deleteSystemGuidance(project.root);
  await deleteSystemGuidance(project.root);
  expect(await readGuidanceResult(project.root)).toEqual(nothing);
});

test('a file that was edited by hand keeps what it got right', async () => {
  const project = await freshProject();
  await project.lay({
    'system-guidance.yaml': `
decisions:
  - { decision: 4px grid, rationale: Icons, by: Ada }
  - decision: No shadows
  - 7
specVersion: "2"
intent: "  Dense tools. "
principles: { principle: Calm, guidance: Quiet }
conventions: { sizes: [sm, "", 3], events: no, naming: Nouns }
accessibility: [AA]
`,
  });
  // The text "2" is no number, so specVersion falls back to 1. Principles that are no list,
  // accessibility without named fields, the item 7 and the sizes "" and 3 disappear. The intent
  // keeps its outer spaces here and loses them only in the summary.
  const { guidance, summary } = await readGuidanceResult(project.root);
  expect(guidance).toEqual({
    specVersion: 1,
    intent: '  Dense tools. ',
    conventions: { sizes: ['sm'], events: 'no', naming: 'Nouns' },
    decisions: [
      { decision: '4px grid', rationale: 'Icons' },
      { decision: 'No shadows', rationale: '' },
    ],
  });
  expect(summary).toBe(`${OPENING}

## Intent
Dense tools.

## API Conventions
- Size scale: sm — the only size values allowed in props.
- Events: no
- Naming: Nouns

## Decisions
- **4px grid** — Icons
- **No shadows** —`);
});

test.each([
  ['<<<<<<< HEAD\nintent: Calm\n=======\nintent: Loud\n', expect.stringContaining('A merge has left')],
  ['intent: "Calm', expect.stringMatching(/^It has a mistake in line 1\. /)],
  ['text', 'It has no fields.'],
  ['', undefined],
  ['# nothing yet\n', undefined],
])('%j is no guidance, and can be replaced', async (text, fault) => {
  const project = await freshProject();
  await project.lay({ 'system-guidance.yaml': text });
  expect(await readGuidanceResult(project.root)).toEqual({ ...nothing, fault });
  const sent = { specVersion: 1, intent: 'Dense' };
  const answer = await writeSystemGuidance(project.root, sent, { specVersion: 1, intent: 'Calm' });
  // With a base, a faulty file refuses the write. An empty one has nothing to merge with, so the
  // sent document goes in whole, although the base says Calm.
  expect(answer).toEqual(fault ? { ok: false, clashes: [], now: null } : { ok: true, now: sent });
  // A null base passes the check for faults, which is how a broken file gets replaced.
  await writeSystemGuidance(project.root, sent, null);
  expect(await readSystemGuidance(project.root)).toEqual(sent);
});

test('a save leaves what others have changed since the document was read', async () => {
  const project = await freshProject();
  const base = { specVersion: 1, intent: 'Calm', conventions: { events: 'past' } };
  // Stands for somebody else's save: naming was added after `base` was read.
  await writeSystemGuidance(project.root, { ...base, conventions: { events: 'past', naming: 'Nouns' } });

  const merged = { specVersion: 1, intent: 'Dense', conventions: { events: 'past', naming: 'Nouns' } };
  expect(await writeSystemGuidance(project.root, { ...base, intent: 'Dense' }, base)).toEqual({
    ok: true,
    now: merged,
  });
  // The stored intent is Dense by now and the sent one Loud, while both started from Calm, so
  // neither may win.
  expect(await writeSystemGuidance(project.root, { ...base, intent: 'Loud' }, base)).toEqual({
    ok: false,
    clashes: ['intent'],
    now: merged,
  });
  expect(await readSystemGuidance(project.root)).toEqual(merged);
});
