import { isCssShadow } from './css-shadow.ts';
import { isSum } from './css-sum.ts';

const FUNCTION = /[\w-]+\((?:[^()]|\((?:[^()]|\([^()]*\))*\))*\)/;
const IN_BRACKETS = /(?<=^|[\s,])\((?:[^()]|\([^()]*\))*\)/g;
const OPERAND = String.raw`(?:[+-]?[\d.]+[a-z%]*|\{[^{}]+\}|var\([^()]*\))`;
const AMONG_OTHERS = new RegExp(
  String.raw`(?<=^|[\s,])${OPERAND}(?:(?:\s*[*/]\s*|\s+[+-]\s+)${OPERAND})+(?=[\s,]|$)|${FUNCTION.source}`,
  'gi',
);

/** The value with its sums as CSS has them where they stand among others: "0 (2px * 3) 4px", "0 {gap} / 2 4px #000". */
export function withCalc(text: string): string {
  if (isSum(text)) return text;
  const clear = text.replace(IN_BRACKETS, (sum) => (isSum(sum) ? `calc${sum}` : sum));
  const all = clear.replace(AMONG_OTHERS, (sum) => (isSum(sum) ? `calc(${sum})` : sum));
  // Elsewhere a "/" has other meanings.
  return isCssShadow(all.replace(/\{[^{}]+\}/g, 'var()')) ? all : clear;
}
