import { isCssColor } from './css-color.ts';

const LENGTH = /^[+-]?(\d+(\.\d+)?|\.\d+)([a-z]+|%)?$/i;
const FUNCTION = /[\w-]+\([^()]*(\([^()]*\)[^()]*)*\)/g;

/** "0 1px 2px #0003, inset …", with or without units and color. */
export function isCssShadow(text: string): boolean {
  // Functions have blanks and commas of their own.
  const layers = text.replace(FUNCTION, 'var()').split(',');
  return layers.every((layer) => {
    const words = layer.trim().split(/\s+/);
    const lengths = words.filter((word) => LENGTH.test(word)).length;
    const others = words.filter((word) => !LENGTH.test(word) && word.toLowerCase() !== 'inset');
    return lengths >= 2 && lengths <= 4 && words.length > 2 && others.length <= 2 && others.every(isCssColor);
  });
}
