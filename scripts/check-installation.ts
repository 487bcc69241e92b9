/**
 * The road of a new user: from the archive that is handed out to a component on the canvas, in an account without
 * Node.js, npm and git. Then the same in a company's network, whose proxy has a certificate authority of its own, and
 * on to the next version. Takes a few minutes: `npm run check:installation [-- home company]`. Screenshots go to
 * test-results/.
 */
import { execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { dialogOf, NewUser } from '../e2e/harness/new-user.ts';
import { freePort } from '../e2e/harness/ports.ts';
import { VirtualDesktop } from '../e2e/harness/virtual-desktop.ts';
import { runtimeFolder, runtimeLayout } from '../lib/process/node-paths.ts';
import { releaseFeed } from '../stand-ins/release-feed.ts';
import { writeInstallationArchive } from './installation-archive.ts';
import {
  ensureBrowser,
  ensureInterface,
  ensureNodeRuntime,
  ensureProxy,
  ensureVirtualDesktop,
  root,
} from './prepare.ts';
import { publicHalf, publishRelease, signingKey } from './publish-release.ts';
import { writeInstallation, writeReleaseFolder } from './release-folder.ts';

/**
 * Goes into the settings of both releases and into the proxy's mapping, and has to be the same in
 * all of them. Names under `.test` are reserved and lead nowhere in public DNS, so only the proxy
 * can answer here.
 */
const FEED = 'https://releases.corvalen.test/';
const [FIRST, NEXT] = ['1.0.0', '1.1.0'];
/** What the studio asks for, with its npm and its Storybook. Anything else would be the browser's own doing. */
const OWN_HOSTS = /^(([\w-]+\.)*corvalen\.app|storybook\.js\.org)$/;

ensureBrowser();
ensureVirtualDesktop();
ensureNodeRuntime();
await ensureInterface();
/**
 * The name has spaces, brackets, an apostrophe and an accented letter, and all the paths below
 * pass through it. A command that quotes its arguments badly fails here.
 */
const folder = mkdtempSync(join(tmpdir(), "corvalen-installation (d'Été) "));
const results = join(root, 'test-results');
mkdirSync(results, { recursive: true });
/**
 * A stack: whatever is started adds its own ending, and `end` runs them from last to first. The
 * folder is entered first and so goes last, when nothing uses it any more.
 */
const closing: (() => unknown)[] = [() => rmSync(folder, { recursive: true, force: true })];
const startedAt = Date.now();
const say = (text: string) => console.log(`${((Date.now() - startedAt) / 1000).toFixed(1).padStart(6)} s  ${text}`);

// `once` takes the handler away after its first call, so a second Ctrl+C stops the process at
// once, even if an ending hangs.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, end);

try {
  const desktop = await VirtualDesktop.start((close) => closing.push(close));
  if (!desktop) throw new Error('This needs Xvfb, openbox and xwininfo.');
  const key = signingKey(join(folder, 'key.pem'));
  const archive = await makeArchive(key);
  const asked = process.argv.slice(2);
  // Functions, so that the proxy and the newer release are made only when the company's road is
  // really taken.
  const roads = { home: () => ({}), company: () => enterCompany(key) };
  for (const [name, enter] of Object.entries(roads)) {
    if (asked.length > 0 && !asked.includes(name)) continue;
    say(`${name} …`);
    const place = join(folder, name);
    mkdirSync(place);
    execFileSync('tar', ['-xzf', archive, '-C', place]);
    const user = new NewUser(place, { DISPLAY: desktop.display, ...(await enter()) });
    // `quit` is also called at the end of each round, so it has to bear a second call.
    closing.push(() => user.quit());
    const launcher = join(place, 'Corvalen', 'corvalen');
    const page = await user.start(launcher);
    // The picture is taken after a failed walk too, and before the studio quits, while the page
    // still exists.
    await walk(page, user.home).finally(() => page.screenshot({ path: join(results, `installation-${name}.png`) }));
    // Only the company's proxy answers for the feed with a newer release; at home there would be
    // nothing to wait for.
    if (name === 'company') await update(user, launcher);
    await user.quit();
  }
} catch (error) {
  // Sets the code instead of exiting, because `end` still has to stop the processes and remove the
  // folder.
  console.error((error as Error).message);
  process.exitCode = 1;
}
await end();

/**
 * Emptying the list first means that a signal during the clean-up runs nothing twice.
 * `process.exit()` without a number uses `process.exitCode`, which an ending may still have set,
 * as the one that judges the hosts does.
 */
async function end(): Promise<void> {
  for (const close of closing.splice(0).reverse()) await close();
  process.exit();
}

/**
 * The version's folder has to lie inside the installation before that is packed. The public half
 * of the key goes in here, and the same key is later handed to `publishRelease` for the next
 * version.
 */
async function makeArchive(key: string): Promise<string> {
  const installation = join(folder, 'release', 'Corvalen');
  writeInstallation(installation, FIRST);
  const settings = { version: FIRST, feed: FEED, publicKey: publicHalf(key) };
  writeReleaseFolder(root, join(installation, 'versions', FIRST), settings);
  const archive = await writeInstallationArchive(installation, FIRST);
  say('archive made');
  return archive;
}

/** From the first screen to the first component. */
async function walk(page: Page, home: string): Promise<void> {
  page.setDefaultTimeout(60_000);
  // Without a timeout of its own, a click waits up to the 60 seconds set above for its button to
  // appear and become enabled.
  const press = (name: string | RegExp, timeout?: number) =>
    page.getByRole('button', { name, exact: true }).click(timeout ? { timeout } : {});
  // An update that is ready, or that can't be asked for, says so in the corner, over whatever lies there.
  const later = page.getByRole('button', { name: /^(Later|Dismiss)$/ });
  await page.addLocatorHandler(later, () => later.click());
  await press('I agree');
  await press('Skip for now');
  await press(/^New Project/);
  // The keyboard types into whatever has the focus, so the name would get lost if the field did
  // not have it yet.
  await page.locator('input:focus').waitFor();
  await page.keyboard.type('Harbour');
  await page.keyboard.press('Enter');
  for (let step = 0; step < 3; step += 1) await press('Continue');
  await page.getByRole('checkbox').first().check();
  await press('Continue');
  await press('Choose location & create');
  const dialog = await dialogOf(page);
  await dialog.fill('[aria-label=Folder]', home);
  await dialog.press('[aria-label=Folder]', 'Enter');
  await dialog.click('button:text("Choose")');
  say('project is being created');
  // Creating the project includes long work, hence ten minutes for this one button.
  await press('Continue', 600_000);
  say('project created');
  // The tour begins by itself.
  await page.getByText('Welcome to Corvalen').waitFor();
  await page.keyboard.press('Escape');
  await press('No thanks');
  await page.getByRole('tab', { name: 'Components' }).click();
  await page.getByRole('treeitem', { name: 'Button', exact: true }).click();
  const canvas = page.frameLocator('[title="Component canvas"]');
  // The component lies in a frame of its own, which a search in the page itself would not enter.
  await canvas.getByRole('button').first().waitFor({ timeout: 180_000 });
  say('a component is on the canvas');
}

/** Answers the environment of a machine in there. Its proxy answers for the release feed, with a newer release. */
async function enterCompany(key: string): Promise<NodeJS.ProcessEnv> {
  ensureProxy();
  const release = join(folder, 'next');
  // Same feed and same key as in the archive, only the version is higher.
  writeReleaseFolder(root, release, { version: NEXT, feed: FEED, publicKey: publicHalf(key) });
  await publishRelease(release, join(folder, 'feed'), key, { version: NEXT });
  const feed = await releaseFeed(join(folder, 'feed')).start();
  closing.push(() => feed.stop());

  const [port, authority] = [await freePort(), join(folder, 'authority')];
  // With the lazy strategy the proxy connects to a server only when it must, so the feed's name
  // need not resolve. The first character of the mapping, "|", separates pattern and replacement.
  const proxy = spawn('mitmdump', [
    ...['--listen-host', '127.0.0.1', '--listen-port', String(port), '--flow-detail', '1'],
    ...['--set', `confdir=${authority}`, '--set', 'connection_strategy=lazy'],
    ...['--set', 'ssl_verify_upstream_trusted_ca=/etc/ssl/certs/ca-certificates.crt'],
    ...['--map-remote', `|${FEED}|${feed.address}/`],
  ]);
  closing.push(() => proxy.kill());
  const { node, npm } = runtimeLayout(runtimeFolder(join(root, 'resources')));
  // Only HOME is passed, and it points to the temporary folder, which keeps this user's own
  // `.npmrc` out of the answer.
  const registry = execFileSync(node, [npm, 'config', 'get', 'registry'], { encoding: 'utf8', env: { HOME: folder } });
  const hosts = new Set<string>();
  proxy.stdout.on('data', (text) => {
    for (const [, host = ''] of String(text).matchAll(/ (?:GET|POST|PUT|HEAD) https?:\/\/([\w.:-]+)/g)) hosts.add(host);
  });
  // Entered after the proxy's ending and before the user's, so it runs when the studio has quit
  // and the proxy still lives.
  closing.push(() => {
    const named = [feed.address, registry].map((address) => new URL(address).host);
    const others = [...hosts].filter((host) => !OWN_HOSTS.test(host) && !named.includes(host));
    say(`asked for over the proxy: ${[...hosts].join(', ')}`);
    // An empty set fails as well: it means that the studio went past the proxy.
    if (hosts.size > 0 && others.length === 0) return;
    console.error(`Not the studio's own requests: ${others.join(', ') || 'there were none at all'}`);
    process.exitCode = 1;
  });
  const certificate = join(authority, 'mitmproxy-ca-cert.pem');
  // The proxy writes its authority when it first starts, and the studio can't be given the
  // certificate before that.
  while (!existsSync(certificate)) await wait(100);
  const address = `http://127.0.0.1:${port}`;
  // The system's certificates, for this user: the proxy's authority and no other.
  return { HTTPS_PROXY: address, HTTP_PROXY: address, SSL_CERT_FILE: certificate, SSL_CERT_DIR: authority };
}

async function update(user: NewUser, launcher: string): Promise<void> {
  // Versions lie side by side next to the launcher, so the download shows as a new folder while
  // 1.0.0 is still running.
  while (!existsSync(join(launcher, '..', 'versions', NEXT))) await wait(500);
  await user.quit();
  say(`Corvalen ${NEXT} is downloaded`);
  // Starts through the same launcher as before and asks the running studio itself, since a folder
  // on the disk doesn't tell which version was chosen.
  const now = await (await user.start(launcher)).evaluate('loomDesk.invoke("getCurrentVersion")');
  if (now !== NEXT) throw new Error(`Version ${now} runs after the update.`);
  say(`updated to ${now}`);
}
