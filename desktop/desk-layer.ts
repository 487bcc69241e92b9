import { randomUUID } from 'node:crypto';
import type { CDPSession, Page } from 'playwright-core';
import { evaluate, type PageFrame, type PageFrames } from './page-frames.ts';
import type { DeskHostSetting, DeskReply, DeskRequest, Question, Step } from './page-protocol.ts';
import { injectedScript } from './page-source.ts';

const WORLD = 'corvalen-desk';

export type ServeDesk = (request: DeskRequest) => Promise<unknown>;

/** The layer above a window's page in which the menu and the dialogs are drawn. */
export class DeskLayer {
  private readonly page: Page;
  private readonly session: CDPSession;
  private readonly frames: PageFrames;
  private turn: Promise<unknown> = Promise.resolve();
  private inUse = 0;
  /** Where the menu or a dialog is shown now. */
  frame: PageFrame | null = null;

  static async install(
    page: Page,
    session: CDPSession,
    frames: PageFrames,
    setting: DeskHostSetting,
  ): Promise<DeskLayer> {
    await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: injectedScript('desk-host.ts', setting),
      worldName: WORLD,
    });
    return new DeskLayer(page, session, frames);
  }

  private constructor(page: Page, session: CDPSession, frames: PageFrames) {
    this.page = page;
    this.session = session;
    this.frames = frames;
  }

  get isBusy(): boolean {
    return this.inUse > 0;
  }

  /** One question at a time. Null when the page goes away, or the signal aborts, before the user has answered. */
  ask(question: Question, serve: ServeDesk, signal?: AbortSignal): Promise<unknown> {
    this.inUse += 1;
    const answer = this.turn
      .then(() => (signal?.aborted ? null : this.askNow(question, serve, signal)))
      .finally(() => {
        this.inUse -= 1;
      });
    this.turn = answer.catch(() => {});
    return answer;
  }

  private async askNow(question: Question, serve: ServeDesk, signal?: AbortSignal): Promise<unknown> {
    const token = randomUUID();
    const frame = this.frameWith(token);
    frame.catch(() => {});
    try {
      await this.host(`open(${JSON.stringify(token)})`);
      this.frame = await frame;
      return await Promise.race([askDesk(this.frame, question, serve), aborted(signal)]);
    } catch {
      return null;
    } finally {
      this.frame = null;
      await this.host('close()').catch(() => {});
    }
  }

  private frameWith(token: string): Promise<PageFrame> {
    return new Promise((resolve, reject) => {
      const gone = () => {
        stop();
        reject(new Error('The page is gone.'));
      };
      const stopLooking = this.frames.onDocument((frame) => {
        // A page that is loaded anew takes the frame along before it is there.
        if (frame === this.frames.main) gone();
        if (!frame.url.endsWith(`#${token}`)) return;
        stop();
        resolve(frame);
      });
      const stop = () => {
        stopLooking();
        this.page.off('close', gone);
      };
      this.page.on('close', gone);
    });
  }

  private async host(call: string): Promise<void> {
    const world = { frameId: this.frames.main.id, worldName: WORLD };
    const { executionContextId } = await this.session.send('Page.createIsolatedWorld', world);
    await evaluate(this.session, `void corvalenDesk.${call}`, executionContextId);
  }
}

/** Asks a desk that is already on the screen and answers what it asks back. */
export async function askDesk(frame: PageFrame, question: Question, serve: ServeDesk): Promise<unknown> {
  await frame.evaluate(`new Promise((resolve) => {
    if (document.readyState === 'complete') resolve();
    else addEventListener('load', () => resolve());
  })`);
  await frame.evaluate(`desk.ask(${JSON.stringify(question)})`);
  for (;;) {
    const step = await frame.evaluate<Step>('desk.next()');
    if ('answer' in step) return step.answer;
    void serve(step.request)
      .then(
        (value): DeskReply => ({ id: step.request.id, value }),
        (error: Error): DeskReply => ({ id: step.request.id, failure: error.message }),
      )
      .then((reply) => frame.evaluate(`desk.reply(${JSON.stringify(JSON.stringify(reply))})`))
      .catch(() => {});
  }
}

/** Null as soon as the signal aborts. */
function aborted(signal?: AbortSignal): Promise<null> {
  return new Promise((resolve) => {
    if (signal?.aborted) resolve(null);
    signal?.addEventListener('abort', () => resolve(null), { once: true });
  });
}
