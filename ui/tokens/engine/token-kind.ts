/*
 * Sorts a token into a broad kind: a known `$type` with an entry in the table decides, then the
 * first pattern that fits the path, and 'other' is what remains.
 */
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { type TokenType, tokenTypeOf } from '../../../common/tokens/token-types.ts';

export type TokenKind = 'color' | 'dimension' | 'typography' | 'shadow' | 'other';

const KIND_BY_TYPE: Partial<Record<TokenType, TokenKind>> = {
  color: 'color',
  dimension: 'dimension',
  fontFamily: 'typography',
  fontWeight: 'typography',
  fontSize: 'typography',
  shadow: 'shadow',
};

/** For tokens without a telling type. The first match wins. */
const KIND_BY_PATH: [RegExp, TokenKind][] = [
  [/color|bg|foreground/, 'color'],
  [/spacing|size|radius|width|height/, 'dimension'],
  [/font|typography|line-height/, 'typography'],
  [/shadow/, 'shadow'],
];

/**
 * Order matters for paths: without a type, "font.size" meets the pattern with "size" first and
 * becomes a 'dimension'.
 */
export function tokenKind({ $type }: TokenLeaf, path: string): TokenKind {
  const type = tokenTypeOf($type);
  return (
    (type && KIND_BY_TYPE[type]) ?? KIND_BY_PATH.find(([pattern]) => pattern.test(path.toLowerCase()))?.[1] ?? 'other'
  );
}
