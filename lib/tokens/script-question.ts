/*
 * Puts the choice of a build script to a model as one text question and reads the first line of
 * its answer back as a directory and a script name. The caller supplies the function that asks.
 */
import type { ScriptSelector } from './discovery/token-build-detection.ts';

const SYSTEM = `You identify which npm script builds a design system's design tokens into CSS.
Answer with exactly one line: the package directory, one space and the script name, for example
packages/theme build:css
Answer exactly "none" when no script builds design tokens.
Never invent a script name: choose only among the listed ones.`;

/** Lets a model choose the token build among the project's scripts. */
export function llmScriptSelector(
  ask: (system: string, question: string) => Promise<string | null | undefined>,
): ScriptSelector {
  return async (packages, tokenDir, builtCss) => {
    const listing = packages.map(({ cwd, scripts }) =>
      [`# ${cwd}/package.json`, ...Object.entries(scripts).map(([name, body]) => `${name}: ${body}`)].join('\n'),
    );
    const stylesheets = builtCss.length > 0 ? ` Its token build writes ${builtCss.join(' and ')}.` : '';
    const question = `This project's design tokens are in "${tokenDir}".${stylesheets}`;
    const answer = await ask(SYSTEM, [question, 'Which script builds those tokens into CSS?', ...listing].join('\n\n'));
    return parseChoice(answer ?? '');
  };
}

function parseChoice(answer: string): { cwd: string; script: string } | null {
  const line = answer.trim().split('\n', 1)[0]?.trim() ?? '';
  // Splits at the last space, so that a directory may hold spaces itself: "my app/theme build:css"
  // gives "my app/theme" and "build:css". A line without a space, such as "none" or an empty
  // answer, gives null.
  const space = line.lastIndexOf(' ');
  if (space === -1) return null;
  return { cwd: line.slice(0, space).trim(), script: line.slice(space + 1) };
}
