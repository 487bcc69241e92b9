import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator, Page, Request } from 'playwright-core';
import { failureText } from '../../common/failure-text.ts';
import type { Story } from '../../common/story-index.ts';
import type { InteractionState, LoadCondition } from '../../common/visual-tests.ts';

const ROOT = '#storybook-root';
const INTERACTIVE = 'button, [role="button"], a, input, select, textarea, [tabindex]';
/** For the story to appear after its page has loaded, and for it to be drawn. */
const APPEARANCE_MS = 15_000;
/** For fonts and transitions. */
const SETTLING_MS = 150;
const REACTION_MS = 80;
/** For what a story loads from other servers. */
const ELSEWHERE_MS = 5000;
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
}

/** What a page shows of a story. */
export interface ShownStory {
  page: Page;
  root: Locator;
  /** Why there is an error message in place of the story. */
  failure: string | null;
}

/** As much as this looks at of what Storybook's preview page holds. */
interface Preview {
  currentRender?: { id?: string; phase?: string };
  onSetCurrentStory?(selection: { storyId: string; viewMode: 'story' }): Promise<void>;
  onForceRemount?(selection: { storyId: string }): Promise<void>;
}
interface PreviewPage {
  __STORYBOOK_PREVIEW__?: Preview;
  document: {
    body: { classList: { contains(name: string): boolean } };
    querySelector(selector: string): { childElementCount: number; textContent: string } | null;
  };
}

/**
 * A page of a Storybook that shows one story after another. Only the first is loaded by its address: the others take its
 * place as they do when a designer chooses them, which costs a tenth. A change of the library ends that.
 */
export class StoryPage {
  readonly #openPage: () => Promise<Page>;
  readonly #address: string;
  #page: Page | null = null;
  /** What the page still waits for. */
  #requests = new Set<Request>();
  #isInUse = false;
  /** Only a Storybook with Vite tells its pages of changes in a way that is known here. */
  #hearsOfChanges = false;
  #isOutdated = false;

  constructor(openPage: () => Promise<Page>, storybookAddress: string) {
    this.#openPage = openPage;
    this.#address = storybookAddress;
  }

  /** Whether it can show a story of that Storybook, as the library's files are now, without being loaded. */
  isReadyFor(storybookAddress: string): boolean {
    return this.#address === storybookAddress && this.#page !== null && this.#hearsOfChanges && !this.#isOutdated;
  }

  /** Shows a story afresh, puts it into a state for as long as `look` takes, and answers what that does. */
  async see<Seen>(
    { story, state }: StoryState,
    loading: Loading,
    look: (shown: ShownStory) => Promise<Seen>,
  ): Promise<Seen> {
    this.#isInUse = true;
    try {
      for (let isSecondTry = false; ; isSecondTry = true) {
        try {
          const page = await this.#open(story, loading);
          const failure = await this.#settle(page, story, loading);
          const root = page.locator(ROOT);
          const release = failure === null ? await interact(page, root, state) : null;
          try {
            const seen = await look({ page, root, failure });
            // It may have been the story as it was before.
            if (!this.#isOutdated || isSecondTry) return seen;
          } finally {
            await release?.().catch(() => {});
          }
        } catch (error) {
          // The browser goes on trying to load what failed, which would come in the way of the next story.
          await this.leave();
          // Vite reloads the page when it meets a new package, most of all in a Storybook's first minute.
          if (isSecondTry || !/context was destroyed|interrupted by another navigation/.test(failureText(error)))
            throw error;
        }
      }
    } finally {
      this.#isInUse = false;
    }
  }

  /** By its address, on a page of its own. */
  async load({ id }: Story, { waitUntil, timeLimit }: Loading): Promise<Page> {
    await this.leave();
    const page = await this.#openPage();
    this.#page = page;
    this.#follow(page);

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
      await page.locator(ROOT).waitFor({ state: 'attached', timeout: APPEARANCE_MS });
    } catch (error) {
      throw new Error(`No story has appeared at ${address}.`, { cause: error });
    }
    return page;
  }

  async leave(): Promise<void> {
    const page = this.#page;
    this.#page = null;
    this.#hearsOfChanges = false;
    this.#isOutdated = false;
    await page?.close().catch(() => {});
  }

