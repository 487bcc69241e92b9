import { isRecord } from '../../../common/records.ts';
import type { TokenLeaf } from '../../../common/token-tree.ts';
import { type TokenKind, tokenKind } from '../engine/token-kind.ts';
import { valueText } from './value-notation.ts';

export type ValueKind = TokenKind | 'radius' | 'duration' | 'curve' | 'opacity';

/** Values that tell by themselves what they are, whatever the token is called. */
const KIND_BY_TEXT: [RegExp, ValueKind][] = [
  [/^(#[\da-f]{3,8}$|(rgb|hsl|hwb|lab|lch|oklab|oklch|color)a?\()/i, 'color'],
  [/^[\d.]+m?s$/i, 'duration'],
  [/^(cubic-bezier\(|linear$|ease(-in)?(-out)?$)/i, 'curve'],
];

export function valueKind(token: TokenLeaf, path: string, value: unknown): ValueKind {
  const parts = Array.isArray(value) ? value[0] : value;
  if (isRecord(parts) && 'offsetX' in parts) return 'shadow';
  if (isRecord(parts) && 'fontFamily' in parts) return 'typography';
  const text = valueText(value);
  const telling = KIND_BY_TEXT.find(([pattern]) => pattern.test(text))?.[1];
  if (telling) return telling;
  const kind = tokenKind(token, path);
  if (kind === 'other') {
    if (/^[-+]?[\d.]+(px|r?em)$/.test(text)) return 'dimension';
    return /opacity|alpha/i.test(path) ? 'opacity' : 'other';
  }
  if (kind === 'dimension' && /radius|corner/i.test(path)) return 'radius';
  const isSpecimen = kind === 'dimension' && /font|type|text/i.test(path) && /size/i.test(path);
  return isSpecimen ? 'typography' : kind;
}
