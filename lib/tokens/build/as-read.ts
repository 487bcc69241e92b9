import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { mapTokens } from '../../../common/tokens/typed-tokens.ts';

/**
 * Style Dictionary reads the colour "rgb(0 0 0 / 40%)" as opaque black, and takes the commas inside of a function for those
 * of a list of fonts. In a form that it doesn't know it passes a value on as it is, whatever a library's own configuration
 * says. Documents without such values stay the same objects.
 */
export function asRead(layers: TokenLayers): TokenLayers {
  return mapTokens(layers, (token, { type }) => {
    const { $value } = token;
    if (typeof $value !== 'string' || !$value.includes('(')) return token;
    if (type === 'fontFamily' || type === 'duration') return { ...token, $type: 'string' };
    if (type !== 'color' || PLAIN_COLOR.test($value)) return token;
    return { ...token, $value: $value.replace(/[\s,(](?=[\d.+-])/g, `$&${UNREADABLE}`) };
  });
}

/** Three numbers, with commas also a fourth: those it reads right. */
const PLAIN_COLOR = /^(rgb|hsl)a?\(\s*[\d.]+(\s*[,\s]\s*[\d.]+%?){2}\s*(,\s*[\d.]+\s*)?\)$/i;

/** A comment, which browsers pass over. The libraries' usual configuration takes it out again. */
const UNREADABLE = '/**/';
