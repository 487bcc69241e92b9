const encoder = new TextEncoder();

/** The body of a response that is filled from outside. Whatever came before a failure can still be read. */
export class AnswerBody {
  readonly stream: ReadableStream<Uint8Array<ArrayBuffer>>;
  isEmpty = true;
  #text = '';
  #ending: { failure?: Error } | null = null;
  #wake = () => {};

  /** `leave` is called when the reader wants no more. */
  constructor(leave: () => void) {
    const pull = async (controller: ReadableStreamDefaultController) => {
      if (!this.#text && !this.#ending) {
        await new Promise<void>((resolve) => {
          this.#wake = resolve;
        });
      }
      if (this.#text) {
        controller.enqueue(encoder.encode(this.#text));
        this.#text = '';
      } else if (this.#ending?.failure) {
        controller.error(this.#ending.failure);
      } else {
        controller.close();
      }
    };
    this.stream = new ReadableStream({ pull, cancel: leave }, { highWaterMark: 0 });
  }

  add(text: string): void {
    if (this.#ending) return;
    this.isEmpty = false;
    this.#text += text;
    this.#wake();
  }

  end(): void {
    this.#ending ??= {};
    this.#wake();
  }

  fail(failure: Error): void {
    this.#ending ??= { failure };
    this.#wake();
  }
}
