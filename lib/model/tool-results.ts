import type { ContentBlock, ImageBlock, ToolResultBlock } from '../../common/agent/model-messages.ts';

/** A tool's answer for a provider whose tools answer only text: the images go into a message of their own. */
export interface PlainToolResult {
  callId: string;
  text: string;
  images: ImageBlock[];
}

/** Empty when the message answers no call. */
export function toolResultsOf(content: readonly ContentBlock[]): PlainToolResult[] {
  return content.filter((block) => block.type === 'tool_result').map(plain);
}

function plain({ tool_use_id, content }: ToolResultBlock): PlainToolResult {
  const blocks = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : (content ?? []);
  return {
    callId: tool_use_id,
    text: blocks.flatMap((block) => (block.type === 'text' ? [block.text] : [])).join('\n'),
    images: blocks.filter((block) => block.type === 'image' && block.source) as ImageBlock[],
  };
}

export function dataUrlOf({ source }: ImageBlock): string {
  return `data:${source.media_type};base64,${source.data}`;
}

/** The texts of a message, and the calls that the model made in it. */
export function spokenAndCalled(content: string | readonly ContentBlock[]) {
  const blocks = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;
  return {
    text: blocks.flatMap((block) => (block.type === 'text' ? [block.text] : [])).join(''),
    calls: blocks
      .filter((block) => block.type === 'tool_use')
      .map(({ id, name, input }) => ({ id, name, arguments: JSON.stringify(input ?? {}) })),
  };
}
