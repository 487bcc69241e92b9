import { expect, test } from 'vitest';
import type { ScriptedAnswer } from '../stand-ins/model-provider.ts';
import type { Habits } from '../stand-ins/strict-forms.ts';
import { freshProject } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';

const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const STYLES = 'platforms/react/ds-lib/src/components/Card/Card.css';

test('whatever a model refuses, the change is made or the designer is told what helps, and the next request works', async () => {
  const project = await freshProject({
    'tokens/brands.json': { active: 'default', brands: ['default'] },
    'platforms/react/ds-lib/src/components/Card/Card.tsx': 'export const Card = () => null;\n',
    [STYLES]: '.card {\n  top: 0;\n}\n',
  });
  // A server on this machine, without a key.
  const { page, ask, model } = await startWithModel(project, [], { provider: 'openai', model: 'm' });
  // Holds the value that top has in the file. Building the answers for a round raises it: from 0,
  // they replace "top: 0" with "top: 1" and end in "It is at 1 now."
  let place = 0;
  /** The model reads the styles and changes them. */
  const change = (look: Partial<ScriptedAnswer>): ScriptedAnswer[] => {
    const operation = { search: `top: ${place}`, replace: `top: ${place + 1}` };
    place += 1;
    const input = { name: 'Card', patches: [{ file: 'css', operations: [operation] }] };
    return [
      { calls: [{ id: `functions.read:${place}`, name: 'read_component', input: { name: 'Card' } }], ...look },
      { calls: [{ id: `functions.patch:${place}`, name: 'patch_component', input }], along: look.along },
      { text: `It is at ${place} now.` },
    ];
  };
  // The habits are replaced in every round, so none carries over. The answers are pushed before
  // the question is put together, because that is what raises the place it mentions.
  const moves = async (habits: Habits = {}, look: Partial<ScriptedAnswer> = {}, before: ScriptedAnswer[] = []) => {
    model.habits = habits;
    model.script.push(...before, ...change(look));
    await ask(`Move the card to ${place}`);
    await page.getByText(`It is at ${place} now.`, { exact: true }).waitFor();
    expect(await project.text(STYLES)).toContain(`top: ${place};`);
  };
  const fails = async (status: number, message: string, told: string) => {
    const { otherwise } = model;
    // A fallback rather than a scripted answer, so every further attempt meets the same refusal.
    model.otherwise = () => ({ status, body: { error: { message } } });
    await ask('Once more');
    await page.getByRole('alert').getByText(told).waitFor();
    model.otherwise = otherwise;
  };

  await moves();
  expect(model.questions.at(-1)?.headers).not.toHaveProperty('authorization');
  await moves({ maker: 'mistral' });
  const signed = { extra_content: { google: { thought_signature: 'c2ln' } } };
  await moves({ maker: 'google' }, { along: { calls: [signed] } });

  await page.getByRole('textbox', { name: 'Reply to agent' }).evaluate(paste, PICTURE);
  await page.getByRole('img', { name: 'a.png' }).first().waitFor();
  await moves({ pictures: 0 });
  await page.getByText('The model can’t see the picture that you attached.').waitFor();

  // The first round adds a story of 42,000 characters to the conversation. The second sets the
  // limit to the size of the last request, so the next one, which has grown, is too large unless
  // it is shortened.
  for (const limit of ['window', 'perMinute']) {
    await moves({}, { text: 'A long story. '.repeat(3000) });
    await moves({ [limit]: JSON.stringify(model.questions.at(-1)?.body).length });
  }
  // The answer breaks off in the middle of a word; the answers for the change wait behind it for
  // the next attempt.
  await moves({}, {}, [{ text: 'I lo', breaks: { error: 'Down' } }]);

  const small = 'the request exceeds the available context size (4096 tokens), try increasing it';
  await fails(400, small, 'It needs 64,000 tokens.');
  await moves();
  await fails(429, 'Quota exceeded for free_tier_requests, limit: 0', 'its limit there is 0');
  await moves();
}, 300_000);

/** Runs in the page. */
function paste(field: Element, data: string): void {
  // Each character that atob returns stands for one byte, so its code is the byte's value.
  const bytes = Uint8Array.from(atob(data), (character) => character.charCodeAt(0));
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File([bytes], 'a.png', { type: 'image/png' }));
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}
