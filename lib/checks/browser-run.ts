import { availableParallelism } from 'node:os';
import { withBrowser } from './shared-browser.ts';
import { type Loading, type Look, StoryPage, type StoryState } from './story-page.ts';

/** Half of its time a page waits for fonts and transitions. */
const MOST_PAGES = Math.min(12, Math.ceil(availableParallelism() * 1.5));
/** So many looks take about as long as loading one more page to share them with. */
const LOOKS_PER_PAGE = 3;
/** Hundreds of stories take a minute. */
const LONGEST_MS = 5 * 60_000;

/** Looks at the story whose turn it is. */
export type See = <Seen>(look: Look<Seen>) => Promise<Seen>;

/** Looks at stories on several pages of a browser. Answers in the order of `subjects`. */
export function visitStories<Seen>(
  subjects: readonly StoryState[],
  storybookAddress: string,
  limits: Omit<Loading, 'end'>,
  standIn: string | null,
  look: (see: See, subject: StoryState) => Promise<Seen>,
): Promise<Seen[]> {
  return withBrowser(standIn, ({ openPage, idlePages }) => {
    const { promise, resolve, reject } = Promise.withResolvers<Seen[]>();
    const loading = { ...limits, end: Date.now() + LONGEST_MS };
    const seen: Seen[] = [];
    let next = 0;
    let done = 0;
    const work = async (page: StoryPage) => {
      while (next < subjects.length) {
        const index = next;
        next += 1;
        const subject = subjects[index] as StoryState;
        seen[index] = await look((what) => page.see(subject, loading, what), subject);
        done += 1;
      }
      // A page that comes too late for this run may meet those that the next one has loaded.
      if (idlePages.length < MOST_PAGES) idlePages.push(page);
      else page.leave();
      if (done === subjects.length) resolve(seen);
    };

    const kept = idlePages.splice(0);
    const ready = kept.filter((page) => page.isReadyFor(storybookAddress));
    for (const page of kept) if (!ready.includes(page)) page.leave();
    for (const page of ready) work(page).catch(reject);
    let pages = ready.length;
    const load = async (isFirst: boolean) => {
      const page = new StoryPage(openPage, storybookAddress);
      const { story } = subjects[next] as StoryState;
      const isLoaded = await page.see({ story, state: 'default' }, loading, async () => true).catch(() => false);
      // Without any other page, each story's own turn says what is wrong.
      if (isLoaded || isFirst) work(page).catch(reject);
    };
    const isWorthAnother = () => pages < MOST_PAGES && subjects.length - next > pages * LOOKS_PER_PAGE;
    const loadAll = async () => {
      if (pages === 0) {
        pages += 1;
        await load(true);
      }
      // At once from now on: what the first has loaded is there for them.
      for (; isWorthAnother(); pages += 1) void load(false);
    };
    void loadAll();
    return promise;
  });
}
