import { withCssOpacity } from '../../../common/tokens/css-color.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { mapTokens } from '../../../common/tokens/typed-tokens.ts';

/**
 * Style Dictionary reads the colour "rgb(0 0 0 / 40%)" as opaque black and may read one where there are only channels, takes the commas inside of a function for those of a
 * list of fonts, and keeps only the first of several durations. In a form that it doesn't know it passes a value on as it
 * is, whatever a library's own configuration says. Documents without such values stay the same objects.
 */
export function asRead(layers: TokenLayers): TokenLayers {
  return mapTokens(layers, (original, { type }) => {
    const token = withOpacities(original);
    const { $value } = token;
    if (typeof $value !== 'string') return token;
    const isMisread = (type === 'duration' && /[(,]/.test($value)) || (type === 'fontFamily' && /[\w-]\(/.test($value));
    if (isMisread) return { ...token, $type: 'string' };
    if (type !== 'color' || !/[\s,(]/.test($value) || PLAIN_COLOR.test($value)) return token;
    return { ...token, $value: $value.replace(/[\s,(](?=[\d.+-])/g, `$&${UNREADABLE}`) };
  });
}

/** Also in the parts of a shadow. */
function withOpacities(token: TokenLeaf): TokenLeaf {
  const text = JSON.stringify(token.$value);
  const inCss = withCssOpacity(text);
  return inCss === text ? token : { ...token, $value: JSON.parse(inCss) };
}

/** Those it reads right: three numbers, and a fourth only behind commas and an "a". */
const PLAIN_COLOR = /^(rgb|hsl)a?\(\s*[\d.]+(\s*[,\s]\s*[\d.]+%?){2}\s*((?<=a\(.*),\s*[\d.]+\s*)?\)$/i;

/** A comment, which browsers pass over. The libraries' usual configuration takes it out again. */
const UNREADABLE = '/**/';
