import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import type { Story } from '../../common/canvas/story-index.ts';
import type { InteractionState, LoadCondition } from '../../common/checks/visual-tests.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { PageRequests } from './page-requests.ts';
import {
  APPEARANCE_MS,
  animationsEnd,
  readFailure,
  replaceStory,
  STORY_ROOT,
  silenceWebpack,
  storyDrawn,
} from './storybook-preview.ts';

const INTERACTIVE = 'button, [role="button"], a, input, select, textarea, [tabindex]';
/** For fonts and transitions. */
const SETTLING_MS = 150;
const REACTION_MS = 80;
/** For all that has a limit of its own between loading the page and leaving it. */
const STEPS_MS = 60_000;
/** A changed file may reload the page several times, as one package after another is met. */
const MOST_TRIES = 5;
/** Storybook's accessibility addon would check every story as it is shown. */
const WITHOUT_CHECKS = '&globals=a11y.manual:!true';
/** What Vite sends to its pages, beside signs of life. */
const VITE_NEWS = /^\{"type":"(connected|update|full-reload|prune|error)"/;

export interface StoryState {
  story: Story;
  state: InteractionState;
}

export interface Loading {
  waitUntil: LoadCondition;
  /** In milliseconds. */
  timeLimit: number;
  /** When all of the check has to be over, as `Date.now()` tells it. */
  end: number;
}

/** What a page shows of a story. */
export interface ShownStory {
  page: Page;
  root: Locator;
  /** Why there is an error message in place of the story. */
  failure: string | null;
  /** Web fonts that the page does without, since they came too late, are still on their way, or couldn't be had. */
  lateFonts: readonly string[];
}

export type Look<Seen> = (shown: ShownStory) => Promise<Seen>;

interface OpenedPage {
  page: Page;
  requests: PageRequests;
  /** Only a Storybook with Vite tells its pages of changes in a way that is known here. */
  hearsOfChanges: boolean;
  isOutdated: boolean;
  lacksFonts: boolean;
}

/**
 * A page of a Storybook that shows one story after another. Only the first is loaded by its address: the others take
 * its place as they do when a designer chooses them, which costs a tenth. A change of the library ends that.
 */
export class StoryPage {
  readonly #openPage: () => Promise<Page>;
  readonly #address: string;
  #opened: OpenedPage | null = null;
  #isInUse = false;

  constructor(openPage: () => Promise<Page>, storybookAddress: string) {
    this.#openPage = openPage;
    this.#address = storybookAddress;
  }

  /** Whether it can show a story of that Storybook, as the library's files are now, without being loaded. */
  isReadyFor(storybookAddress: string): boolean {
    const opened = this.#opened;
    if (!opened || this.#address !== storybookAddress) return false;
    return opened.hearsOfChanges && !opened.isOutdated && !opened.lacksFonts;
  }

  /**
   * Shows a story afresh, puts it into a state for as long as `look` takes, and answers what that does. What was seen
   * while the page was told of a change counts for nothing: it may have been the story as it was before, or half of it.
   */
  async see<Seen>(subject: StoryState, loading: Loading, look: Look<Seen>): Promise<Seen> {
    this.#isInUse = true;
    try {
      for (let triesLeft = MOST_TRIES - 1; ; triesLeft -= 1) {
        try {
          const seen = await this.#inTime(loading, this.#look(subject, loading, look));
          if (!this.#opened?.isOutdated) return seen;
          if (triesLeft === 0) throw new Error("The library's files went on changing meanwhile. Try again.");
        } catch (error) {
          // Vite reloads the page when it meets a new package, most of all in a Storybook's first minute.
          const isReloaded =
            this.#opened?.isOutdated ||
            /context was destroyed|interrupted by another navigation/.test(failureText(error));
          // The browser goes on trying to load what failed, which would come in the way of the next story.
          this.leave();
          if (!isReloaded || triesLeft === 0) throw error;
        }
      }
    } finally {
      this.#isInUse = false;
    }
  }

  async #look<Seen>({ story, state }: StoryState, loading: Loading, look: Look<Seen>): Promise<Seen> {
    const opened = await this.#show(story, loading);
    const { page, requests } = opened;
    await storyDrawn(page, story.id);
    await Promise.all([sleep(SETTLING_MS), animationsEnd(page)]);
    if (loading.waitUntil === 'networkidle') await requests.finish(loading.timeLimit);
    const failure = await readFailure(page);
    const root = page.locator(STORY_ROOT);
    const release = failure === null ? await interact(page, root, state) : null;
    try {
      const lateFonts = await requests.fontsDoneWithout();
      opened.lacksFonts = lateFonts.length > 0;
      return await look({ page, root, failure, lateFonts });
    } finally {
      await release?.().catch(() => {});
    }
  }

  /** A page that a script keeps busy answers no question, and the browser sets no limit to most of them. */
  async #inTime<Seen>({ timeLimit, end }: Loading, looking: Promise<Seen>): Promise<Seen> {
    const limit = Math.min(2 * timeLimit + STEPS_MS, end - Date.now());
    const isDone = new AbortController();
    const timeIsUp = sleep(limit, undefined, { signal: isDone.signal }).then(() => {
      throw new Error(`No answer in ${Math.round(limit / 1000)} seconds. A script of the story may never end.`);
    });
    try {
      return await Promise.race([looking, timeIsUp]);
    } finally {
      isDone.abort();
    }
  }

  async #show(story: Story, loading: Loading): Promise<OpenedPage> {
    const opened = this.#opened;
    if (opened && !opened.isOutdated && (await replaceStory(opened.page, story))) return opened;
    // The time was up meanwhile. Loaded anew, such a story would come in the way of the next one.
    if (opened !== this.#opened) throw new Error('The page was left.');
    return this.#load(story, loading);
  }

  /** By its address, on a page of its own. */
  async #load({ id }: Story, { waitUntil, timeLimit }: Loading): Promise<OpenedPage> {
    this.leave();
    const page = await this.#openPage();
    const requests = new PageRequests(page, this.#address);
    const opened = { page, requests, hearsOfChanges: false, isOutdated: false, lacksFonts: false };
    this.#opened = opened;
    this.#hearOfChanges(opened);
    await silenceWebpack(page);

    const address = `${this.#address}/iframe.html?id=${encodeURIComponent(id)}&viewMode=story`;
    try {
      await page.goto(address + WITHOUT_CHECKS, {
        // What comes after it is waited for with the story.
        waitUntil: waitUntil === 'networkidle' ? 'domcontentloaded' : waitUntil,
        timeout: timeLimit,
      });
    } catch (error) {
      throw new Error(`Failed to load ${address}: ${firstLine(error).replace(/ at http\S+$/, '')}`, { cause: error });
    }
    try {
      await page.locator(STORY_ROOT).waitFor({ state: 'attached', timeout: APPEARANCE_MS });
    } catch (error) {
      throw new Error(`No story has appeared at ${address}.`, { cause: error });
    }
    return opened;
  }

  leave(): void {
    const left = this.#opened;
    this.#opened = null;
    // Nobody waits for it: a page that is reloaded while its picture is taken may never close.
    left?.page.close().catch(() => {});
  }

  #hearOfChanges(opened: OpenedPage): void {
    opened.page.on('websocket', (socket) => {
      socket.on('framereceived', ({ payload }) => {
        const [, news] = VITE_NEWS.exec(String(payload)) ?? [];
        if (news === 'connected') opened.hearsOfChanges = true;
        // Vite tells every page of each request that fails, as a story's own may do whenever it is shown.
        else if (news === 'error' && this.#isInUse) opened.hearsOfChanges = false;
        else if (news) this.#outdate(opened);
      });
      socket.on('close', () => this.#outdate(opened));
    });
  }

  #outdate(opened: OpenedPage): void {
    if (opened !== this.#opened) return;
    if (this.#isInUse) opened.isOutdated = true;
    // Else it would load the new files for nobody.
    else this.leave();
  }
}

/** Puts the first thing in the story that can be used into a state. Answers what ends it. */
async function interact(page: Page, root: Locator, state: InteractionState): Promise<(() => Promise<void>) | null> {
  if (state === 'default') return null;
  const target = root.locator(INTERACTIVE).first();
  if ((await target.count()) === 0) return null;
  const { mouse, keyboard } = page;
  if (state === 'focus') await target.focus();
  else {
    await target.evaluate((element: { scrollIntoView(place: object): void }) => {
      element.scrollIntoView({ block: 'nearest' });
    });
    const box = await target.boundingBox();
    if (box) {
      await mouse.move(box.x + box.width / 2, box.y + box.height / 2);
      if (state === 'active') await mouse.down();
    }
  }
  await sleep(REACTION_MS);
  return async () => {
    // The next story would appear under the mouse. And a button that is released elsewhere is no click, which could
    // lead away from here.
    await mouse.move(-1, -1);
    if (state !== 'active') return;
    await mouse.up();
    // After a press of the mouse, the browser would draw no ring around what the next stories focus.
    await keyboard.press('Shift');
  };
}

/** The browser's reason, without the log of what led to it. */
export function firstLine(error: unknown): string {
  return (
    failureText(error)
      .split('\n', 1)[0]
      ?.replace(/^\w+\.\w+: /, '') ?? ''
  );
}
