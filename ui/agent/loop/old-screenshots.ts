import type { ImageBlock, ModelMessage, TextBlock, ToolResultBlock } from '../../../common/agent/model-messages.ts';
import { textBlock } from '../tools/tool.ts';

/** Each is sent anew with every question of the run. */
const KEPT_TOOL_IMAGES = 6;

const SCREENSHOT_REMOVED_TEXT =
  '[Earlier screenshot removed from context to save space. Re-run the tool if you need to see it again.]';

/**
 * The conversation with only the newest images that tools answered, and all of those that the model hasn't been sent yet.
 * Images that the user attached stay. Whatever has nothing to change is shared with the conversation given.
 */
export function pruneOldScreenshots(messages: readonly ModelMessage[], keep = KEPT_TOOL_IMAGES): ModelMessage[] {
  const firstUnsent = messages.findLastIndex(({ role }) => role === 'assistant') + 1;
  return [...pruneSent(messages.slice(0, firstUnsent), keep), ...messages.slice(firstUnsent)];
}

function pruneSent(messages: readonly ModelMessage[], keep: number): ModelMessage[] {
  let left = Math.max(0, keep);

  const pruneImages = (block: ToolResultBlock): ToolResultBlock =>
    typeof block.content === 'string' ? block : replaceEntries(block, block.content, pruneImage);
  const pruneImage = (block: TextBlock | ImageBlock) => {
    if (block.type !== 'image') return block;
    if (left === 0) return textBlock(SCREENSHOT_REMOVED_TEXT);
    left -= 1;
    return block;
  };

  return fromTheLast(messages, (message) =>
    message.role !== 'user' || typeof message.content === 'string'
      ? message
      : replaceEntries(message, message.content, (block) =>
          block.type === 'tool_result' ? pruneImages(block) : block,
        ),
  );
}

/** The holder itself unless one of the entries of its content changes. */
function replaceEntries<Entry, Holder extends { content: unknown }>(
  holder: Holder,
  entries: readonly Entry[],
  change: (entry: Entry) => Entry,
): Holder {
  const changed = fromTheLast(entries, change);
  return changed.every((entry, index) => entry === entries[index]) ? holder : { ...holder, content: changed };
}

function fromTheLast<Entry>(entries: readonly Entry[], change: (entry: Entry) => Entry): Entry[] {
  return entries.toReversed().map(change).reverse();
}
