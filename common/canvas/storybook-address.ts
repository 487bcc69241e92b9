import { conventionText, type PlatformConventions } from '../platforms/platform-conventions.ts';
import { withoutTrailingSlashes } from '../text/web-addresses.ts';

export const DEFAULT_STORYBOOK_PORT = 6006;
export const DEFAULT_STORYBOOK_URL = `http://localhost:${DEFAULT_STORYBOOK_PORT}`;

/** Where a platform's Storybook is served and loaded from. */
export function storybookBaseUrl(conventions: PlatformConventions): string {
  return conventionText(conventions, 'storybook', 'baseUrl')?.trim() ?? DEFAULT_STORYBOOK_URL;
}

/**
 * What the pages of a Storybook are looked up under: `${storybookRoot(baseUrl)}/index.json`. People write the address
 * with or without a "/" at its end. Anything but a web address gives the default one, as it does for the port.
 */
export function storybookRoot(baseUrl: string): string {
  return /^https?:\/\//i.test(baseUrl) && URL.canParse(baseUrl)
    ? withoutTrailingSlashes(baseUrl)
    : DEFAULT_STORYBOOK_URL;
}

export function storybookPort(conventions: PlatformConventions): number {
  return portFromUrl(storybookBaseUrl(conventions));
}

/** Nobody has chosen a port or a command: the studio may take another one where the usual port is taken. */
export function mayMoveStorybook(conventions: PlatformConventions): boolean {
  const isUsual = withoutTrailingSlashes(storybookBaseUrl(conventions)) === DEFAULT_STORYBOOK_URL;
  return isUsual && conventionText(conventions, 'storybook', 'startCommand') === null;
}

/** The default port for an address that names none or a port that can't be. */
export function portFromUrl(address: string): number {
  if (!URL.canParse(address)) return DEFAULT_STORYBOOK_PORT;
  const { port, protocol } = new URL(address);
  if (port) return Number(port) || DEFAULT_STORYBOOK_PORT;
  return { 'https:': 443, 'http:': 80 }[protocol] ?? DEFAULT_STORYBOOK_PORT;
}
