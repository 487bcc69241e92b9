/** Names of its devices, with any ending. */
const DEVICE = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[0-9¹²³])\s*(\.|$)/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: Windows refuses them too.
const REFUSED = /[<>:"|?*\\\u0000-\u001f]/;

/**
 * Whether Windows can have a file at a path, written with "/". What it can't hold it doesn't always refuse: "a:b" becomes
 * a hidden part of "a", and "a." becomes "a".
 */
export function fitsWindows(path: string): boolean {
  return path.split('/').every((name) => !REFUSED.test(name) && !DEVICE.test(name) && !/[. ]$/.test(name));
}
