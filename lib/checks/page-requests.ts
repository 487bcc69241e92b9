import { setTimeout as sleep } from 'node:timers/promises';
import type { Page, Request } from 'playwright-core';
import { fontsAreLoading, fontsFailed, fontsLeftOut } from './storybook-preview.ts';

const BETWEEN_LOOKS_MS = 150;
/** For what a story loads from other servers. */
const ELSEWHERE_MS = 5000;
/** For a story's script to read what it has asked for. */
const UNREAD_MS = 1000;

/** What a page of a Storybook asks for, and which web fonts it does without in the end. */
export class PageRequests {
  readonly #page: Page;
  readonly #address: string;
  /** What the page still waits for. */
  readonly #underWay = new Set<Request>();
  /** By their address: of these the page has heard nothing until it was told to wait no more. */
  readonly #lateFonts: string[] = [];
  /** What was refused or couldn't be reached, as without a connection. */
  readonly #missing: Request[] = [];
  /** In milliseconds. */
  #slowestFont = 0;

  /** Has to come before the page is loaded. */
  constructor(page: Page, storybookAddress: string) {
    this.#page = page;
    this.#address = storybookAddress;
    page.on('request', (request) => {
      // A stream of news never ends.
      if (request.resourceType() !== 'eventsource') this.#underWay.add(request);
    });
    page.on('requestfinished', (request) => {
      this.#underWay.delete(request);
      if ((request.existingResponse()?.status() ?? 0) >= 400) this.#miss(request);
      if (request.resourceType() !== 'font') return;
      this.#slowestFont = Math.max(this.#slowestFont, request.timing().responseEnd);
    });
    page.on('requestfailed', (request) => {
      this.#underWay.delete(request);
      // Also said of what the page itself has given up; of fonts, of those that a server refuses.
      const isGivenUp = request.failure()?.errorText === 'net::ERR_ABORTED';
      if (!isGivenUp || request.resourceType() === 'font') this.#miss(request);
    });
  }

  /** Ends once nothing is on its way, but for what nobody waits for. */
  async finish(timeLimit: number): Promise<void> {
    const start = Date.now();
    while (this.#underWay.size > 0 || (await fontsAreLoading(this.#page))) {
      const waited = Date.now() - start;
      const requests = [...this.#underWay];
      if (waited > UNREAD_MS && requests.every(isAnswered)) return this.#underWay.clear();
      const isElsewhere = requests.every((request) => this.#isElsewhere(request));
      // Behind a firewall, web fonts may never come.
      if (isElsewhere && waited > ELSEWHERE_MS) {
        this.#lateFonts.push(...requests.filter(bringsFonts).map((request) => request.url()));
        await this.#page.evaluate('window.stop()');
      }
      if (waited > timeLimit) throw new Error(`Failed to load ${requests[0]?.url()}: no answer in time.`);
      await sleep(BETWEEN_LOOKS_MS);
    }
  }

  /** Web fonts that came too late, are still on their way, or couldn't be had. */
  async fontsDoneWithout(): Promise<string[]> {
    // A font that one address didn't have may have come from the next that its stylesheet names.
    const isFontMissing = this.#missing.length > 0 && (await fontsFailed(this.#page));
    const missing = this.#missing
      .filter((request) => (request.resourceType() === 'font' ? isFontMissing : this.#isElsewhere(request)))
      .map((request) => request.url());
    return [...new Set([...this.#lateFonts, ...missing, ...(await fontsLeftOut(this.#page, this.#slowestFont))])];
  }

  #miss(request: Request): void {
    if (bringsFonts(request)) this.#missing.push(request);
  }

  #isElsewhere(request: Request): boolean {
    return !request.url().startsWith(`${this.#address}/`);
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
