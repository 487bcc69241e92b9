/** Makes the picture in the README: the sample project, with a component inspected on the canvas. */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { openDesktopShell, pageOf } from '../desktop/shell.ts';
import { ensureBrowser, ensureNodeRuntime, root } from './prepare.ts';
import { openSampleStudio } from './sample-studio.ts';

const home = join(root, 'build', 'screenshot');

ensureBrowser();
ensureNodeRuntime();
// `openSampleStudio` makes the sample only where its folder is missing, so emptying this one gives
// each picture a newly made project.
rmSync(home, { recursive: true, force: true });
await openSampleStudio(home);
const sharpBrowser = join(home, 'browser');
/**
 * Stands in for the browser and passes every argument on. At a scale factor of 2, a stretch of 100
 * CSS pixels fills 200 pixels of the picture.
 */
const start = `exec '${browserOrExplain()}' --force-device-scale-factor=2 "$@"`;
writeFileSync(sharpBrowser, `#!/bin/sh\n${start}\n`, { mode: 0o755 });
process.env.CORVALEN_BROWSER = sharpBrowser;

// Only now: what they read of the environment is set.
const { applicationFolders } = await import('../main/folders.ts');
const { startApplication } = await import('../main/start.ts');
const shell = await openDesktopShell({
  name: 'Corvalen',
  version: '1.0.0',
  isPackaged: false,
  interfaceFolder: join(root, 'dist'),
  developmentAddress: process.env.CORVALEN_DEV_URL as string,
  folders: applicationFolders(),
  headless: true,
});
const { window, quit } = await startApplication(shell);
const page = pageOf(window);
page.setDefaultTimeout(120_000);
/**
 * The name has to match in full, so “Card” doesn't press a button with a longer name. Where
 * several match, the last in document order is taken.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
try {
  await page.getByText('Welcome to Corvalen').waitFor();
  await page.keyboard.press('Escape');
  await press('No thanks');
  await page.getByRole('treeitem', { name: 'Card', exact: true }).click();
  const canvas = page.locator('[title="Component canvas"]');
  const title = canvas.contentFrame().getByRole('heading').first();
  await title.waitFor();
  await press('Dismiss');
  await press('Inspect');
  await title.click();
  // Whatever lay under the pointer last would be measured.
  await canvas.hover({ position: { x: 650, y: 600 } });
  // From the title to the component that it belongs to.
  await press('Card');
  // Both waits hold the capture back until the measured gap and the branch's state have been
  // drawn.
  await canvas.contentFrame().getByText('card.gap').first().waitFor();
  await page.getByRole('button', { name: 'main Live' }).waitFor();
  // Playwright's own screenshots are PNG or JPEG, so WebP is asked of Chromium's protocol, which
  // answers in base64.
  const session = await page.context().newCDPSession(page);
  const { data } = await session.send('Page.captureScreenshot', { format: 'webp', quality: 80 });
  writeFileSync(join(root, 'screenshot.webp'), data, 'base64');
} finally {
  await quit();
}
// The Vite server that `openSampleStudio` opened still listens and would keep the process alive.
process.exit();
