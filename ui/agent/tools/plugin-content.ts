/** What a model can take of a plugin's answer, which may be anything. */
import type { ImageBlock, TextBlock } from '../../../common/agent/model-messages.ts';
import { cutText } from '../../../common/text/cut-text.ts';
import { isRecord } from '../../../common/values/records.ts';
import { imageBlock, type ToolContent, textBlock } from './tool.ts';

/** The length of all texts of an answer together: a longer one would fill the conversation, or end it. */
const MOST_CHARS = 60_000;
/**
 * Of 23 images, the first 20 stay and a closing text says that 3 more were left out.
 */
const MOST_IMAGES = 20;
/**
 * The `\b` lets parameters follow, as in "application/json; charset=utf-8".
 */
const TEXTUAL = /^(?:text\/|application\/(?:json|yaml|xml)\b)/;

export function pluginToolContent(content: unknown): ToolContent {
  if (typeof content === 'string') return cut(content, MOST_CHARS);
  // `JSON.stringify` answers undefined for undefined, hence the empty text.
  if (!Array.isArray(content)) return cut(JSON.stringify(content) ?? '', MOST_CHARS);
  const blocks = content.filter(isRecord).flatMap(readBlock);
  const images = blocks.filter((block) => block.type === 'image');
  const texts = blocks.flatMap((block) => (block.type === 'text' ? [block.text] : []));
  // Without images one plain text will do, and the limit then covers the joined whole.
  if (images.length === 0) return cut(texts.join('\n'), MOST_CHARS);

  let left = MOST_CHARS;
  const taken = blocks.flatMap((block): (TextBlock | ImageBlock)[] => {
    if (block.type === 'image') return images.indexOf(block) < MOST_IMAGES ? [block] : [];
    if (left <= 0) return [];
    const text = cut(block.text, left);
    // Takes off the full length, not the cut one. After 59,000 characters, a text of 2,000 is cut
    // to the 1,000 left, and `left` falls to -1,000, so later texts are dropped while images still
    // pass.
    left -= block.text.length;
    return [textBlock(text)];
  });
  const others = images.length - MOST_IMAGES;
  return others > 0 ? [...taken, textBlock(`…(${others} more images left out)`)] : taken;
}

function cut(text: string, longest: number): string {
  return cutText(
    text,
    longest,
    `…(truncated: this text has ${text.length} characters. Ask the tool for less at a time.)`,
  );
}

/**
 * A list, so that `flatMap` drops what is empty or of an unknown type.
 */
function readBlock(block: Record<string, unknown>): (TextBlock | ImageBlock)[] {
  const { type, text, data, mimeType, resource } = block;
  switch (type) {
    case 'text':
      return isFilled(text) ? [textBlock(text)] : [];
    case 'image':
      return isFilled(data) ? [imageBlock(data, isFilled(mimeType) ? mimeType : undefined)] : [];
    case 'resource':
      return isRecord(resource) ? readResource(resource) : [];
    case 'resource_link':
      return [textBlock(linkText(block))];
    default:
      return [];
  }
}

/** Reads a resource that stands in the answer itself. */
function readResource(resource: Record<string, unknown>): (TextBlock | ImageBlock)[] {
  const { uri, mimeType, blob } = resource;
  // Bytes of a textual type win over `text`. If they can't be decoded, the null falls through to
  // the link below, provided there is a `uri`.
  const text = isFilled(blob) && TEXTUAL.test(String(mimeType)) ? decoded(blob) : resource.text;
  if (isFilled(text)) return [textBlock(isFilled(uri) ? `${uri}:\n${text}` : text)];
  if (isFilled(blob) && String(mimeType).startsWith('image/')) return [imageBlock(blob, String(mimeType))];
  return isFilled(uri) ? [textBlock(linkText(resource))] : [];
}

/** Some servers send text as bytes too. */
function decoded(blob: string): string | null {
  try {
    // `atob` gives one character for each byte. Only decoding the bytes together restores a letter
    // such as "é", which takes two in UTF-8.
    return new TextDecoder().decode(Uint8Array.from(atob(blob), (character) => character.charCodeAt(0)));
  } catch {
    return null;
  }
}

function linkText({ uri, name, title, description, mimeType }: Record<string, unknown>): string {
  // Gives "uri (title, description, type)", with the name in place of a missing title and no
  // brackets when nothing is known.
  const about = [title ?? name, description, mimeType].filter(isFilled).join(', ');
  return `${uri}${about && ` (${about})`}`;
}

function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
