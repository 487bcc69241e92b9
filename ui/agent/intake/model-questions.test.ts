/*
 * Feeds made-up answers to the intake's question functions and checks what is left of them. The
 * tests of askForJson replace the run beneath it, the others replace askForJson itself through the
 * last parameter, so no model is called. An unusable answer is expected to end as null or an empty
 * list, not as an error.
 */
import { expect, test, vi } from 'vitest';
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import { askForJson, type Run } from './ask-for-json.ts';
import { askFollowUpQuestion, generateIntakeQuestionnaire, suggestMissingComponents } from './model-questions.ts';

/**
 * Its controller is not kept, so this signal never aborts and can serve all tests.
 */
const { signal } = new AbortController();
/**
 * Each text becomes a block of its own within one assistant message, which lets a case split an
 * answer just before its closing fence.
 */
const saying =
  (...texts: string[]): Run =>
  async () =>
    [{ role: 'assistant', content: texts.map((text) => ({ type: 'text', text })) }] as ModelMessage[];

test.each<[string, Run, unknown]>([
  ['in a fence, after a sentence', saying('Here you are:\n```json\n{ "a": 1 }', '\n```\nAnything else?'), { a: 1 }],
  ['bare', saying(' [2] '), [2]],
  ['no JSON', saying('I would rather not.'), null],
  ['no answer', async ({ userMessage = '' }) => [{ role: 'user', content: userMessage }], null],
  ['a failed run', () => Promise.reject(new Error('gone')), null],
])('an answer %s', async (_, run, value) => {
  expect(await askForJson('', '{ "asked": true }', signal, run)).toEqual(value);
});

test('a provider that wants patience gets none: what is asked is optional', async () => {
  // Settles only when its own signal aborts. The null below thus shows that askForJson gives up on
  // the rate_limit event instead of waiting out the 300 seconds.
  const run: Run = ({ onEvent, signal: own }) =>
    new Promise((_, reject) => {
      // Has to listen before the event is sent, as the abort may come from within onEvent.
      own?.addEventListener('abort', () => reject(own.reason));
      onEvent({ type: 'rate_limit', message: 'Later', retryAfterSeconds: 300, attempt: 1 });
    });
  expect(await askForJson('', '', signal, run)).toBeNull();
});

test('at most six components are suggested, none that is there in another spelling', async () => {
  // The first is there as Date Picker, TABLE repeats Table, and the empty and null names are
  // unusable. Table and a to f remain, seven in all, so the limit cuts f.
  const names = ['date-picker', 'Table', 'TABLE', '', null, ...'abcdef'];
  const ask = vi.fn(async () => ({ suggestions: [...names.map((name) => ({ name, reason: 'Needed.' })), 'x'] }));
  const suggestions = await suggestMissingComponents(['Date Picker'], signal, ' For clinics. ', ask);
  expect(suggestions.map(({ name }) => name)).toEqual(['Table', ...'abcde']);
  expect(ask).toHaveBeenCalledWith(expect.any(String), expect.stringMatching(/For clinics\.\n\n.*Date Picker/), signal);
  expect(await suggestMissingComponents([], signal, undefined, async () => null)).toEqual([]);
});

const field = { id: 'size', type: 'text', label: 'Size?' };

test.each([
  [{ title: 'Card', sections: [{ fields: [field] }] }, true],
  [{ title: 'Card', sections: [{ fields: [] }] }, false],
  [{ title: 'Card' }, false],
  ['Card', false],
])('a questionnaire has something to ask: %j', async (answer, isThere) => {
  const questionnaire = await generateIntakeQuestionnaire('new', 'Card', { existing: [] }, signal, async () => answer);
  expect(questionnaire !== null).toBe(isThere);
});

test('one question more is asked only when the model has one', async () => {
  const ask = vi.fn(async (): Promise<unknown> => ({ field }));
  // Of these 5000 characters the pattern below wants exactly 4000 before the line break, so it
  // fails if the spec is not cut.
  const follow = () => askFollowUpQuestion('Card', 'variant', 'A small one', 'x'.repeat(5000), signal, ask);
  expect(await follow()).toEqual(field);
  expect(ask).toHaveBeenCalledWith(
    expect.any(String),
    expect.stringMatching(/Add a new variant\.\nIn their words: A small one\n[^x]*x{4000}\n/),
    signal,
  );
  for (const answer of [{ field: null }, { field: { label: 'Size?' } }, { field: { id: 'size' } }, null]) {
    ask.mockResolvedValueOnce(answer);
    expect(await follow()).toBeNull();
  }
});
