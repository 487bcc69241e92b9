/** Which pictures go along with a question: each is sent anew with every question of a run. */
import {
  type ContentBlock,
  type ImageBlock,
  isThought,
  type ModelMessage,
  type TextBlock,
} from '../../../common/agent/model-messages.ts';
import { textBlock } from '../tools/tool.ts';

const KEPT_TOOL_IMAGES = 6;

const SCREENSHOT_REMOVED =
  '[Earlier screenshot removed from context to save space. Re-run the tool if you need to see it again.]';
const CANVAS_REMOVED = '[An earlier picture of the canvas was removed: a newer one follows.]';
const SHOT_LEFT_OUT =
  '[This picture was left out: you can’t be sent it. Don’t ask for it again. query_dom tells in words what is on the canvas.]';
const PICTURE_LEFT_OUT = '[A picture stood here that you can’t be sent. Go by what is said about it.]';

type Place = 'tool' | 'canvas' | 'attached';

/**
 * The conversation with only the newest images that tools answered, and all of those that the model hasn't been sent yet.
 * Images that the user attached stay, and of the canvas the newest.
 */
export function pruneOldScreenshots(messages: readonly ModelMessage[], keep = KEPT_TOOL_IMAGES): ModelMessage[] {
  const firstUnsent = messages.findLastIndex(({ role }) => role === 'assistant') + 1;
  const left: Record<Place, number> = { tool: Math.max(0, keep), canvas: 1, attached: Number.POSITIVE_INFINITY };
  const note: Record<Place, string> = { tool: SCREENSHOT_REMOVED, canvas: CANVAS_REMOVED, attached: '' };
  return changePictures(messages, (place, at) => {
    if (place === 'tool' && at >= firstUnsent) return null;
    left[place] -= 1;
    return left[place] < 0 ? note[place] : null;
  });
}

/** The conversation with no more pictures than that, the newest ones. */
export function withNewestPictures(messages: readonly ModelMessage[], most: number): ModelMessage[] {
  let left = most;
  return changePictures(messages, (place) => {
    left -= 1;
    if (left >= 0) return null;
    return place === 'tool' ? SHOT_LEFT_OUT : PICTURE_LEFT_OUT;
  });
}

/** How many pictures are in a conversation, or in those places of it. */
export function countPictures(messages: readonly ModelMessage[], ...places: Place[]): number {
  let count = 0;
  changePictures(messages, (place) => {
    if (places.length === 0 || places.includes(place)) count += 1;
    return null;
  });
  return count;
}

export function withoutThoughts(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.map((message) =>
    typeof message.content !== 'string' && message.content.some(isThought)
      ? { ...message, content: message.content.filter((block) => !isThought(block)) }
      : message,
  );
}

/**
 * Asks for each picture, the newest first, what to say in its place; null leaves it there. A model takes its thoughts back only
 * behind what it had before them, so those behind the first change go.
 */
function changePictures(
  messages: readonly ModelMessage[],
  noteFor: (place: Place, at: number) => string | null,
): ModelMessage[] {
  const changed = fromTheLast(messages, (message, at) => {
    const { role, content, showsCanvas } = message;
    if (role !== 'user' || typeof content === 'string') return message;
    const inPlaceOf = (picture: ImageBlock, place: Place): TextBlock | ImageBlock => {
      const note = noteFor(place, at);
      return note === null ? picture : textBlock(note);
    };
    const blocks = fromTheLast(content, (block, index): ContentBlock => {
      if (block.type === 'image') return inPlaceOf(block, showsCanvas && index === 0 ? 'canvas' : 'attached');
      if (block.type !== 'tool_result' || typeof block.content === 'string') return block;
      const parts = fromTheLast(block.content, (part) => (part.type === 'image' ? inPlaceOf(part, 'tool') : part));
      return parts === block.content ? block : { ...block, content: parts };
    });
    return blocks === content ? message : { ...message, content: blocks };
  });
  const first = changed.findIndex((message, at) => message !== messages[at]);
  return first === -1 ? [...messages] : [...changed.slice(0, first + 1), ...withoutThoughts(changed.slice(first + 1))];
}

/** The list itself unless an entry changes. */
function fromTheLast<Entry>(entries: readonly Entry[], change: (entry: Entry, at: number) => Entry): Entry[] {
  const changed = [...entries];
  for (const [at, entry] of [...entries.entries()].reverse()) changed[at] = change(entry, at);
  return changed.every((entry, at) => entry === entries[at]) ? (entries as Entry[]) : changed;
}
