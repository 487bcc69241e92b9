import { once } from 'node:events';
import { WebSocket } from 'ws';

type Frame = Record<string, unknown>;

interface FigmaPluginOptions {
  port: number;
  /** The frame that a plugin runs in sends "null"; without one no such header is sent. */
  origin?: string;
}

const HARBOUR = { r: 0.039, g: 0.361, b: 0.839, a: 1, hex: '#0A5CD6' };
/** One dot of colour, as a PNG. */
const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPj/HwADBwIAMCbHYQAAAABJRU5ErkJggg==';

/** The Corvalen plugin as it runs in a designer's open Figma file. */
export class FigmaPlugin {
  /** What the studio has sent, in order. */
  readonly frames: Frame[] = [];
  /** What it answers, by method. One that is missing is never answered; an error goes out as such. */
  readonly answers: Record<string, unknown> = {
    'get-variables': {
      'color/primary': { value: '#0a5cd6', resolvedType: 'COLOR', collection: 'Brand' },
      'space/small': { value: '8', resolvedType: 'FLOAT', collection: 'Layout' },
    },
    'get-design-context': {
      url: '',
      name: 'Ticket card',
      colors: [HARBOUR],
      typography: [{ fontFamily: 'Inter', fontWeight: 600, fontSize: 16, lineHeight: 1.5, letterSpacing: 0 }],
      spacingValues: [8, 16],
      borderRadiusValues: [4],
      shadows: [{ type: 'DROP_SHADOW', offsetX: 0, offsetY: 2, blur: 4, spread: 0, color: HARBOUR }],
      layoutTree: { id: '12:34', name: 'Ticket card', type: 'FRAME', children: [] },
      variables: [],
      rawContext: '<Frame name="Ticket card" />',
      screenshot: PICTURE,
    },
    'get-screenshot': { screenshot: PICTURE, mimeType: 'image/png' },
  };
  closed: { code: number; reason: string } | null = null;
  readonly #socket: WebSocket;
  #wake = Promise.withResolvers<void>();

  constructor({ port, origin }: FigmaPluginOptions) {
    this.#socket = new WebSocket(`ws://127.0.0.1:${port}`, { headers: origin ? { origin } : {} });
    this.#socket.on('message', (data) => {
      const frame: Frame = JSON.parse(String(data));
      this.frames.push(frame);
      if (frame.type === 'request') this.#answer(frame);
      this.#happened();
    });
    this.#socket.on('close', (code, reason) => {
      this.closed = { code, reason: String(reason) };
      this.#happened();
    });
  }

  /** The first thing that a plugin says. */
  async greet(greeting: { name?: string; fileKey?: string; token?: string } = {}): Promise<void> {
    await this.open();
    this.send({ type: 'hello', editorType: 'figma', ...greeting });
  }

  async open(): Promise<void> {
    if (this.#socket.readyState === WebSocket.CONNECTING) await once(this.#socket, 'open');
  }

  send(frame: Frame | string): void {
    this.#socket.send(typeof frame === 'string' ? frame : JSON.stringify(frame));
  }

  /** The first frame of that type, once it is there. */
  async heard(type: string): Promise<Frame> {
    for (;;) {
      const frame = this.frames.find((entry) => entry.type === type);
      if (frame) return frame;
      if (this.closed) throw new Error(`Closed with ${this.closed.code} before "${type}" came`);
      await this.#wake.promise;
    }
  }

  async ended(): Promise<{ code: number; reason: string }> {
    while (!this.closed) await this.#wake.promise;
    return this.closed;
  }

  leave(): void {
    this.#socket.close();
  }

  #answer({ id, method }: Frame): void {
    const answer = this.answers[method as string];
    if (answer instanceof Error) this.send({ type: 'response', id, error: answer.message });
    else if (answer !== undefined) this.send({ type: 'response', id, result: answer });
  }

  #happened(): void {
    this.#wake.resolve();
    this.#wake = Promise.withResolvers<void>();
  }
}
