/** Looking at a component's rendered stories. */

import {
  INTERACTION_STATES,
  LOAD_CONDITIONS,
  type SelectorMatches,
  type StoryCapture,
  type StoryElements,
} from '../../../common/checks/visual-tests.ts';
import { counted } from '../../../common/text/counted.ts';
import { imageBlock, refused, textBlock, tool } from './tool.ts';
import { flag, listOf, number, oneOf, optional, saying, text } from './tool-input.ts';

/** More pictures than that are more than a model takes in one question. */
const MOST_SHOWN = 40;

const COMPONENT_NAME = "The component's name, equal to its directory and its stories file name.";

/**
 * Makes one service call for all the stories asked for, then answers with a text summary followed
 * by captioned pictures. The summary covers each capture, while the pictures are limited to those
 * that differ or weren't compared.
 */
export const screenshotComponent = tool({
  name: 'screenshot_component',
  doing: 'Looking at the component…',
  description:
    'Capture the stories of a component from the running Storybook. Returns the screenshots as images that you can reason over; optionally compares them with stored baselines and reports a per-pixel difference percentage. Storybook must be running (the user starts it with "npm run storybook" in the platform\'s library directory). Use it after you write or edit a component, after you change shared tokens (to catch regressions in dependants), and when you iterate on the look with the user.',
  input: {
    componentName: text(COMPONENT_NAME),
    storyExports: optional(
      listOf(
        text(),
        'The stories to capture instead of all, by their human-readable display names (e.g. "With Icon"), not by the export identifiers.',
      ),
    ),
    states: optional(
      listOf(
        oneOf(INTERACTION_STATES),
        'The interaction states to capture per story. Defaults to "default" alone. Every extra state adds one screenshot per story, so keep to "default" unless you are checking interaction styling.',
      ),
    ),
    compareToBaseline: optional(
      flag(
        'When true, each capture is compared with the baseline stored under .visual-baselines/{ComponentName}/, with a difference image and percentage. Stories that match are named without a picture. Without a baseline, a warning says to create one with updateBaseline.',
      ),
    ),
    updateBaseline: optional(
      flag(
        'When true, the capture replaces the stored baseline. Only when the user has explicitly approved the current look, never silently during normal iteration.',
      ),
    ),
  },
  feature: 'visual-testing',
  verifies: true,
  failure: 'Error running visual test: ',
  run: async ({ componentName, storyExports, states, compareToBaseline, updateBaseline }, { services }) => {
    // The lists are passed on only if they are arrays, and the flags count only as a literal true.
    // That matters most for updateBaseline, which replaces stored pictures: a value such as "yes"
    // must not set it off.
    const { storybookBaseUrl, stories } = await services.runVisualTest({
      componentName,
      ...(Array.isArray(storyExports) && { storyExports }),
      ...(Array.isArray(states) && { states }),
      compareToBaseline: compareToBaseline === true,
      updateBaseline: updateBaseline === true,
    });
    // An empty result is turned into a refusal that names the likely causes, since a summary of 0
    // screenshots would give the model nothing to act on.
    if (stories.length === 0) {
      return refused(
        `No stories found for component "${componentName}". Check that ${componentName}.stories.tsx exists and Storybook has reloaded.`,
      );
    }
    // Without a comparison diffPercent is undefined, which is not 0, so such captures are shown.
    // filter makes a new array, which keeps stories whole for the summary when shown is cut below.
    const shown = stories.filter(isWorthALook);
    // splice shortens shown to its first 40 entries and returns the rest. With 45 captures worth a
    // look, 40 stay and left holds 5; with 40 or fewer, left is empty and the hint below is
    // omitted.
    const left = shown.splice(MOST_SHOWN);
    const summary = [
      `Visual capture for ${componentName} (${counted(stories.length, 'screenshot')} from ${storybookBaseUrl}):`,
      ...stories.map(captureLine),
      ...(left.length > 0
        ? [`Pictures follow of the first ${MOST_SHOWN}. To see the others, name them in storyExports.`]
        : []),
    ];
    // The summary comes first, so the model knows the results before it meets the pictures.
    return [textBlock(summary.join('\n')), ...shown.flatMap(captureBlocks)];
  },
});

/** A story that matches its baseline looks as it did. */
const isWorthALook = ({ diffPercent }: StoryCapture) => diffPercent !== 0;

/**
 * Builds one summary line, with its notes in a fixed order: warning, baseline update, then the
 * comparison. A size change takes the place of the percentage. A capture that was updated and has
 * a difference of 0 reads "- Plain (hover) — baseline updated — match"; one without any notes ends
 * after the state.
 */
function captureLine(capture: StoryCapture): string {
  const { storyExport, state, warning, baselineUpdated, diffPercent, sizeChange } = capture;
  const notes = [
    ...(warning ? [warning] : []),
    ...(baselineUpdated ? ['baseline updated'] : []),
    ...(sizeChange
      ? [`size changed from ${sizeChange.from} to ${sizeChange.to} px`]
      : diffPercent === undefined
        ? []
        : [diffPercent === 0 ? 'match' : `diff ${diffPercent}%`]),
  ];
  return `- ${storyExport} (${state})${notes.map((note) => ` — ${note}`).join('')}`;
}

/**
 * Puts a caption before each picture, because an image block alone doesn't say which story, state
 * or kind it shows. Missing and empty pictures are skipped together with their captions.
 */
