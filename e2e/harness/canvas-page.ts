import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Browser, FrameLocator, Page } from 'playwright-core';
import { expect, onTestFinished, vi } from 'vitest';
import {
  CANVAS_MESSAGE_SOURCE,
  type CanvasHostMessage,
  type CanvasRuntimeMessage,
} from '../../common/canvas/protocol.ts';

type MessageOf<Type extends CanvasRuntimeMessage['type']> = Extract<CanvasRuntimeMessage, { type: Type }>;

declare global {
  interface Window {
    received: CanvasRuntimeMessage[];
  }
}

/** The canvas in a frame of a page that says what the studio would say, and keeps what it hears. */
export class CanvasPage {
  readonly page: Page;
  readonly canvas: FrameLocator;

  constructor(page: Page) {
    this.page = page;
    this.canvas = page.frameLocator('iframe');
  }

  async send(...messages: CanvasHostMessage[]): Promise<void> {
    await this.page.evaluate(
      ([source, all]) => {
        for (const message of all) window.frames[0]?.postMessage({ source, ...message }, '*');
      },
      [CANVAS_MESSAGE_SOURCE, messages] as const,
    );
  }

  /** Everything of that kind since the page was opened or `forget` was called. */
  async received<Type extends CanvasRuntimeMessage['type']>(type: Type): Promise<MessageOf<Type>[]> {
    const all = await this.page.evaluate(() => window.received);
    return all.filter((message): message is MessageOf<Type> => message.type === type);
  }

  forget(): Promise<void> {
    return this.page.evaluate(() => void window.received.splice(0));
  }

  /** Waits for the newest message of that kind to fit. */
  async hears<Type extends CanvasRuntimeMessage['type']>(type: Type, fits: object = {}): Promise<MessageOf<Type>> {
    return vi.waitFor(
      async () => {
        const last = (await this.received(type)).at(-1);
        expect(last).toMatchObject({ type, ...fits });
        return last as MessageOf<Type>;
      },
      { timeout: 30_000, interval: 50 },
    );
  }

  /** Waits until no more of that kind come: one change on the disk may bring several. */
  async calms(type: CanvasRuntimeMessage['type']): Promise<void> {
    let known: number;
    do {
      known = (await this.received(type)).length;
      await this.page.waitForTimeout(1500);
    } while ((await this.received(type)).length !== known);
  }

  /** Shows a story and waits for it. */
  async select(storyId: string, args = {}, globals = {}): Promise<void> {
    await this.forget();
    await this.send({ type: 'select', storyId, args, globals });
    await this.hears('status', { storyId, phase: 'ready' });
  }
}

/** Serves the page from an address of its own, as the studio is. */
export async function openCanvasPage(browser: Browser, url: string, host = '127.0.0.1'): Promise<CanvasPage> {
  const html = `<!doctype html><title>Studio</title><style>html, body { height: 100%; margin: 0 }</style>
<script>
  window.received = [];
  window.addEventListener('message', ({ data, origin }) => {
    if (origin === ${JSON.stringify(new URL(url).origin)}) window.received.push(data);
  });
</script>
<iframe src="${url}" style="width: 100%; height: 100%; border: 0; display: block"
  sandbox="allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-downloads"></iframe>`;
  const server = createServer((_, response) => response.setHeader('content-type', 'text/html').end(html));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const page = await browser.newPage({ viewport: { width: 1200, height: 700 } });
  onTestFinished(async () => {
    await page.close();
    server.close();
  });
  await page.goto(`http://${host}:${(server.address() as AddressInfo).port}`);
  return new CanvasPage(page);
}
