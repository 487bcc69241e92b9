/*
 * Puts a bench object on the window, through which a script outside the page can drive it. Both of
 * its ways of answering go through the same measurement, which writes the words into the emptied
 * page while frames are being timed. What differs between two results is therefore where the words
 * come from: a model's stream or a plain timer.
 */
import { openBridgeStream } from '../../ui/agent/stream/bridge-stream.ts';
import { readMessageStream } from '../../ui/agent/stream/read-message-stream.ts';

export interface Heard {
  /** From the question, in milliseconds. */
  firstWord: number;
  /** The time that 99 of 100 frames take at most. */
  slowFrame: number;
}

export interface BenchPage {
  ask(history: string): Promise<Heard>;
  /** Shows the same words at the same pace without any stream. */
  type(words: string[], pace: number): Promise<Heard>;
}

const WORDS_A_PARAGRAPH = 80;

const page: BenchPage = {
  ask: (history) =>
    measured(async (write) => {
      const messages = [{ role: 'user' as const, content: history }];
      const response = await openBridgeStream({ system: 'Be brief.', messages, tools: [] });
      await readMessageStream(response, (event) => event.type === 'text_delta' && write(event.text));
    }),
  type: (words, pace) =>
    measured(async (write) => {
      const start = performance.now();
      for (const [index, word] of words.entries()) {
        // Each word is due at a time counted from the start, not from the word before. At a pace
        // of 5, word 100 is due after 500 ms: at 480 the loop waits 20, and when late it writes at
        // once, so delays don't add up.
        const early = start + index * pace - performance.now();
        if (early > 0) await new Promise((resolve) => setTimeout(resolve, early));
        write(word);
      }
    }),
};
Object.assign(window, { bench: page });

async function measured(answer: (write: (text: string) => void) => Promise<void>): Promise<Heard> {
  document.body.textContent = '';
  const frames = watchFrames();
  const start = performance.now();
  let firstWord = 0;
  let words = 0;
  await answer((text) => {
    // Only the first piece sets this; it stays 0 if none comes.
    firstWord ||= performance.now() - start;
    // Counts pieces, so a new paragraph starts at piece 0, 80, 160 and so on. The first piece has
    // to make one, since the page was emptied.
    if (words % WORDS_A_PARAGRAPH === 0) document.body.append(document.createElement('p'));
    words += 1;
    const paragraph = document.body.lastElementChild as HTMLElement;
    paragraph.textContent += text;
    paragraph.scrollIntoView({ block: 'end' });
  });
  return { firstWord, slowFrame: frames.stop() };
}

function watchFrames() {
  const times: number[] = [];
  let last = performance.now();
  let isOn = true;
  const next = () => {
    const now = performance.now();
    times.push(now - last);
    last = now;
    if (isOn) requestAnimationFrame(next);
  };
  requestAnimationFrame(next);
  return {
    stop(): number {
      isOn = false;
      // Of 300 frames it takes index 297, leaving two slower ones out. Up to 100 frames this is
      // the slowest of all, and without any it is 0.
      return times.toSorted((one, other) => one - other)[Math.floor(times.length * 0.99)] ?? 0;
    },
  };
}
