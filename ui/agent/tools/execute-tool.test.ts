import { expect, it, vi } from 'vitest';
import { executeTool } from './execute-tool.ts';
import { pluginToolContent } from './plugin-content.ts';
import type { PlanReviewResult } from './questions.ts';
import type { ToolServices } from './services.ts';
import { standInServices } from './stand-in-services.ts';
import type { ToolCallbacks } from './tool-callbacks.ts';

/**
 * The input is copied, so a tool can't change the top level of a shared fixture such as `plan`.
 */
const run = (name: string, input: object = {}, callbacks: ToolCallbacks = {}, services: Partial<ToolServices> = {}) =>
  executeTool(name, { ...input }, callbacks, standInServices(services));

it('finds the tool by its name: first those of plugins, then the audits of the run, then its own', async () => {
  const services: Partial<ToolServices> = {
    callPluginTool: async (name) => ({ content: `plugin ${name}` }),
    runAudit: async (id, { componentName }) => ({ runnerType: 'vitest-storybook', result: `${id} ${componentName}` }),
    listComponents: async () => ['Card'],
  };
  // `acme__lint` is listed as an audit too. That the plugin answers it shows that the separator in
  // the name is looked at before the audit ids.
  const auditIds = new Set(['acme__lint', 'contrast']);
  // `constructor` is a name that plain objects inherit, so a careless lookup would find something
  // under it. In the last call the tool does exist, but it isn't among those offered and is turned
  // away before any lookup.
  const answers = [
    await run('acme__lint', {}, { auditIds }, services),
    await run('contrast', { name: 'Card' }, { auditIds }, services),
    await run('list_components', {}, { auditIds }, services),
    await run('constructor', {}, { auditIds }, services),
    await run('list_components', {}, { offeredTools: new Set(['contrast']) }, services),
  ];
  // The plugin's outcome has `is_error: false` although its service left `isError` out, because
  // only a literal true counts as an error.
  expect(answers).toEqual([
    { content: 'plugin acme__lint', is_error: false },
    { content: '"contrast Card"' },
    { content: '["Card"]' },
    { content: 'Unknown tool: constructor', is_error: true },
    { content: 'Unknown tool: list_components', is_error: true },
  ]);
});

it.each([
  ['acme__lint', { content: "Plugin tool error: callPluginTool isn't there", is_error: true }],
  ['contrast', { content: `Error running audit "contrast": runAudit isn't there`, is_error: true }],
])('tells what kept %s from running', async (name, outcome) => {
  expect(await run(name, {}, { auditIds: new Set(['contrast']) })).toEqual(outcome);
});

it('takes the texts and images of whatever a plugin answers', () => {
  const text = { type: 'text', text: 'a' };
  expect(pluginToolContent('a')).toBe('a');
  expect(pluginToolContent({ a: 1 })).toBe('{"a":1}');
  // The audio part and the image without data vanish. Only texts remain, so the answer is one
  // string, joined by line breaks, and not a list of blocks.
  expect(pluginToolContent([text, { type: 'audio', data: 'AAAA' }, text, { type: 'image' }])).toBe('a\na');
  // One usable image is enough to turn the answer into blocks. Without a type of its own it counts
  // as PNG.
  expect(pluginToolContent([text, { type: 'image', data: 'AAAA' }])).toEqual([
    text,
    { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } },
  ]);
  // A resource shows its text if it has one. A blob is decoded only when its type is text, as
  // "Grün" shows; the PDF is merely named with its type. A link gives its address, name and
  // description.
  expect(
    pluginToolContent([
      { type: 'resource', resource: { uri: 'docs://a', text: 'Read me' } },
      { type: 'resource', resource: { uri: 'docs://b', blob: 'AAAA', mimeType: 'application/pdf' } },
      { type: 'resource', resource: { uri: 'docs://e', blob: 'R3LDvG4=', mimeType: 'text/plain' } },
      { type: 'resource_link', uri: 'docs://c', name: 'Colours', description: 'All of them' },
    ]),
  ).toBe('docs://a:\nRead me\ndocs://b (application/pdf)\ndocs://e:\nGrün\ndocs://c (Colours, All of them)');
});

