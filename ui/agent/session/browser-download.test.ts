/*
 * Feeds the label function pieces of installer output and reads back the label that each one
 * leaves in the store.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../store/store.ts';
import { createDownloadLabel } from './browser-download.ts';

test('a check that downloads its browser says so, and then what it does again', () => {
  const state = createStore<{ activityLabel: string | null }>({ activityLabel: 'Checking…' });
  const hear = createDownloadLabel(state);
  const after = (text: string) => {
    hear(text);
    return state.get().activityLabel;
  };
  const label = 'Downloading a browser for the checks, only this once';
  expect(after('Downloading Chromium from a server\n')).toBe(`${label}…`);
  // Two marks come in one piece, and the last one counts: 20%, not 10%.
  expect(after('|■■   |  10% of 112.3 MiB\n|■■■■  |  20% of 112.3 MiB\n')).toBe(`${label}: 20% of 112.3 MB…`);
  expect(after('|■■■■■■■■|  100% of 112.3 MiB\n')).toBe('Checking…');
  // "Downloaded" doesn't match "downloading ", so the label stays.
  expect(after('Chromium downloaded to a folder\n')).toBe('Checking…');
});
