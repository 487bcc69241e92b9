import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import type { InteractionState, StoryCapture, VisualTestResult } from '../../common/checks/visual-tests.ts';
import type { VisualTestRequest } from '../../common/contract/visual-tests.ts';
import type { Rectangle } from '../../common/desktop/desktop-shell.ts';
import { Baselines } from './baselines.ts';
import { type See, visitStories } from './browser-run.ts';
import { MARGIN, noteMargin, withMargin } from './margins.ts';
import { firstLine, type ShownStory, type StoryState } from './story-page.ts';
import { scrollPosition } from './storybook-preview.ts';
import { findStories, type RunningStorybook } from './storybook-stories.ts';

const LOADING = { waitUntil: 'networkidle', timeLimit: 20_000 } as const;
const CAPTURE_MS = 10_000;
/** So long the browser turns a wheel over a new video, which no stylesheet of the page can stop. */
const WHEEL_MS = 1500;

export interface VisualTestPlace {
  storybook: RunningStorybook;
  baselinesDir: string;
  /** An installed browser, for when the one that belongs to the tests can't be had. */
  standInBrowser: string | null;
}

/** Pictures of every story of a component, in every state asked for. A story that fails costs only its own entries. */
export async function runVisualTest(request: VisualTestRequest, place: VisualTestPlace): Promise<VisualTestResult> {
  const { componentName, storyExports, updateBaseline = false, compareToBaseline = false } = request;
  const states: InteractionState[] = request.states?.length ? request.states : ['default'];
  const { storybook, baselinesDir, standInBrowser } = place;
  const stories = await findStories(storybook, componentName, storyExports);
  const baselines = updateBaseline || compareToBaseline ? new Baselines(baselinesDir, componentName, stories) : null;

  const capture = async (see: See, { story, state }: StoryState): Promise<StoryCapture> => {
    const entry = { storyExport: story.name, storyId: story.id, state };
    const seen = await see(async (shown) => ({ ...shown, picture: await photograph(shown) })).catch(firstLine);
    if (typeof seen === 'string') return { ...entry, screenshot: '', warning: seen };
    const { picture, failure, lateFonts } = seen;
    const screenshot = picture.toString('base64');
    // A picture of an error message is no baseline, and no match of one either.
    if (failure !== null) return { ...entry, screenshot, warning: `The story failed to render: ${failure}` };
    const isBaseline = updateBaseline && lateFonts.length === 0;
    if (isBaseline) await baselines?.update(story, state, picture);
    const comparison = compareToBaseline ? await baselines?.compare(story, state, picture) : undefined;
    // Both may show the same other font in place of two different ones.
    if (comparison?.diffPercent === 0 && lateFonts.length > 0) {
      delete comparison.diffPercent;
      delete comparison.diff;
    }
    const warnings = [lateFonts.length > 0 && ofLateFonts(lateFonts, updateBaseline), comparison?.warning];
    const warning = warnings.filter(Boolean).join(' ');
    return {
      ...entry,
      screenshot,
      ...(isBaseline && { baselineUpdated: true }),
      ...comparison,
      ...(warning && { warning }),
    };
  };
  const subjects = stories.flatMap((story) => states.map((state) => ({ story, state })));
  const captures = await visitStories(subjects, storybook.address, LOADING, standInBrowser, capture);
  return { componentName, storybookBaseUrl: storybook.address, stories: captures };
}

function ofLateFonts(fonts: readonly string[], wasMeantToStay: boolean): string {
  const consequence = wasMeantToStay ? ' It was not saved as the baseline.' : '';
  return `A web font didn't come in time, so the picture shows another one: ${fonts.join(', ')}.${consequence} Try again. If it never comes here, keep its files in the library.`;
}

/** The story's own box and what lies around it, or all that is in view when it has none: its content may lie elsewhere, as a dialog's does. */
async function photograph({ page, root, failure }: ShownStory): Promise<Buffer> {
  // Whatever moves by itself would differ from every baseline.
  const options = { type: 'png', animations: 'disabled', timeout: CAPTURE_MS } as const;
  if ((await page.locator('video[controls]').count()) > 0) await sleep(WHEEL_MS);
  // The reason of a failure stands beside it.
  const box = failure === null ? await root.boundingBox() : null;
  if (!box || box.width <= 0 || box.height <= 0) return noteMargin(await page.screenshot(options), 0);
  const view = page.viewportSize() ?? { width: 0, height: 0 };
  const isInView = box.x >= 0 && box.y >= 0 && box.x + box.width <= view.width && box.y + box.height <= view.height;
  const area = isInView ? around(box) : await areaInDocument(page, root);
  return withMargin(await page.screenshot({ ...options, clip: area, fullPage: !isInView }), area);
}

/** In whole pixels. */
function around({ x, y, width, height }: Rectangle): Rectangle {
  const [left, top] = [Math.floor(x) - MARGIN, Math.floor(y) - MARGIN];
  return {
    x: left,
    y: top,
    width: Math.ceil(x + width) + MARGIN - left,
    height: Math.ceil(y + height) + MARGIN - top,
  };
}

async function areaInDocument(page: Page, root: Locator): Promise<Rectangle> {
  // What is fixed to the window moves with it.
  await root.scrollIntoViewIfNeeded();
  const [box, scrolled] = [await root.boundingBox(), await scrollPosition(page)];
  if (!box) throw new Error('The story has disappeared.');
  return around({ ...box, x: box.x + scrolled.x, y: box.y + scrolled.y });
}
