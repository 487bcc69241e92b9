/*
 * Sorts a value into a kind by going from the plainest sign to the weakest: its parts, its text,
 * what tokenKind finds, and last the path. So a colour stays a colour even under a path that
 * speaks of a radius.
 */
import { valueText } from '../../../common/tokens/token-notation.ts';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { isRecord } from '../../../common/values/records.ts';
import { type TokenKind, tokenKind } from '../engine/token-kind.ts';

export type ValueKind = TokenKind | 'radius' | 'stroke' | 'leading' | 'duration' | 'curve' | 'opacity';

/** Values that tell by themselves what they are, whatever the token is called. */
const KIND_BY_TEXT: [RegExp, ValueKind][] = [
  [/^(#[\da-f]{3,8}$|(rgb|hsl|hwb|lab|lch|oklab|oklch|color)a?\()/i, 'color'],
  [/^[\d.]+m?s$/i, 'duration'],
  [/^(cubic-bezier\(|linear$|ease(-in)?(-out)?$)/i, 'curve'],
];

/**
 * The first match wins, so "corner.border-width" is a radius and not a stroke.
 */
const KIND_OF_LENGTH: [RegExp, ValueKind][] = [
  [/radius|corner/i, 'radius'],
  [/(border|stroke|outline|ring)-?width/i, 'stroke'],
  [/line-?height|leading/i, 'leading'],
  [/(font|typ|text).*size/i, 'typography'],
];

export function valueKind(token: TokenLeaf, path: string, value: unknown): ValueKind {
  // The first item speaks for a whole list. An empty list gives undefined here and is judged by
  // its text and path.
  const parts = Array.isArray(value) ? value[0] : value;
  if (isRecord(parts) && 'offsetX' in parts) return 'shadow';
  if (isRecord(parts) && 'fontFamily' in parts) return 'typography';
  const text = valueText(value);
  const telling = KIND_BY_TEXT.find(([pattern]) => pattern.test(text))?.[1];
  if (telling) return telling;
  const kind = tokenKind(token, path);
  if (kind === 'other') {
    // "16px" and "-0.5rem" pass, but a bare "16" is left to the path.
    if (/^[-+]?[\d.]+(px|r?em)$/.test(text)) return 'dimension';
    return /opacity|alpha/i.test(path) ? 'opacity' : 'other';
  }
  const narrower = kind === 'dimension' && KIND_OF_LENGTH.find(([pattern]) => pattern.test(path))?.[1];
  return narrower || kind;
}