function captureBlocks({ storyExport, state, screenshot, baseline, diff }: StoryCapture) {
  // The keys double as the caption words, and their order here is the order of the pictures.
  const images = { current: screenshot, baseline, diff };
  return Object.entries(images).flatMap(([kind, data]) =>
    data ? [textBlock(`${storyExport} (${state}) — ${kind}`), imageBlock(data)] : [],
  );
}

/**
 * Answers in plain text, with one section per story and, inside it, a few lines per selector.
 * Unlike the screenshots tool it returns no images, so it is a light way to find out why a style
 * doesn't apply.
 */
export const queryDom = tool({
  name: 'query_dom',
  doing: 'Inspecting the component…',
  description:
    'Run CSS selectors against a rendered Storybook story. For each selector it reports matchCount and a sample of the matched elements\' class lists; for each story rootChildClassLists, the class attributes of the first elements under #storybook-root. Use it before you raise specificity, add !important or assume that a selector is wrong. A matchCount of 0 means that the selector matches nothing rendered: look at the classes that are really rendered instead of escalating. Storybook must be running. Navigation waits for "domcontentloaded" unless waitUntil says otherwise.',
  input: {
    componentName: text(COMPONENT_NAME),
    selectors: saying(
      'selectors must be a non-empty array of CSS selector strings',
      listOf(text(), 'The CSS selectors to test.'),
      (value) => Array.isArray(value) && value.length > 0,
    ),
    storyExport: optional(
      text(
        'One story to query instead of all, by its human-readable display name (e.g. "With Icon"), not by the export identifier. A wrong name is answered with the list of available names.',
      ),
    ),
    state: optional(oneOf(INTERACTION_STATES, 'The interaction state applied before querying. Defaults to "default".')),
    waitUntil: optional(
      oneOf(
        LOAD_CONDITIONS,
        'The page-load condition. Defaults to "domcontentloaded", which suffices, because the wait for the story also waits for #storybook-root to fill. "load" when stylesheets and fonts must be applied, "networkidle" when the selector targets content fetched at run time (stories with endless background fetches time out under it).',
      ),
    ),
    timeoutMs: optional(number('The navigation time-out in milliseconds. Defaults to 20000.')),
  },
  feature: 'visual-testing',
  verifies: true,
  failure: 'Error querying DOM: ',
  run: async ({ componentName, selectors, storyExport, state, waitUntil, timeoutMs }, { services }) => {
    // Optional values that don't fit are left out instead of refused, so the service sees the key
    // as absent. Number.isFinite doesn't convert, so the text "5" is dropped just like NaN, and a
    // load condition has to be one of LOAD_CONDITIONS.
    const { storybookBaseUrl, stories } = await services.queryDom({
      componentName,
      selectors,
      ...(typeof storyExport === 'string' && { storyExport }),
      ...(typeof state === 'string' && { state }),
      ...(LOAD_CONDITIONS.some((condition) => condition === waitUntil) && { waitUntil }),
      ...(Number.isFinite(timeoutMs) && { timeoutMs }),
    });
    if (stories.length === 0) return refused(`No stories found for component "${componentName}".`);
    return [
      `query_dom for ${componentName} (${counted(stories.length, 'story', 'stories')} from ${storybookBaseUrl}):`,
      ...stories.flatMap(elementLines),
    ].join('\n');
  },
});

/**
 * The empty string at the start of the heading becomes a blank line once everything is joined,
 * which sets the stories apart. A warning ends the section early: class lists and selector results
 * are then not shown, even if the story has them.
 */
function elementLines(story: StoryElements): string[] {
  const { storyExport, state, warning, rootChildClassLists, selectors } = story;
  const heading = ['', `## ${storyExport} (${state})`];
  if (warning) return [...heading, `  warning: ${warning}`];
  // The heading for the class lists appears only if there is at least one list to put under it.
  return [
    ...heading,
    ...(rootChildClassLists.length > 0 ? ['  #storybook-root children class lists:'] : []),
    ...rootChildClassLists.map((classes) => `    - "${classes}"`),
    ...selectors.flatMap(selectorLines),
  ];
}

/**
 * The sign of matchCount picks the form: below 0 the selector is invalid, 0 means that it found
 * nothing, and above 0 the samples follow. Both special cases return early, so the lines at the
 * end can rely on at least one match.
 */
function selectorLines({ selector, matchCount, sampleClassLists, sampleOuterHTML }: SelectorMatches): string[] {
  // For an invalid selector the first HTML sample carries the error text instead of markup, as
  // with -1 and "not valid" for "div[". Without such a text the reason reads "unknown".
  if (matchCount < 0) return [`  ${selector} → INVALID SELECTOR (${sampleOuterHTML[0] ?? 'unknown'})`];
  if (matchCount === 0) return [`  ${selector} → ✗ NO MATCH`];
  // Each list is quoted, so an element with an empty class attribute still shows as "". The line
  // is left out only when there are no samples at all.
  const classes = sampleClassLists.map((list) => `"${list}"`).join(', ');
  return [
    `  ${selector} → ${matchCount} ${matchCount === 1 ? 'match' : 'matches'}`,
    ...(classes ? [`    sample classLists: ${classes}`] : []),
    ...sampleOuterHTML.map((html) => `    ${html}`),
  ];
}
