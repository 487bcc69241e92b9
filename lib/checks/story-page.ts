import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator, Page, Request } from 'playwright-core';
import type { Story } from '../../common/canvas/story-index.ts';
import type { InteractionState, LoadCondition } from '../../common/checks/visual-tests.ts';
import { failureText } from '../../common/text/failure-text.ts';
import {
  APPEARANCE_MS,
  animationsEnd,
  fontsAreLoading,
  fontsFailed,
  fontsLeftOut,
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
/** For what a story loads from other servers. */
const ELSEWHERE_MS = 5000;
/** For a story's script to read what it has asked for. */
const UNREAD_MS = 1000;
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

/**
 * A page of a Storybook that shows one story after another. Only the first is loaded by its address: the others take
 * its place as they do when a designer chooses them, which costs a tenth. A change of the library ends that.
 */
export class StoryPage {
  readonly #openPage: () => Promise<Page>;
  readonly #address: string;
  #page: Page | null = null;
  /** What the page still waits for. */
  #requests = new Set<Request>();
  /** By their address: of these the page has heard nothing until it was told to wait no more. */
  #lateFonts: string[] = [];
  /** What was refused or couldn't be reached, as without a connection. */
  #missing: Request[] = [];
  /** In milliseconds. */
  #slowestFont = 0;
  #isInUse = false;
  /** Only a Storybook with Vite tells its pages of changes in a way that is known here. */
  #hearsOfChanges = false;
  #isOutdated = false;
  #lacksFonts = false;

  constructor(openPage: () => Promise<Page>, storybookAddress: string) {
    this.#openPage = openPage;
    this.#address = storybookAddress;
  }

  /** Whether it can show a story of that Storybook, as the library's files are now, without being loaded. */
  isReadyFor(storybookAddress: string): boolean {
    return (
      this.#address === storybookAddress &&
      this.#page !== null &&
      this.#hearsOfChanges &&
      !this.#isOutdated &&
      !this.#lacksFonts
    );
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
          if (!this.#isOutdated) return seen;
          if (triesLeft === 0) throw new Error("The library's files went on changing meanwhile. Try again.");
        } catch (error) {
          // Vite reloads the page when it meets a new package, most of all in a Storybook's first minute.
          const isReloaded =
            this.#isOutdated || /context was destroyed|interrupted by another navigation/.test(failureText(error));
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
    const page = await this.#open(story, loading);
    const failure = await this.#settle(page, story, loading);
    const root = page.locator(STORY_ROOT);
    const release = failure === null ? await interact(page, root, state) : null;
    try {
      const lateFonts = await this.#fontsDoneWithout(page);
      this.#lacksFonts = lateFonts.length > 0;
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

  /** By its address, on a page of its own. */
  async load({ id }: Story, { waitUntil, timeLimit }: Loading): Promise<Page> {
    this.leave();
    const page = await this.#openPage();
    this.#page = page;
    this.#follow(page);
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
    return page;
  }

  leave(): void {
    const page = this.#page;
    this.#page = null;
    this.#hearsOfChanges = false;
    this.#isOutdated = false;
    this.#lacksFonts = false;
    this.#lateFonts = [];
    this.#missing = [];
    this.#slowestFont = 0;
    // Nobody waits for it: a page that is reloaded while its picture is taken may never close.
    page?.close().catch(() => {});
  }

  #follow(page: Page): void {
    // The page's own list: one that is being closed still asks for things, and nobody hears how that ends.
    const requests = new Set<Request>();
    this.#requests = requests;
    page.on('request', (request) => {
      // A stream of news never ends.
      if (request.resourceType() !== 'eventsource') requests.add(request);
    });
    const miss = (request: Request) => {
      if (bringsFonts(request) && requests === this.#requests) this.#missing.push(request);
    };
    page.on('requestfinished', (request) => {
      requests.delete(request);
      if ((request.existingResponse()?.status() ?? 0) >= 400) miss(request);
      if (request.resourceType() !== 'font' || requests !== this.#requests) return;
      this.#slowestFont = Math.max(this.#slowestFont, request.timing().responseEnd);
    });
    page.on('requestfailed', (request) => {
      requests.delete(request);
      // Also said of what the page itself has given up; of fonts, of those that a server refuses.
      const isGivenUp = request.failure()?.errorText === 'net::ERR_ABORTED';
      if (!isGivenUp || request.resourceType() === 'font') miss(request);
    });
    page.on('websocket', (socket) => {
      socket.on('framereceived', ({ payload }) => {
        const [, news] = VITE_NEWS.exec(String(payload)) ?? [];
        if (news === 'connected' && page === this.#page) this.#hearsOfChanges = true;
        // Vite tells every page of each request that fails, as a story's own may do whenever it is shown.
        else if (news === 'error' && page === this.#page && this.#isInUse) this.#hearsOfChanges = false;
        else if (news) this.#outdate(page);
      });
      socket.on('close', () => this.#outdate(page));
    });
  }

  #outdate(page: Page): void {
    if (page !== this.#page) return;
    if (this.#isInUse) this.#isOutdated = true;
    // Else it would load the new files for nobody.
    else this.leave();
  }

  async #open(story: Story, loading: Loading): Promise<Page> {
    const page = this.#page;
    return page && !this.#isOutdated && (await replaceStory(page, story)) ? page : this.load(story, loading);
  }

  /** Answers the story's failure, or null. */
  async #settle(page: Page, { id }: Story, { waitUntil, timeLimit }: Loading): Promise<string | null> {
    await storyDrawn(page, id);
    await Promise.all([sleep(SETTLING_MS), animationsEnd(page)]);
    if (waitUntil === 'networkidle') await this.#finishLoading(timeLimit);
    return readFailure(page);
  }

  async #fontsDoneWithout(page: Page): Promise<string[]> {
    // A font that one address didn't have may have come from the next that its stylesheet names.
    const isFontMissing = this.#missing.length > 0 && (await fontsFailed(page));
    const missing = this.#missing
      .filter((request) => (request.resourceType() === 'font' ? isFontMissing : this.#isElsewhere(request)))
      .map((request) => request.url());
    return [...new Set([...this.#lateFonts, ...missing, ...(await fontsLeftOut(page, this.#slowestFont))])];
  }

  #isElsewhere(request: Request): boolean {
    return !request.url().startsWith(`${this.#address}/`);
  }

  async #finishLoading(timeLimit: number): Promise<void> {
    const start = Date.now();
    while (this.#requests.size > 0 || (this.#page && (await fontsAreLoading(this.#page)))) {
      const waited = Date.now() - start;
      const requests = [...this.#requests];
      if (waited > UNREAD_MS && requests.every(isAnswered)) return this.#requests.clear();
      const isElsewhere = requests.every((request) => this.#isElsewhere(request));
      // Behind a firewall, web fonts may never come.
      if (isElsewhere && waited > ELSEWHERE_MS) {
        this.#lateFonts.push(...requests.filter(bringsFonts).map((request) => request.url()));
        await this.#page?.evaluate('window.stop()');
      }
      if (waited > timeLimit) throw new Error(`Failed to load ${requests[0]?.url()}: no answer in time.`);
      await sleep(SETTLING_MS);
    }
  }
}

/** Itself, or as the stylesheet that says where they lie. */
function bringsFonts(request: Request): boolean {
  return ['font', 'stylesheet'].includes(request.resourceType());
}

/** The browser never calls an answer finished that a script doesn't read, as one that only looks at its status. */
function isAnswered(request: Request): boolean {
  return request.resourceType() === 'fetch' && request.existingResponse() !== null;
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
