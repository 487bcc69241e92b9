import { expect, it, vi } from 'vitest';
import { executeTool } from './execute-tool.ts';
import type { ToolServices } from './services.ts';
import { standInServices } from './stand-in-services.ts';

const storybookBaseUrl = 'http://localhost:6006';
const ofCard = { componentName: 'Card', storybookBaseUrl };
const plain = { storyExport: 'Plain', storyId: 'card--plain' };
const run = async (name: string, input: object, services: Partial<ToolServices>) =>
  (await executeTool(name, { componentName: 'Card', ...input }, {}, standInServices(services))).content;

it('shows what the stories look like, and how far they are from their baselines', async () => {
  // One capture for each outcome: a difference, a match after a baseline update, a changed size,
  // and a story that failed to load.
  const runVisualTest = vi.fn<ToolServices['runVisualTest']>(async () => ({
    ...ofCard,
    stories: [
      { ...plain, state: 'default', screenshot: 'AAAA', baseline: 'BBBB', diff: 'CCCC', diffPercent: 1.5 },
      { ...plain, state: 'hover', screenshot: 'DDDD', diffPercent: 0, baselineUpdated: true },
      {
        ...plain,
        state: 'focus',
        screenshot: '',
        diffPercent: 100,
        sizeChange: { from: '80 × 20', to: '80 × 40' },
      },
      { storyExport: 'Wide', storyId: 'card--wide', state: 'default', screenshot: '', warning: 'Failed to load' },
    ],
  }));
  const content = await run('screenshot_component', { states: 'hover', compareToBaseline: 'yes' }, { runVisualTest });
  // Text blocks give their text and image blocks their data, so one list shows captions and
  // pictures in order.
  const shown = (content as { text?: string; source?: { data: string } }[]).map(
    (block) => block.text ?? block.source?.data,
  );
  // All four captures are in the summary, but just the first has pictures: hover has a difference
  // of 0, and the last two have an empty screenshot. For focus the size change stands in place of
  // the 100%.
  expect(shown).toEqual([
    `Visual capture for Card (4 screenshots from ${storybookBaseUrl}):
- Plain (default) — diff 1.5%
- Plain (hover) — baseline updated — match
- Plain (focus) — size changed from 80 × 20 to 80 × 40 px
- Wide (default) — Failed to load`,
    'Plain (default) — current',
    'AAAA',
    'Plain (default) — baseline',
    'BBBB',
    'Plain (default) — diff',
    'CCCC',
  ]);
  // The string 'hover' is no list and is left out; 'yes' isn't true, so it counts as false.
  expect(runVisualTest).toHaveBeenCalledWith({
    componentName: 'Card',
    compareToBaseline: false,
    updateBaseline: false,
  });
});

it('tells which selectors find something in a story', async () => {
  const found = { sampleClassLists: ['card card--wide'], sampleOuterHTML: ['<div>'] };
  const queryDom = vi.fn<ToolServices['queryDom']>(async () => ({
    ...ofCard,
    stories: [
      {
        ...plain,
        state: 'default',
        rootChildClassLists: ['card'],
        selectors: [
          { selector: '.card', matchCount: 2, ...found },
          { selector: '.none', matchCount: 0, sampleClassLists: [], sampleOuterHTML: [] },
          { selector: 'div[', matchCount: -1, sampleClassLists: [], sampleOuterHTML: ['not valid'] },
        ],
      },
    ],
  }));
  // The last two values are of the wrong kind: an unlisted load condition and a number written as
  // text. Both are dropped before the service is called.
  const query = { selectors: ['.card'], waitUntil: 'commit', timeoutMs: '5' };
  expect(await run('query_dom', query, { queryDom })).toBe(`query_dom for Card (1 story from ${storybookBaseUrl}):

## Plain (default)
  #storybook-root children class lists:
    - "card"
  .card → 2 matches
    sample classLists: "card card--wide"
    <div>
  .none → ✗ NO MATCH
  div[ → INVALID SELECTOR (not valid)`);
  expect(queryDom).toHaveBeenCalledWith({ componentName: 'Card', selectors: ['.card'] });
  // With no services supplied, this message shows that the input check answers before queryDom is
  // reached.
  expect(await run('query_dom', { selectors: [] }, {})).toBe(
    'Error: selectors must be a non-empty array of CSS selector strings',
  );
});
