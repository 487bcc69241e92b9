import { inParallel } from '../../common/in-parallel.ts';
import type { Story } from '../../common/story-index.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { launchChromium } from './browser-choice.ts';
import { type Loading, StoryPage } from './story-page.ts';

const MOST_PAGES = 4;

/** Works through stories on several pages of one browser. Answers in the order of the stories. */
export async function visitStories<Seen>(
  stories: readonly Story[],
  storybookAddress: string,
  loading: Loading,
  standIn: string | null,
  look: (page: StoryPage, story: Story) => Promise<Seen>,
): Promise<Seen[]> {
  const browser = await launchChromium(standIn);
  const isClosed = closeAtQuit(() => browser.close());
  try {
    const context = await browser.newContext({ viewport: { width: 1024, height: 768 }, deviceScaleFactor: 1 });
    const openPage = () => new StoryPage(context, storybookAddress, loading);
    const first = openPage();
    // Ahead of the others, since it fills the cache that they share: a Storybook that has just started would answer none
    // of them in time. Should it fail, the story's own turn says so.
    if (stories[0]) await first.load(stories[0]).catch(() => {});
    const idle = [first];
    return await inParallel(MOST_PAGES, stories, async (story) => {
      const page = idle.pop() ?? openPage();
      const seen = await look(page, story);
      idle.push(page);
      return seen;
    });
  } finally {
    isClosed();
    await browser.close().catch(() => {});
  }
}
