import { contentOf } from '../../common/extensions/tool-answer.ts';
import { isRecord } from '../../common/values/records.ts';
import { recoverScreenshot } from './figma-asset.ts';
import type { ToolAnswer } from './remote-tools.ts';

/** Fails with the server's own words where it marks its answer as an error. */
export function textOfSuccess(answer: ToolAnswer): string {
  const text = blocksOf(contentOf(answer), 'text').join('\n');
  if (answer.isError) throw new Error(text || 'Figma could not do this and gave no reason.');
  return text;
}

/** Some answers only name the address of their picture. */
export async function extractContentFromResult(answer: ToolAnswer): Promise<{ text: string; screenshot?: string }> {
  const text = textOfSuccess(answer);
  const screenshot = blocksOf(answer.content, 'data').at(-1) ?? (await recoverScreenshot(text));
  return { text, ...(screenshot && { screenshot }) };
}

function blocksOf(content: unknown, member: 'text' | 'data'): string[] {
  if (!Array.isArray(content)) return [];
  const type = member === 'text' ? 'text' : 'image';
  return content.flatMap((block) => {
    const value = isRecord(block) && block.type === type ? block[member] : null;
    return typeof value === 'string' && value ? [value] : [];
  });
}
