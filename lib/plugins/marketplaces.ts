/*
 * Keeps the list of plugin catalogues, reads them over https and installs plugins from them. An
 * address goes from the settings through `fetchPluginMarketplace`, which turns foreign JSON into
 * checked entries by way of `pluginOf` and `configKeyOf`. An installation reads the catalogue
 * anew, downloads the entry's archive into a temporary folder and hands it to
 * `installPluginFromZip`. Catalogues and archives both go through `get`, which checks the address
 * before the request and after redirects, and sets a time limit. Callers can pass their own HTTP
 * client.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Settings } from '../../common/account/settings.ts';
import type {
  MarketplaceConfigKey,
  MarketplacePlugin,
  PluginInstallation,
  PluginMarketplace,
  PluginMarketplaces,
  PluginReplacement,
} from '../../common/extensions/plugins.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import type { HttpClient } from '../account/control-plane.ts';
import { inTemporaryFolder } from '../files/folders.ts';
import { readUpTo } from '../files/limited-body.ts';
import { readSettings, updateSettings } from '../settings/settings-store.ts';
import { isPlainName } from './archive-install.ts';
import { isNewer } from './extension-version.ts';
import { installPluginFromZip } from './plugin-install.ts';
import { findPlugin } from './plugin-registry.ts';
import { MAX_ARCHIVE_BYTES } from './secure-archive.ts';

export const DEFAULT_PLUGIN_MARKETPLACE_URL = 'https://corvalen.app/marketplace/plugins.json';

const MAX_CATALOGUE_BYTES = 5 * 1024 * 1024;
const CATALOGUE_LIMIT_MS = 30_000;
const DOWNLOAD_LIMIT_MS = 10 * 60_000;
const CONFIG_TYPES = ['string', 'password', 'number', 'boolean'] as const;

/** The catalogues in effect, the built-in one first. */
export async function getPluginMarketplaceUrls(): Promise<string[]> {
  return urlsIn(await readSettings());
}

/**
 * Settings may hold anything here: what is no list counts as empty, and the entries are turned
 * into text. https is not checked, so that a bad saved address still shows up in the list with its
 * error.
 */
const urlsIn = ({ pluginMarketplaceUrls: saved }: Settings) => withDefault(listOf(saved).map(String));

/**
 * Refuses the whole list for one address that is not https. `base` is the list that was changed: what others have
 * added or removed since then stays as they left it, so that nothing can clash. Answers the list as it was saved.
 */
export async function setPluginMarketplaceUrls(urls: string[], base?: string[]): Promise<string[]> {
  // The change is worked out inside the update, from the settings as they are then, and not from a
  // copy read earlier.
  const settings = await updateSettings((current) => {
    const wanted = base ? withChange(urlsIn(current), base, urls) : urls;
    return { pluginMarketplaceUrls: [...new Set(withDefault(wanted).map(httpsAddress))] };
  });
  return urlsIn(settings);
}

/**
 * Applies the step from `before` to `after` to the list as it is `now`. With now [b, c], before
 * [a, b] and after [a, b, d] the result is [b, c, d]: `a` was removed by others and stays away,
 * `c` is kept, `d` is added.
 */
function withChange(now: string[], before: string[], after: string[]): string[] {
  // An address goes only if the caller saw it and left it out. One that was not in `before` can't
  // have been removed on purpose.
  const kept = now.filter((url) => after.includes(url) || !before.includes(url));
  return [...kept, ...after.filter((url) => !before.includes(url))];
}

/** Lists every catalogue; one that fails says why in its place. */
export async function listPluginMarketplaces(http: HttpClient = globalThis): Promise<PluginMarketplaces> {
  const urls = await getPluginMarketplaceUrls();
  // The error is caught per address, so `Promise.all` doesn't reject for one bad catalogue, and
  // the results keep the order of `urls`.
  const marketplaces = urls.map((url) =>
    fetchPluginMarketplace(url, http).catch((error: Error) => ({
      sourceUrl: url,
      name: hostOf(url),
      plugins: [],
      error: error.message,
    })),
  );
  return { urls, marketplaces: await Promise.all(marketplaces) };
}

