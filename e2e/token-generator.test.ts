/*
 * Opens a project that carries a waiting prompt and picture, and lets a scripted model answer for
 * it. The script reads the tokens, writes one, rebuilds them and closes with a text, which the
 * page shows as formatted. Afterwards a reload must not ask the model again.
 */
import { expect, test } from 'vitest';
import { freshProject } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';

const PRIMITIVES = 'tokens/default/primitive.tokens.json';
const INSPIRATION = '.corvalen/pending-inspiration.json';
/** One red pixel. */
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';

test('a new project themes its tokens from the description and the picture, once', async () => {
  const project = await freshProject({
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    [PRIMITIVES]: { color: { $type: 'color', brand: { $value: '#2563eb' } } },
    [INSPIRATION]: { prompt: 'Warm, like a bakery', images: [{ media_type: 'image/png', data: PIXEL }] },
  });
  const write = (value: string) => ({
    name: 'write_token',
    input: { layer: 'primitive', path: 'color.brand', token: { $value: value, $type: 'color' } },
  });
  const { page, model } = await startWithModel(project, [
    { calls: [{ name: 'read_token_files', input: { layer: 'all' } }] },
    { calls: [write('#e0441f')] },
    { calls: [{ name: 'rebuild_tokens' }] },
    { text: 'The palette is **warm** now.' },
  ]);
  await page.getByText('The palette is warm now.').waitFor();
  await page.getByRole('button', { name: 'color.brand: #e0441f' }).waitFor();
  const [first] = model.questions;
  // The pattern also fixes the order within the messages: image, prompt, then the colours found in
  // the picture, where a single pixel accounts for 100%.
  expect(JSON.stringify(first?.body.messages)).toMatch(/"image".*Warm, like a bakery.*#ff0000 \(100%\)/);

  const asked = model.questions.length;
  await page.reload();
  await page.getByRole('tab', { name: 'Tokens' }).click();
  // Gives the reloaded page time to come up; counted at once, a second run could go unnoticed.
  await page.getByRole('button', { name: 'AI Generate' }).waitFor();
  expect(model.questions).toHaveLength(asked);
}, 120_000);