  #follow(page: Page): void {
    // Of its own: a page that is being closed still asks for things, and nobody hears how that ends.
    const requests = new Set<Request>();
    this.#requests = requests;
    page.on('request', (request) => {
      // A stream of news never ends.
      if (request.resourceType() !== 'eventsource') requests.add(request);
    });
    page.on('requestfinished', (request) => requests.delete(request));
    page.on('requestfailed', (request) => requests.delete(request));
    page.on('websocket', (socket) => {
      socket.on('framereceived', ({ payload }) => {
        const [, news] = VITE_NEWS.exec(String(payload)) ?? [];
        if (news === 'connected' && page === this.#page) this.#hearsOfChanges = true;
        else if (news) this.#outdate(page);
      });
      socket.on('close', () => this.#outdate(page));
    });
  }

  #outdate(page: Page): void {
    if (page !== this.#page) return;
    if (this.#isInUse) this.#isOutdated = true;
    // Else it would load the new files for nobody.
    else void this.leave();
  }

  async #open(story: Story, loading: Loading): Promise<Page> {
    const page = this.#page;
    return page && !this.#isOutdated && (await replaceStory(page, story)) ? page : this.load(story, loading);
  }

  /** Answers the story's failure, or null. */
  async #settle(page: Page, { id }: Story, { waitUntil, timeLimit }: Loading): Promise<string | null> {
    const outcome = await page
      .waitForFunction(
        ([storyId, root]) => {
          const { __STORYBOOK_PREVIEW__: preview, document } = globalThis as unknown as PreviewPage;
          const { classList } = document.body;
          if (classList.contains('sb-show-errordisplay') || classList.contains('sb-show-nopreview')) {
            return { failure: document.querySelector('#error-message')?.textContent.trim() || 'no reason given' };
          }
          const { id: shownId, phase } = preview?.currentRender ?? {};
          const isDrawn = phase
            ? shownId === storyId && /^(completing|completed|afterEach|finished|errored)$/.test(phase)
            : (document.querySelector(root)?.childElementCount ?? 0) > 0;
          return isDrawn ? { failure: '' } : null;
        },
        [id, ROOT] as const,
        { timeout: APPEARANCE_MS, polling: 20 },
      )
      .then((handle) => handle.jsonValue())
      .catch((error) => {
        if ((error as Error).name !== 'TimeoutError') throw error;
        return null;
      });
    await Promise.all([sleep(SETTLING_MS), animationsEnd(page)]);
    const start = Date.now();
    while (waitUntil === 'networkidle' && this.#requests.size > 0) {
      const waited = Date.now() - start;
      const isElsewhere = [...this.#requests].every((request) => !request.url().startsWith(`${this.#address}/`));
      // Behind a firewall, web fonts may never come.
      if (isElsewhere && waited > ELSEWHERE_MS) await page.evaluate('window.stop()');
      if (waited > timeLimit) throw new Error(`Failed to load ${[...this.#requests][0]?.url()}: no answer in time.`);
      await sleep(SETTLING_MS);
    }
    return outcome?.failure || null;
  }
}

/** Answers whether it could: not after a story that broke or goes on, nor in a Storybook that does it in another way. */
async function replaceStory(page: Page, { id }: Story): Promise<boolean> {
  const isReplaced = page.evaluate(
    async ([storyId, limit]) => {
      const { __STORYBOOK_PREVIEW__: preview, document } = globalThis as unknown as PreviewPage;
      const { id: shownId, phase = '' } = preview?.currentRender ?? {};
      if (!preview?.onSetCurrentStory || !preview.onForceRemount) return false;
      if (!/^(completed|finished)$/.test(phase) || !document.body.classList.contains('sb-show-main')) return false;
      if (shownId !== storyId) await preview.onSetCurrentStory({ storyId, viewMode: 'story' });
      // Ends with the story's own play function, which may never end.
      else await Promise.race([preview.onForceRemount({ storyId }), new Promise((end) => setTimeout(end, limit))]);
      return true;
    },
    [id, APPEARANCE_MS] as const,
  );
  return isReplaced.catch(() => false);
}

/** Storybook itself waits for the story's animations before it calls it complete, for 5 seconds at most. */
async function animationsEnd(page: Page): Promise<void> {
  const isOver = () =>
    (globalThis as unknown as PreviewPage).__STORYBOOK_PREVIEW__?.currentRender?.phase !== 'completing';
  await page.waitForFunction(isOver, undefined, { timeout: APPEARANCE_MS, polling: 20 });
}

/** Puts the first thing in the story that can be used into a state. Answers what ends it. */
async function interact(page: Page, root: Locator, state: InteractionState): Promise<(() => Promise<void>) | null> {
  if (state === 'default') return null;
  const target = root.locator(INTERACTIVE).first();
  if ((await target.count()) === 0) return null;
  const { mouse, keyboard } = page;
  if (state === 'focus') {
    // After a press of the mouse, the browser would draw no ring around what a script focuses.
    await keyboard.press('Shift');
    await target.focus();
  } else {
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
    // The next story would appear under the mouse. And a button that is released elsewhere is no click, which could lead
    // away from here.
    await mouse.move(-1, -1);
    if (state === 'active') await mouse.up();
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
