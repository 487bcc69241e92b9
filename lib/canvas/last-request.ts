/** Hears that a newer request waits. It may give way, or bring to an end what it began. */
type Work = (overtaken: AbortSignal) => Promise<void>;

/**
 * For what there is only one of, such as a server: carries out one request at a time, and of those that wait only the
 * last. Whoever asks meanwhile waits until no request is left, and hears what became of the last one.
 */
export class LastRequest {
  #waiting: Work | null = null;
  #overtaken = new AbortController();
  #isBusy = false;
  #outcome: Promise<void> = Promise.resolve();

  get isBusy(): boolean {
    return this.#isBusy;
  }

  /** How the last request ends, for those who would ask for the same. */
  get outcome(): Promise<void> {
    return this.#outcome;
  }

  ask(work: Work): Promise<void> {
    this.#waiting = work;
    this.#overtaken.abort();
    if (!this.#isBusy) {
      this.#isBusy = true;
      this.#outcome = this.#carryOut();
    }
    return this.#outcome;
  }

  async #carryOut(): Promise<void> {
    let last = Promise.resolve();
    while (this.#waiting) {
      this.#overtaken = new AbortController();
      last = Promise.resolve(this.#overtaken.signal).then(this.#waiting);
      this.#waiting = null;
      await last.catch(() => {});
    }
    this.#isBusy = false;
    return last;
  }
}
