import { expect, test } from 'vitest';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { createProjectOpening } from './open-project.ts';
import { departures } from './project.ts';

let calls: unknown[][];
departures.subscribe(() => calls.push(['leave']));

const { openProjectDirectory } = createProjectOpening(() => calls.push(['reload']));

function answerWith(answers: Record<string, unknown>) {
  calls = [];
  const invoke = async (name: string, argument: unknown) => {
    calls.push([name, argument]);
    // An `Error` among the answers stands for a call that fails: thrown in an async function, it
    // becomes a rejection. A name without an answer resolves to undefined, as `saveSettings` does
    // in the table below.
    if (answers[name] instanceof Error) throw answers[name];
    return answers[name];
  };
  standInDesktop({}, { invoke });
}

const project = { valid: true, tokensConfigured: false };
const proposal = { recommended: true };

test.each([
  ['no project', { valid: false }, { recommended: false }, 'needs-confirm'],
  ['nothing but tokens, in a place of their own', { valid: false }, proposal, 'needs-token-import'],
  ['a token tree that nothing points to', project, proposal, 'needs-token-import'],
  ['tokens in their usual place', project, { recommended: false }, 'opened'],
  ['a search for tokens that fails', project, new Error('EACCES'), 'opened'],
  ['configured tokens', { ...project, tokensConfigured: true }, proposal, 'opened'],
])('a folder with %s', async (_, validateProjectDirectory, proposeTokenConfig, status) => {
  answerWith({ validateProjectDirectory, proposeTokenConfig });
  expect(await openProjectDirectory('/home/ana/northwind')).toMatchObject({ status });
  // Leaves out the lookups before the departure, which differ by row: with `tokensConfigured` no
  // token search is made.
  const opened = calls.slice(calls.findIndex(([name]) => name === 'leave'));
  if (status === 'opened') {
    expect(opened).toEqual([
      ['leave'],
      ['saveSettings', { projectRoot: '/home/ana/northwind' }],
      ['trackUsageEvent', 'project_imported'],
      ['reload'],
    ]);
  } else {
    expect(calls.map(([name]) => name)).not.toContain('saveSettings');
  }
});

test('a project that could not be saved does not load the window again', async () => {
  answerWith({
    validateProjectDirectory: { ...project, tokensConfigured: true },
    saveSettings: new Error('disk full'),
  });
  await expect(openProjectDirectory('/home/ana/northwind')).rejects.toThrow('disk full');
  expect(calls).not.toContainEqual(['reload']);
});

test('a folder that is not there is no question for the designer', async () => {
  answerWith({ validateProjectDirectory: { valid: false, exists: false } });
  await expect(openProjectDirectory('/nas/northwind')).rejects.toThrow("/nas/northwind can't be reached.");
});

test('a folder that nobody wants any more does not become the project', async () => {
  answerWith({ validateProjectDirectory: { ...project, tokensConfigured: true } });
  const wanted = new AbortController();
  const opening = openProjectDirectory('/home/ana/northwind', wanted.signal);
  // Nothing has been awaited yet, so this abort comes before the validation's answer is taken up.
  // Configured tokens skip the search, so the signal is checked next, and neither a departure nor
  // a save follows.
  wanted.abort();
  await expect(opening).rejects.toThrow('aborted');
  expect(calls.map(([name]) => name)).toEqual(['validateProjectDirectory']);
});
