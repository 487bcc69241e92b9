/*
 * Counts the elements that CSS selectors match in a component's rendered stories, and takes
 * samples of their classes and markup. `runQueryDom` finds the stories and has `visitStories` show
 * them; for a story that rendered, `readElements` sends a function into the page and gets plain
 * data back. A failure becomes a warning in that story's entry, with empty lists.
 */
import type { Page } from 'playwright-core';
import type { QueryDomResult, SelectorMatches, StoryElements } from '../../common/checks/visual-tests.ts';
import type { DomQuery } from '../../common/contract/visual-tests.ts';
import { visitStories } from './browser-run.ts';
import { firstLine } from './story-page.ts';
import { findStories } from './storybook-stories.ts';
import type { VisualTestPlace } from './visual-tests.ts';

const TIME_LIMIT_MS = 20_000;

interface PageElement {
  outerHTML: string;
  children: Iterable<PageElement>;
  shadowRoot: PageRoot | null;
  getAttribute(name: string): string | null;
  closest(selector: string): PageElement | null;
}
interface PageRoot {
  querySelectorAll(selector: string): Iterable<PageElement>;
}
/** Of the page in which a script is run. */
declare const document: PageRoot;

/** Asks the rendered stories of a component how many elements each selector matches. */
export async function runQueryDom(
  query: DomQuery,
  { storybook, standInBrowser }: Omit<VisualTestPlace, 'baselinesDir'>,
): Promise<QueryDomResult> {
  const { componentName, selectors, storyExport, state = 'default', waitUntil = 'domcontentloaded', timeoutMs } = query;
  const stories = await findStories(storybook, componentName, storyExport === undefined ? [] : [storyExport]);
  // The browser takes 0 for no limit at all.
  const loading = { waitUntil, timeLimit: timeoutMs !== undefined && timeoutMs > 0 ? timeoutMs : TIME_LIMIT_MS };
  const subjects = stories.map((story) => ({ story, state }));
  const entries = await visitStories(subjects, storybook.address, loading, standInBrowser, async (see, { story }) => {
    const entry = { storyExport: story.name, storyId: story.id, state };
    // A rejected look becomes the first line of its error, so a string here means a failure and an
    // object an answer.
    const seen = await see(async ({ page, failure }) => {
      return failure === null ? readElements(page, selectors) : `The story failed to render: ${failure}`;
    }).catch(firstLine);
    if (typeof seen === 'string') return { ...entry, rootChildClassLists: [], selectors: [], warning: seen };
    return { ...entry, ...seen };
  });
  return { componentName, storybookBaseUrl: storybook.address, stories: entries };
}

function readElements(
  page: Page,
  selectors: string[],
): Promise<Pick<StoryElements, 'rootChildClassLists' | 'selectors'>> {
  // Playwright sends this function to the page as text, so it can't reach imports or variables
  // around it: its helpers have to stay inside, and the selectors come in as an argument.
  return page.evaluate((asked) => {
    // On SVG elements `className` is an object, while the attribute is text.
    const classesOf = (element: PageElement) => element.getAttribute('class') ?? '';
    const clipped = ({ outerHTML }: PageElement) =>
      outerHTML.length > 240 ? `${outerHTML.slice(0, 240)}…` : outerHTML;
    // What a web component renders lies in a tree of its own.
    const treesIn = (root: PageRoot): PageRoot[] => [
      root,
      ...[...root.querySelectorAll('*')].flatMap(({ shadowRoot }) => (shadowRoot ? treesIn(shadowRoot) : [])),
    ];
    // A selector is matched within one tree at a time: `my-card button` doesn't find a button in
    // the shadow root of `my-card`, but `button` does.
    const trees = treesIn(document);
    const ask = (selector: string): SelectorMatches => {
      try {
        // Beside the story, the page holds hidden messages of Storybook's own, with buttons and tables in them.
        const matches = trees
          .flatMap((tree) => [...tree.querySelectorAll(selector)])
          .filter((element) => !element.closest('.sb-wrapper'));
        return {
          selector,
          matchCount: matches.length,
          sampleClassLists: matches.slice(0, 5).map(classesOf),
          sampleOuterHTML: matches.slice(0, 2).map(clipped),
        };
      } catch (error) {
        const reason = `Invalid selector: ${(error as Error).message}`;
        // The -1 tells a selector that the browser refuses from one that matches nothing, which
        // has 0. The other selectors are still answered.
        return { selector, matchCount: -1, sampleClassLists: [], sampleOuterHTML: [reason] };
      }
    };
    // Without a root the class lists stay empty. The selectors aren't bound to it, so a dialog
    // drawn beside the root counts too.
    const [root] = document.querySelectorAll('#storybook-root');
    return {
      rootChildClassLists: [...(root?.children ?? [])].slice(0, 10).map(classesOf),
      selectors: asked.map(ask),
    };
  }, selectors);
}
