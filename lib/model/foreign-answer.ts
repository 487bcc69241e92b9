const DATA = 'data:';

/** Reads the pieces of an answer that should be an event stream. */
export class EventText {
  /** The start of a line, as long as it may become a line of data. */
  #begun = '';
  #isAtLineStart = true;
  #hasEvents = false;
  #other = '';

  /** The piece with the blank after "data:", which streams may leave out and our readers need. */
  read(piece: string): string {
    const text = this.#begun + piece;
    const lastLine = text.lastIndexOf('\n') + 1;
    const isLineStart = lastLine > 0 || this.#isAtLineStart;
    this.#begun = isLineStart && DATA.startsWith(text.slice(lastLine)) ? text.slice(lastLine) : '';
    const whole = text.slice(0, text.length - this.#begun.length);
    const bare = this.#isAtLineStart ? /(?<=^|\n)data:(?! )/g : /(?<=\n)data:(?! )/g;
    if (whole) this.#isAtLineStart = whole.endsWith('\n');
    this.#lookForEvents(whole);
    return whole.replace(bare, `${DATA} `);
  }

  /** What came in place of events: a page, or an error that goes by the status of an answer. Empty for a stream. */
  get other(): string {
    return this.#hasEvents ? '' : (this.#other + this.#begun).trim();
  }

  #lookForEvents(text: string): void {
    if (this.#hasEvents) return;
    this.#other += text;
    // A line without a name before its colon is a comment.
    this.#hasEvents = /(?<=^|\n)(data|event|id|retry)?:/.test(this.#other);
  }
}
