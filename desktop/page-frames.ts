import type { CDPSession, Frame, Page } from 'playwright-core';
import type { ShellFrame } from '../common/desktop/desktop-shell.ts';
import { listeners } from './listeners.ts';

export interface PageFrame extends ShellFrame {
  readonly id: string;
}

/**
 * A page's frames, spoken to in sessions of our own. Playwright's would make the user's gesture of every expression,
 * and fall silent for good once the page has crashed, though the user can reload it.
 */
export class PageFrames {
  /** The main frame first. */
  readonly #all = new Map<string, FrameRecord>();
  /** Frames that run in another process than the one around them. */
  readonly #apart = new WeakSet<Frame>();
  readonly #prepare: (session: CDPSession) => Promise<unknown>;
  readonly #documentReady = listeners<[PageFrame]>();

  /** `prepare` sees each session before the next document of its frames runs a script. */
  static async follow(
    page: Page,
    session: CDPSession,
    prepare: (session: CDPSession) => Promise<unknown>,
  ): Promise<PageFrames> {
    const frames = new PageFrames(prepare);
    await frames.#listen(session);
    page.on('framenavigated', (frame) => {
      if (frame !== page.mainFrame()) frames.#followProcessOf(frame).catch(() => {});
    });
    return frames;
  }

  private constructor(prepare: (session: CDPSession) => Promise<unknown>) {
    this.#prepare = prepare;
  }

  list(): PageFrame[] {
    return [...this.#all.values()];
  }

  get main(): PageFrame {
    const [main] = this.#all.values();
    return main as PageFrame;
  }

  /** Calls for each new document, once expressions can run in it. Answers how to stop. */
  onDocument(listener: (frame: PageFrame) => void): () => void {
    return this.#documentReady.add(listener);
  }

  async #followProcessOf(frame: Frame): Promise<void> {
    if (this.#apart.has(frame)) return;
    this.#apart.add(frame);
    try {
      const session = await frame.page().context().newCDPSession(frame);
      session.on('close', () => {
        this.#apart.delete(frame);
        for (const { id, session: own } of this.#all.values()) if (own === session) this.#all.delete(id);
      });
      await this.#listen(session);
    } catch {
      // It shares the process of the frame around it, or is gone again.
      this.#apart.delete(frame);
    }
  }

  async #listen(session: CDPSession): Promise<void> {
    const place = ({ id, name, url, urlFragment = '' }: NavigatedFrame) => {
      const [mainFrame] = this.#all.keys();
      // After a crash nobody tells that the frames in it are gone.
      if (id === mainFrame) this.#all.clear();
      this.#all.set(id, new FrameRecord(session, { id, name: name ?? '', url: url + urlFragment }));
    };
    session.on('Page.frameNavigated', ({ frame }) => place(frame));
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const record = this.#all.get(frameId);
      if (record) record.url = url;
    });
    session.on('Page.frameDetached', ({ frameId }) => {
      // A frame that moved to another process has a record there already.
      if (this.#all.get(frameId)?.session === session) this.#all.delete(frameId);
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId } = context.auxData as unknown as { isDefault: boolean; frameId: string };
      const record = this.#all.get(frameId);
      if (!isDefault || record?.session !== session) return;
      record.contextId = context.id;
      this.#documentReady.call(record);
    });
    await session.send('Page.enable');
    const { frameTree } = await session.send('Page.getFrameTree');
    for (const frame of framesIn(frameTree)) place(frame);
    await session.send('Runtime.enable');
    await this.#prepare(session);
  }
}

interface NavigatedFrame {
  id: string;
  name?: string;
  url: string;
  urlFragment?: string;
}

interface FrameTree {
  frame: NavigatedFrame;
  childFrames?: FrameTree[];
}

function framesIn({ frame, childFrames = [] }: FrameTree): NavigatedFrame[] {
  return [frame, ...childFrames.flatMap(framesIn)];
}

class FrameRecord implements PageFrame {
  readonly session: CDPSession;
  readonly id: string;
  readonly name: string;
  url: string;
  contextId: number | undefined;

  constructor(session: CDPSession, { id, name, url }: { id: string; name: string; url: string }) {
    this.session = session;
    this.id = id;
    this.name = name;
    this.url = url;
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    if (this.contextId === undefined) throw new Error('The frame is on its way to another page.');
    return evaluate<Value>(this.session, expression, this.contextId);
  }
}

/** Runs an expression, waits for its value, and makes no gesture of it. */
export async function evaluate<Value>(session: CDPSession, expression: string, contextId?: number): Promise<Value> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    contextId,
    awaitPromise: true,
    returnByValue: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value as Value;
}
