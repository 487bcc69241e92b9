import {
  isValidCustomElementPrefix,
  normalizeCustomElementPrefix,
} from '../../common/platforms/custom-element-prefix.ts';

/**
 * The text of a `platform.yml` with the prefix set and every other byte kept. Comes back unchanged for a prefix that
 * isn't valid and for a platform without the key: that is how it says that it has no custom elements.
 */
export function applyCustomElementPrefix(text: string, prefix: string): string {
  if (!isValidCustomElementPrefix(prefix)) return text;
  return text.replace(/^([ \t]*customElementPrefix:)([ \t]*)[^\r\n]*/m, (_, key: string, gap: string) => {
    return `${key}${gap || ' '}"${normalizeCustomElementPrefix(prefix)}-"`;
  });
}
