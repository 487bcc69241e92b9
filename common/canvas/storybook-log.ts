/** What a Storybook's own words say of its end, for people. Given without the colours of a terminal. */
import { NODE_UNFIT, STORYBOOK_MISSING } from './storybook.ts';

/** A reason has at most so many lines; the status bar has the whole log. */
const REASON_LINES = 6;

export function lastLine(logs: string[]): string | null {
  return linesOf(logs).at(-1) ?? null;
}

export function lacksPackages(logs: string[]): boolean {
  return lastLine(logs)?.startsWith(STORYBOOK_MISSING) ?? false;
}

/** Storybook ended after it had named its address, so nothing was in the way of its start. */
export function endedAtWork(logs: string[]): boolean {
  return /Local:\s+http[\s\S]*\nStorybook exited with .*$/i.test(logs.join(''));
}

/**
 * What the studio makes of the failure, or the first error that Storybook tells, without the way there through its
 * code; else how the log ends.
 */
export function failureReason(logs: string[]): string {
  const lines = linesOf(logs);
  const last = lines.at(-1) ?? '';
  if (last.startsWith(NODE_UNFIT)) return last;
  const error = lines.findIndex((line) => /\w*Error(?:\)?:|$)|failed with \d+ errors?:/.test(line));
  if (error === -1) return lines.slice(lines.at(-1)?.startsWith('Storybook exited') ? -2 : -1).join('\n');
  // The line before may name the file.
  return withoutStack(lines.slice(lines[error - 1]?.endsWith(':') ? error - 1 : error));
}

/** The last story that couldn't be parsed. One is enough to take the whole index with it. */
export function indexProblem(logs: string[]): string | null {
  const lines = linesOf(logs);
  const start = lines.findLastIndex((line) => line.startsWith('Unable to index'));
  return start === -1 ? null : withoutStack(lines.slice(start));
}

/** The files that Storybook takes for the same story. */
export function duplicateStories(logs: string[]): string[] {
  const problem = indexProblem(logs) ?? '';
  return problem.includes('Duplicate stories') ? (problem.match(/\.\/[^,:\n]+/g) ?? []) : [];
}

function withoutStack(lines: string[]): string {
  const stack = lines.findIndex((line) => line.startsWith('at '));
  return lines.slice(0, Math.min(stack === -1 ? lines.length : stack, REASON_LINES)).join('\n');
}

/** Without npm's own lines, and without the rules and marks that Storybook draws at the left. */
function linesOf(logs: string[]): string[] {
  return logs
    .join('')
    .split('\n')
    .map((line) => line.replace(/^[\s│┌└■●▲◇🚨]+/u, '').trim())
    .filter((line) => /\w/.test(line) && !line.startsWith('npm '));
}
