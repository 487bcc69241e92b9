import { randomUUID } from 'node:crypto';
import type { CDPSession, Frame, Page } from 'playwright-core';
import type { Desk, DeskHostSetting, DeskReply, DeskRequest, Question } from './page-protocol.ts';
import { injectedScript } from './page-source.ts';

const WORLD = 'corvalen-desk';

export type ServeDesk = (request: DeskRequest) => Promise<unknown>;

/** The layer above a window's page in which the menu and the dialogs are drawn. */
export class DeskLayer {
  private readonly page: Page;
  private readonly session: CDPSession;
  private readonly mainFrameId: string;
  private turn: Promise<unknown> = Promise.resolve();
  private inUse = 0;
  /** Where the menu or a dialog is shown now. */
  frame: Frame | null = null;

  static async install(page: Page, session: CDPSession, frameId: string, setting: DeskHostSetting): Promise<DeskLayer> {
    await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: injectedScript('desk-host.ts', setting),
      worldName: WORLD,
    });
    return new DeskLayer(page, session, frameId);
  }

  private constructor(page: Page, session: CDPSession, mainFrameId: string) {
    this.page = page;
    this.session = session;
    this.mainFrameId = mainFrameId;
  }

  get isBusy(): boolean {
    return this.inUse > 0;
  }

  /** One question at a time. Null when the page goes away before the user has answered. */
  ask(question: Question, serve: ServeDesk): Promise<unknown> {
    this.inUse += 1;
    const answer = this.turn
      .then(() => this.askNow(question, serve))
      .finally(() => {
        this.inUse -= 1;
      });
    this.turn = answer.catch(() => {});
    return answer;
  }

  private async askNow(question: Question, serve: ServeDesk): Promise<unknown> {
    const token = randomUUID();
    const frame = this.frameWith(token);
    try {
      await this.host(`open(${JSON.stringify(token)})`);
      this.frame = await frame;
      return await askDesk(this.frame, question, serve);
    } catch {
      return null;
    } finally {
      this.frame = null;
      await this.host('close()').catch(() => {});
    }
  }

  private frameWith(token: string): Promise<Frame> {
    return new Promise((resolve, reject) => {
      const stop = () => {
        this.page.off('framenavigated', look);
        this.page.off('close', gone);
      };
      const gone = () => {
        stop();
        reject(new Error('The window was closed.'));
      };
      const look = (frame: Frame) => {
        if (!frame.url().endsWith(`#${token}`)) return;
        stop();
        resolve(frame);
      };
      this.page.on('framenavigated', look);
      this.page.on('close', gone);
    });
  }

  private async host(call: string): Promise<void> {
    const world = { frameId: this.mainFrameId, worldName: WORLD };
    const { executionContextId } = await this.session.send('Page.createIsolatedWorld', world);
    const { exceptionDetails } = await this.session.send('Runtime.evaluate', {
      contextId: executionContextId,
      expression: `void corvalenDesk.${call}`,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }
}

/** Asks a desk that is already on the screen and answers what it asks back. */
export async function askDesk(frame: Frame, question: Question, serve: ServeDesk): Promise<unknown> {
  await frame.waitForLoadState('load');
  await frame.evaluate((asked) => (globalThis as unknown as { desk: Desk }).desk.ask(asked), question);
  for (;;) {
    const step = await frame.evaluate(() => (globalThis as unknown as { desk: Desk }).desk.next());
    if ('answer' in step) return step.answer;
    void serve(step.request)
      .then(
        (value): DeskReply => ({ id: step.request.id, value }),
        (error: Error): DeskReply => ({ id: step.request.id, failure: error.message }),
      )
      // As text: Playwright copies a long list entry by entry.
      .then((reply) =>
        frame.evaluate((text) => (globalThis as unknown as { desk: Desk }).desk.reply(text), JSON.stringify(reply)),
      )
      .catch(() => {});
  }
}
