import { availableParallelism } from 'node:os';
import { withBrowser } from './shared-browser.ts';
import { type Loading, StoryPage, type StoryState } from './story-page.ts';

/** More would only wait for each other. */
const MOST_PAGES = Math.min(8, availableParallelism());
/** So many looks take about as long as loading one more page to share them with. */
const LOOKS_PER_PAGE = 5;

/** Looks at stories on several pages of a browser. Answers in the order of `subjects`. */
export function visitStories<Seen>(
  subjects: readonly StoryState[],
  storybookAddress: string,
  loading: Loading,
  standIn: string | null,
  look: (page: StoryPage, subject: StoryState) => Promise<Seen>,
): Promise<Seen[]> {
  return withBrowser(standIn, ({ browser, idlePages }) => {
    const { promise, resolve, reject } = Promise.withResolvers<Seen[]>();
    const seen: Seen[] = [];
    let next = 0;
    let done = 0;
    const work = async (page: StoryPage) => {
      while (next < subjects.length) {
        const index = next;
        next += 1;
        seen[index] = await look(page, subjects[index] as StoryState);
        done += 1;
      }
      idlePages.push(page);
      if (done === subjects.length) resolve(seen);
    };

    const kept = idlePages.splice(0);
    const ready = kept.filter((page) => page.isReadyFor(storybookAddress));
    for (const page of kept) if (!ready.includes(page)) void page.leave();
    for (const page of ready) work(page).catch(reject);
    let pages = ready.length;
    const loadMore = async () => {
      while (pages < MOST_PAGES && subjects.length - next > pages * LOOKS_PER_PAGE) {
        const isFirst = pages === 0;
        pages += 1;
        const page = new StoryPage(browser, storybookAddress);
        const { story } = subjects[next] as StoryState;
        const isLoaded = await page.see({ story, state: 'default' }, loading, async () => true).catch(() => false);
        // Without any other page, each story's own turn says what is wrong.
        if (!isLoaded && !isFirst) return;
        work(page).catch(reject);
        // Two at a time from now on. More would come too late on a busy machine.
        if (isFirst) void loadMore();
      }
    };
    void loadMore();
    return promise;
  });
}
