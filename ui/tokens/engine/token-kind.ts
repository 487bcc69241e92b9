import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';

export type TokenKind = 'color' | 'dimension' | 'typography' | 'shadow' | 'other';

const KIND_BY_TYPE = new Map<unknown, TokenKind>([
  ['color', 'color'],
  ['dimension', 'dimension'],
  ['fontfamily', 'typography'],
  ['fontweight', 'typography'],
  ['fontsize', 'typography'],
  ['shadow', 'shadow'],
]);

/** For tokens without a telling type. The first match wins. */
const KIND_BY_PATH: [RegExp, TokenKind][] = [
  [/color|bg|foreground/, 'color'],
  [/spacing|size|radius|width|height/, 'dimension'],
  [/font|typography|line-height/, 'typography'],
  [/shadow/, 'shadow'],
];

export function tokenKind({ $type }: TokenLeaf, path: string): TokenKind {
  const declared = typeof $type === 'string' ? KIND_BY_TYPE.get($type.toLowerCase()) : undefined;
  return declared ?? KIND_BY_PATH.find(([pattern]) => pattern.test(path.toLowerCase()))?.[1] ?? 'other';
}
