import type { CanvasA11yStoryResult, CanvasA11yViolation, CanvasStoryEntry } from '../../../common/canvas/protocol.ts';

/** What the agent is asked about stories that the canvas shows. */

/** The elements that fail are often alike: some show the agent what is meant. */
const NODES_SHOWN = 6;

/** For a story whose render ignores its args. */
export const makeAdjustablePrompt = ({ name, exportName, importPath }: CanvasStoryEntry): string =>
  [
    `The "${name}" story (export ${exportName} in ${importPath}) has a render() that ignores args, so it can't be adjusted in the canvas.`,
    'Keep what it shows, but make it take args: render from `args` (spreading them onto the component where it makes sense) and move the values it hardcodes into `args`, with argTypes for any that pick from a set of options.',
    'Do not change the component itself.',
  ].join('\n');

/** For a rule of the accessibility checker, in every story that breaks it. `stories` is the whole index. */
export function a11yFixPrompt(
  { id, impact, help, helpUrl, description }: CanvasA11yViolation,
  results: CanvasA11yStoryResult[],
  stories: CanvasStoryEntry[],
): string {
  const failing = results.flatMap(({ storyId, storyName, violations }) => {
    const found = violations.filter((violation) => violation.id === id);
    return found.length > 0 ? [{ storyId, storyName, nodes: found.flatMap(({ nodes }) => nodes) }] : [];
  });
  const paths = failing.flatMap(({ storyId }) => stories.find((story) => story.id === storyId)?.importPath || []);
  const files = paths.length > 0 ? ` (${[...new Set(paths)].join(', ')})` : '';
  return [
    `Fix this accessibility violation found by axe-core in the preview canvas (${impact ?? 'minor'} impact):`,
    `- Rule: ${id} — ${help} (${helpUrl})`,
    `- ${description}`,
    `- Fails in: ${failing.map(({ storyName }) => `"${storyName}"`).join(', ')}${files}`,
    '- Failing elements:',
    ...failing
      .flatMap(({ nodes }) => nodes)
      .slice(0, NODES_SHOWN)
      .map(
        ({ target, html, failureSummary }) =>
          `  - \`${target}\`: ${html}${failureSummary && `\n    ${failureSummary.replaceAll('\n', ' ')}`}`,
      ),
    'Fix the component (not just the story) so the rule passes in every story, using design tokens for any visual change.',
  ].join('\n');
}
