const BEGIN = '<think>';
const END = '</think>';

interface Listener {
  thought(text: string): void;
  text(text: string): void;
  /** All that has come as text were thoughts. */
  textWasThought(): void;
}

/**
 * Tells the thoughts that some models write before their answer from the answer itself. Anywhere else the tag is only
 * something that they speak of.
 */
export class ThinkTags {
  readonly #listener: Listener;
  /** Where the question ends in the first tag already, only the second one comes, behind what looked like text. */
  #at: 'beginning' | 'thoughts' | 'text' | 'answer' = 'beginning';
  /** What may still become a tag: pieces end anywhere. */
  #held = '';

  constructor(listener: Listener) {
    this.#listener = listener;
  }

  take(piece: string): void {
    this.#held += piece;
    if (this.#at === 'beginning') {
      const begun = this.#held.trimStart();
      if (BEGIN.startsWith(begun)) return;
      this.#at = begun.startsWith(BEGIN) ? 'thoughts' : 'text';
      if (this.#at === 'thoughts') this.#held = begun.slice(BEGIN.length);
    }
    if (this.#at === 'thoughts') {
      const end = this.#held.indexOf(END);
      if (end === -1) return;
      this.#listener.thought(this.#held.slice(0, end));
      this.#held = this.#held.slice(end + END.length);
      this.#at = 'answer';
    }
    if (this.#at === 'text') {
      const [tag] = /<\/?think>/.exec(this.#held) ?? [];
      if (!tag) {
        this.#say(this.#held.search(/(?:<\/?t?h?i?n?k?)?$/));
        return;
      }
      this.#at = 'answer';
      if (tag === END) {
        this.#say(this.#held.indexOf(END));
        this.#held = this.#held.slice(END.length);
        this.#listener.textWasThought();
      }
    }
    this.#say();
  }

  /** Before something else than text comes, and at the end. */
  flush(): void {
    if (this.#at === 'thoughts') {
      this.#listener.thought(this.#held);
      this.#held = '';
    }
    this.#say();
    this.#at = 'answer';
  }

  #say(end = this.#held.length): void {
    if (end > 0) this.#listener.text(this.#held.slice(0, end));
    this.#held = this.#held.slice(end);
  }
}