it('takes only as much of a plugin’s answer as a conversation can bear', () => {
  const long = 'x'.repeat(50_000);
  const image = { type: 'image', data: 'AAAA' };
  const notes = /…\(truncated: this text has (\d+) characters\./;
  // The note gives the length of the whole text, not of the part that was kept.
  expect(String(pluginToolContent('x'.repeat(30_000_000))).match(notes)?.[1]).toBe('30000000');
  const texts = [long, long, long].map((text) => ({ type: 'text', text }));
  // 150,000 characters go in and fewer than 61,000 come out, so the limit holds for the whole
  // answer and not for each text.
  expect(String(pluginToolContent(texts)).length).toBeLessThan(61_000);
  const mixed = pluginToolContent([...texts, ...Array(25).fill({ ...image })]) as { text?: string }[];
  // Lengths in thousands, rounded down: the first text stays whole, the second is cut to what the
  // limit leaves, about 10,000, and the third gets no block. The 0 is the short note about the
  // images. Image blocks have no text and drop out of the list.
  expect(mixed.flatMap(({ text }) => text?.length ?? []).map((length) => Math.floor(length / 1000))).toEqual([
    50, 10, 0,
  ]);
  // Of 25 images 20 are kept, and the note counts the rest.
  expect(mixed.at(-1)?.text).toBe('…(5 more images left out)');
});

const plan = { title: 'A card', steps: [{ title: 'Draw', detail: 'First.' }] };
/**
 * Answers only after the callback has returned, so a tool that didn't wait would miss the result.
 */
const answering = (result: PlanReviewResult): ToolCallbacks => ({
  onPlanPresented: (_, answer) => setTimeout(() => answer(result)),
});

it('waits for the designer, and goes on alone where there is none', async () => {
  // With no callback to present the plan, it counts as approved, so a run without a designer
  // doesn't hang.
  expect((await run('present_plan', plan)).content).toBe('{"status":"approved"}');
  expect((await run('present_plan', plan, answering({ status: 'cancelled' }))).content).toBe('{"status":"cancelled"}');
  const image = { media_type: 'image/webp', data: 'AAAA' };
  // The image leaves the JSON, where only `image_attached` remains of it, and follows as a block
  // of its own.
  const commented = answering({ status: 'approved_with_comment', comment: 'Rounder', image });
  expect((await run('present_plan', plan, commented)).content).toEqual([
    { type: 'text', text: '{"status":"approved_with_comment","comment":"Rounder","image_attached":true}' },
    { type: 'image', source: { type: 'base64', ...image } },
  ]);
  expect((await run('present_plan', { ...plan, steps: [] })).content).toBe(
    'Error: title and at least one step are required',
  );

  const questionnaire = { title: 'Look', sections: [] };
  expect((await run('present_questionnaire', questionnaire)).content).toBe('{"status":"skipped"}');
  // Answers while the callback is still running, unlike `answering`, so the tool has to cope with
  // an immediate answer as well.
  const onQuestionnairePresented = vi.fn((_, answer) => answer({ status: 'submitted', answers: { size: 's' } }));
  expect((await run('present_questionnaire', questionnaire, { onQuestionnairePresented })).content).toBe(
    '{"status":"submitted","answers":{"size":"s"}}',
  );
  expect(onQuestionnairePresented).toHaveBeenCalledWith(questionnaire, expect.any(Function));
});

it('reports progress on the plan, or why the plan does not take it', async () => {
  const step = { step: 1, status: 'running' };
  const needs = 'Error: step (number) and status (running | completed | error) are required';
  // The exact match shows that a missing plan is no error: the outcome has no `is_error`.
  expect(await run('update_plan_step', step)).toEqual({ content: 'No plan is on screen; nothing to update.' });
  // Null from the callback means that the plan took the step; a string is the reason why it
  // didn't.
  expect((await run('update_plan_step', step, { onPlanStepUpdated: () => null })).content).toBe(
    'Step 1 marked running.',
  );
  expect(await run('update_plan_step', step, { onPlanStepUpdated: () => 'no.' })).toEqual({
    content: 'Error: no.',
    is_error: true,
  });
  // No callback is passed here, and still the answer is about the input. So the input is checked
  // before the tool asks whether a plan is on screen. The step "1" isn't converted to a number
  // either.
  expect((await run('update_plan_step', { ...step, status: 'started' })).content).toBe(needs);
  expect((await run('update_plan_step', { ...step, step: '1' })).content).toBe(needs);
});

it('joins the guidance of the project and its DESIGN.md', async () => {
  const guidance = (summary: string | null, designMd: () => Promise<string | null>) => {
    const readSystemGuidance = async () => ({ guidance: null, summary, tokenEstimate: 0 });
    return run('read_system_guidance', {}, {}, { readSystemGuidance, readDesignMd: designMd });
  };
  const failing = () => Promise.reject(new Error('gone'));
  // One character over the limit, the smallest length that has to be cut.
  const long = async () => 'x'.repeat(60_001);
  expect((await guidance(null, failing)).content).toBe(
    'This project has no system guidance document. Infer conventions from the reference components and platform conventions.',
  );
  expect((await guidance('Be calm.', failing)).content).toBe('Be calm.');
  // Wants exactly 60,000 of the 60,001 characters, with an introduction before them and more text
  // after the note.
  expect((await guidance('Be calm.', long)).content).toMatch(/^Be calm\.\n\n[^x][\s\S]*\nx{60000}\n…\(truncated\)\n/);
});
