import { portFromUrl } from '../../common/canvas/storybook-address.ts';
import { plainText } from './terminal-text.ts';

/** As much of the earlier output is kept as a line of the banner takes with all its colours. */
const KEPT_CHARS = 2000;
/** For the rest of an address whose end hasn't been read. */
const REST_MS = 200;

/**
 * Reads what Storybook prints until it names the address that it serves, and tells the port there: null when the
 * text names none. A banner may come in several pieces.
 */
export function watchBanner(tell: (port: number | null) => void): (chunk: string) => void {
  let tail = '';
  let isTold = false;
  let rest: NodeJS.Timeout | undefined;
  return (chunk) => {
    if (isTold) return;
    clearTimeout(rest);
    const text = tail + chunk;
    tail = text.slice(-KEPT_CHARS);
    const banner = /Local:\s+(http\S*)(\s?)/i.exec(plainText(text));
    if (!banner) return;
    const [, address = '', end] = banner;
    const finish = () => {
      isTold = true;
      tell(URL.canParse(address) ? portFromUrl(address) : null);
    };
    if (end) finish();
    else rest = setTimeout(finish, REST_MS);
  };
}
