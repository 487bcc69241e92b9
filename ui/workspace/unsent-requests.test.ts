/*
 * Follows one typed text as Button is opened and closed again, and checks that it shows either
 * with Button or without it.
 */
import { expect, test } from 'vitest';
import { documents, type OpenDoc } from './documents.ts';
import { EMPTY_DRAFT, requestDraft } from './request-draft.ts';
import { changeRequest } from './unsent-requests.ts';

const button: OpenDoc = { name: 'Button', kind: 'component' };

test.each([
  ['what was typed before anything was opened is about what is opened', '', 'Make it round'],
  ['what was stopped and made something new is no change of what is opened, and waits', 'Add its files.', ''],
])('%s', (_, addition, inButton) => {
  requestDraft.set({ ...EMPTY_DRAFT, text: 'Make it round', addition });
  documents.set({ current: button, open: [button] });
  // The document is switched first; the argument names what was current before, here nothing.
  changeRequest(null, { carriesOver: true });
  expect(requestDraft.get().text).toBe(inButton);
  documents.set({ current: null });
  changeRequest(button);
  // What did not go along to Button shows again once Button is closed.
  expect(requestDraft.get().text).toBe(inButton === '' ? 'Make it round' : '');
  documents.set({ open: [] });
});
