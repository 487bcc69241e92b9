/** Gathers what comes where a stream of events should: a page, or an error that goes by the status of an answer. */
export class ForeignAnswer {
  #text = '';
  #hasEvents = false;

  read(piece: string): void {
    if (this.#hasEvents) return;
    this.#text += piece;
    // A line without a name before its colon is a comment.
    this.#hasEvents = /(?<=^|\n)(data|event|id|retry)?:/.test(this.#text);
  }

  /** Empty for a stream. */
  get text(): string {
    return this.#hasEvents ? '' : this.#text.trim();
  }
}
