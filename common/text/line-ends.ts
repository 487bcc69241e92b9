/**
 * A text with the line ends of the file that it changes. Models write bare line feeds, and in a file that has those of
 * Windows throughout, none of its lines would be the same any more.
 */
export function inLineEndsOf(file: string | null, text: string): string {
  const isWindows = file?.includes('\r\n') && !BARE_LINE_FEED.test(file);
  return isWindows ? text.replace(/\r?\n/g, '\r\n') : text;
}

/** As git keeps texts, and as teammates get them. */
export function withLineFeeds(text: string): string {
  return text.replaceAll('\r\n', '\n');
}

const BARE_LINE_FEED = /(?<!\r)\n/;