/**
 * The caller names a catalogue and an id but no download address: that is taken from the catalogue
 * as it reads now. The answer is a question if the installation needs consent, and `consent` then
 * carries the yes to it.
 */
export async function installPluginFromMarketplace(
  { sourceUrl, pluginId, consent }: { sourceUrl: string; pluginId: string; consent?: string },
  http: HttpClient = globalThis,
): Promise<PluginInstallation | PluginReplacement> {
  const { sourceUrl: catalogue, plugins } = await fetchPluginMarketplace(sourceUrl, http);
  const plugin = plugins.find(({ id }) => id === pluginId);
  if (!plugin) throw new Error(`Marketplace does not contain plugin "${pluginId}".`);
  const response = await get(plugin.downloadUrl, DOWNLOAD_LIMIT_MS, http);
  if (!response.ok) throw new Error(`Download failed with ${response.status} ${response.statusText}`);
  return inTemporaryFolder('ds-marketplace-plugin-', async (folder) => {
    // The id can serve as a file name because `pluginOf` lets plain names through and drops
    // entries such as "..", or "a/b".
    const archive = join(folder, `${plugin.id}.zip`);
    // The body is written as it arrives and not gathered in memory. An archive over the limit
    // makes the generator throw, which ends the writing before the installation begins.
    await writeFile(archive, upToLimit(response));
    // The offer records where the plugin came from, with the catalogue's address in its parsed
    // form, so that two spellings of it count as one.
    return installPluginFromZip(archive, { offer: { catalogue, id: plugin.id }, consent });
  });
}

async function fetchPluginMarketplace(address: string, http: HttpClient): Promise<PluginMarketplace> {
  const sourceUrl = httpsAddress(address);
  const response = await get(sourceUrl, CATALOGUE_LIMIT_MS, http);
  if (!response.ok) throw new Error(`Marketplace returned ${response.status} ${response.statusText}`);
  const text = await readUpTo(MAX_CATALOGUE_BYTES, response);
  if (text === null) throw new Error('The catalogue is larger than 5 MB, so it was not read.');
  const catalogue: unknown = JSON.parse(text.toString());
  if (!isRecord(catalogue) || !Array.isArray(catalogue.plugins)) {
    throw new Error('Marketplace JSON must include a plugins array.');
  }
  // Entries that can't be used vanish here without an error, so one broken entry doesn't cost the
  // user the whole catalogue.
  const plugins = catalogue.plugins.flatMap((entry) => pluginOf(entry, sourceUrl));
  return {
    sourceUrl,
    name: filledText(catalogue.name) ?? hostOf(sourceUrl),
    ...texts(catalogue, ['generatedAt']),
    count: typeof catalogue.count === 'number' ? catalogue.count : plugins.length,
    plugins,
  };
}

/**
 * Answers a list of one entry or none, to suit `flatMap`. Id, name and download address are
 * required; other fields are left out if they don't fit.
 */
function pluginOf(entry: unknown, sourceUrl: string): MarketplacePlugin[] {
  if (!isRecord(entry)) return [];
  const [id, name, download] = [entry.id, entry.name, entry.downloadUrl].map((value) => filledText(value)?.trim());
  if (!id || !name || !download || !isPlainName(id)) return [];
  const agents = listOf(entry.agents).map(String).filter(Boolean);
  const configKeys = listOf(entry.configKeys).flatMap(configKeyOf);
  const installed = findPlugin(id)?.manifest;
  return [
    {
      id,
      name,
      ...texts(entry, ['version', 'description', 'archetype', 'repoUrl']),
      ...(agents.length > 0 && { agents }),
      ...(configKeys.length > 0 && { configKeys }),
      downloadUrl: new URL(download, sourceUrl).href,
      installed: installed !== undefined,
      ...(installed?.version !== undefined && { installedVersion: installed.version }),
      ...(isNewer(filledText(entry.version), installed?.version) && { isUpdate: true }),
    },
  ];
}

