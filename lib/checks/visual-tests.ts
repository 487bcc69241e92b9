import type { Page } from 'playwright-core';
import type { Story } from '../../common/story-index.ts';
import type { InteractionState, StoryCapture, VisualTestRequest, VisualTestResult } from '../../common/visual-tests.ts';
import { Baselines } from './baselines.ts';
import { visitStories } from './browser-run.ts';
import { firstLine, type ShownStory, type StoryPage } from './story-page.ts';
import { findStories, type RunningStorybook } from './storybook-stories.ts';

const LOADING = { waitUntil: 'networkidle', timeLimit: 20_000 } as const;
const CAPTURE_MS = 10_000;

export interface VisualTestPlace {
  storybook: RunningStorybook;
  baselinesDir: string;
  /** An installed browser, for when the one that belongs to the tests can't be had. */
  standInBrowser: string | null;
}

/** Pictures of every story of a component, in every state asked for. A story that fails costs only its own entries. */
export async function runVisualTest(request: VisualTestRequest, place: VisualTestPlace): Promise<VisualTestResult> {
  const { componentName, updateBaseline = false, compareToBaseline = false } = request;
  const states: InteractionState[] = request.states?.length ? request.states : ['default'];
  const { storybook, baselinesDir, standInBrowser } = place;
  const stories = await findStories(storybook, componentName);
  const baselines = updateBaseline || compareToBaseline ? new Baselines(baselinesDir, componentName, stories) : null;

  const capture = async (page: StoryPage, story: Story, state: InteractionState): Promise<StoryCapture> => {
    const entry = { storyExport: story.name, storyId: story.id, state };
    const seen = await page
      .see(story, state, async (shown) => ({ picture: await photograph(shown), failure: shown.failure }))
      .catch((error) => ({ picture: null, failure: firstLine(error) }));
    if (seen.picture === null) return { ...entry, screenshot: '', warning: seen.failure as string };
    const { picture, failure } = seen;
    const screenshot = picture.toString('base64');
    // A picture of an error message is no baseline, and no match of one either.
    if (failure !== null) return { ...entry, screenshot, warning: `The story failed to render: ${failure}` };
    if (updateBaseline) await baselines?.update(story, state, picture);
    return {
      ...entry,
      screenshot,
      ...(updateBaseline && { baselineUpdated: true }),
      ...(compareToBaseline && (await baselines?.compare(story, state, picture))),
    };
  };
  const captures = await visitStories(stories, storybook.address, LOADING, standInBrowser, async (page, story) => {
    const ofStory: StoryCapture[] = [];
    for (const state of states) ofStory.push(await capture(page, story, state));
    return ofStory;
  });
  return { componentName, storybookBaseUrl: storybook.address, stories: captures.flat() };
}

/** The story's own box, or all that is in view when it has none: its content may lie elsewhere, as a dialog's does. */
async function photograph({ page, root }: ShownStory): Promise<Buffer> {
  const box = await root.boundingBox();
  const subject: Pick<Page, 'screenshot'> = box && box.width > 0 && box.height > 0 ? root : page;
  // Whatever moves by itself would differ from every baseline.
  return subject.screenshot({ type: 'png', animations: 'disabled', timeout: CAPTURE_MS });
}
