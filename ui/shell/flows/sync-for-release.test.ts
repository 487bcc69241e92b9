import { expect, test } from 'vitest';
import { type Answers, standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { replacedFiles } from '../../workspace/library-files.ts';
import { syncForRelease } from './sync-for-release.ts';

const offline = () => {
  throw new Error('Offline');
};
const tokens = { texts: [], written: [], failures: ['The settings are in two versions.'] };
const components = { pulled: [], conflicts: [] };

test.each<[what: string, answers: Answers, failures: string[], components: object | null, isReadAgain: boolean]>([
  ['nothing new', { syncTokens: () => tokens, syncComponents: () => components }, tokens.failures, components, false],
  [
    'a teammate’s component',
    { syncTokens: () => tokens, syncComponents: () => ({ ...components, pulled: [{ name: 'Card', version: 2 }] }) },
    tokens.failures,
    { ...components, pulled: [{ name: 'Card', version: 2 }] },
    true,
  ],
  [
    'half of the components',
    { syncTokens: () => tokens, syncComponents: offline },
    [...tokens.failures, 'Offline'],
    null,
    true,
  ],
  ['no network', { syncTokens: offline, syncComponents: offline }, ['Offline'], null, false],
])('with %s, screens and the form hear of it', async (_, answers, failures, synced, isReadAgain) => {
  standInDesktop(answers);
  const { version } = replacedFiles.get();
  expect(await syncForRelease()).toEqual({ branch: 'main', components: synced, failures });
  expect(replacedFiles.get().version > version).toBe(isReadAgain);
});