function configKeyOf(entry: unknown): MarketplaceConfigKey[] {
  const key = isRecord(entry) && filledText(entry.key)?.trim();
  if (!key) return [];
  // An unknown type is left out and the key stays. The two flags below need a real `true`; a text
  // such as "yes" counts as false.
  const type = CONFIG_TYPES.find((known) => known === entry.type);
  return [
    {
      key,
      ...texts(entry, ['label']),
      ...(type && { type }),
      required: entry.required === true,
      secret: entry.secret === true,
    },
  ];
}

/**
 * Matches the beginning of a code, so ECONN covers both ECONNREFUSED and ECONNRESET.
 */
const NO_CONNECTION = /^(ENOTFOUND|EAI_AGAIN|ECONN|ETIMEDOUT|ENET|EHOST|UND_ERR_CONNECT)/;

/** What is fetched here gets run: nobody on the way may have changed it. */
async function get(address: string, limitMs: number, http: HttpClient): Promise<Response> {
  // Checked before anything is sent. `fetch` follows redirects by itself, so the answer's own
  // address needs a second check; a response that has none is judged by the address asked for.
  refuseInsecure(address);
  // The signal goes on counting while the body is read, so the limit covers the whole download and
  // not just the first answer.
  const response = await http.fetch(address, { signal: AbortSignal.timeout(limitMs) }).catch((error: Error) => {
    // It says only that it failed; what went wrong is the cause.
    const cause: Error & { code?: unknown } = error.cause instanceof Error ? error.cause : error;
    // The signal's timeout is told by its name, failures of the network by their code. Both get
    // the same words, with the real error kept as `cause`.
    if (cause.name === 'TimeoutError' || NO_CONNECTION.test(String(cause.code))) {
      throw new Error(`${new URL(address).host} can't be reached. Check your connection, then try again.`, { cause });
    }
    throw cause.message ? cause : error;
  });
  // After redirects.
  refuseInsecure(response.url || address);
  return response;
}

function refuseInsecure(address: string): void {
  if (new URL(address).protocol !== 'https:') {
    throw new Error(`Plugins are only fetched over https, and this address is not: ${address}`);
  }
}

async function* upToLimit({ body }: Response): AsyncGenerator<Uint8Array> {
  let size = 0;
  // The size is checked before a chunk is passed on, so no more than the limit reaches the disk. A
  // response without a body yields nothing.
  for await (const chunk of body ?? []) {
    size += chunk.length;
    if (size > MAX_ARCHIVE_BYTES) throw new Error('The download is larger than any plugin may be.');
    yield chunk;
  }
}

/** In the form that the address parser gives it. */
function httpsAddress(text: string): string {
  // Throws "Invalid URL" by itself for text that is no address, such as "plugins".
  const { protocol, href } = new URL(text);
  if (protocol !== 'https:') throw new Error('Marketplace URL must use https.');
  return href;
}

function hostOf(address: string): string {
  // `URL.parse` answers null where `new URL` would throw. This also names catalogues whose address
  // is the very thing that failed, so it falls back to the text as given.
  return URL.parse(address)?.host || address;
}

function withDefault(urls: string[]): string[] {
  // A `Set` keeps the first place of a duplicate, so the built-in address stays in front even if
  // the list names it again.
  return [...new Set([DEFAULT_PLUGIN_MARKETPLACE_URL, ...urls.map((url) => url.trim()).filter(Boolean)])];
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The given fields that hold text. */
function texts<Field extends string>(given: Record<string, unknown>, fields: Field[]): Partial<Record<Field, string>> {
  const found = fields.filter((name) => typeof given[name] === 'string').map((name) => [name, given[name]]);
  return Object.fromEntries(found) as Partial<Record<Field, string>>;
}
