/*
 * Runs whole logs through `failureReason` and checks which few lines remain: the studio's own
 * closing sentence, the first error without its stack, or else the log's end.
 */
import { expect, test } from 'vitest';
import { NODE_UNFIT } from './storybook.ts';
import { failureReason } from './storybook-log.ts';

/**
 * The npm line and the bare rule are filtered out, but the banner survives as a line, so a reason
 * that began too early would show it.
 */
const START = 'npm warn Unknown env config "x"\n\n┌  storybook v10.6.10\n│\n';

// "Build failed in 1.37s" doesn't match the error pattern, "failed with 1 error:" does. The line
// above an error is kept only if it ends with a colon.
test.each([
  [
    'a story that can’t be parsed',
    `${START}▲  🚨 Unable to index ./src/Card.stories.tsx:\n│  SyntaxError: Unexpected token (2:0)\n│  at constructor\n│  (file:///x.js:1:1)\n■  Error: Unable to index ./src/Card.stories.tsx\n`,
    'Unable to index ./src/Card.stories.tsx:\nSyntaxError: Unexpected token (2:0)',
  ],
  [
    'a command that fails',
    `${START}sh: 1: vite: not found\n\nStorybook exited with code 127`,
    'sh: 1: vite: not found\nStorybook exited with code 127',
  ],
  [
    'a Node.js that is too old',
    `${START}■  TypeError: di.union is not a function\nStorybook exited with code 1\n${NODE_UNFIT}>=22.`,
    `${NODE_UNFIT}>=22.`,
  ],
  [
    'a build that fails',
    `${START}■  Vite ✗ Build failed in 1.37s\n■  Build failed with 1 error:\n\n│  Could not resolve './missing'\n│  at aggregateBindingErrorsIntoJsError\n└  Storybook exited with an error\n`,
    "Build failed with 1 error:\nCould not resolve './missing'",
  ],
  [
    'an error that Storybook has a number for',
    `${START}■  Failed to build the preview\n│\n■  SB_CORE-SERVER_0007 (MainFileMissingError): No configuration files\n│  have been found.\n│  at x\n└  Storybook exited with an error\n`,
    'SB_CORE-SERVER_0007 (MainFileMissingError): No configuration files\nhave been found.',
  ],
  [
    'a sentence of the studio',
    `${START}Port 6006 is taken by ruby (process 4).`,
    'Port 6006 is taken by ruby (process 4).',
  ],
])('the reason is short for %s', (_, log, reason) => {
  // The cut at 60 falls three characters past `START`, inside a line, so chunks must be joined
  // before they are split.
  expect(failureReason([log.slice(0, 60), log.slice(60)])).toBe(reason);
});
