/*
 * Runs visual tests, queries the DOM and installs the Playwright browser through single calls. The
 * installer's output comes separately, over the `browser-install` stream, until the listener is
 * taken off with the returned function.
 */
import { visualTests } from '../../common/contract/visual-tests.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import { client } from './client.ts';
import { getBridge } from './shell.ts';

export const runVisualTest = client(visualTests.runVisualTest);
export const queryDom = client(visualTests.queryDom);
export const getPlaywrightBrowserStatus = client(visualTests.getPlaywrightBrowserStatus);
export const installPlaywrightBrowser = client(visualTests.installPlaywrightBrowser);

/** What the installer says, in pieces of any length. */
export function onBrowserInstall(listener: (text: string) => void): Unsubscribe {
  return getBridge().onStream('browser-install', listener);
}
