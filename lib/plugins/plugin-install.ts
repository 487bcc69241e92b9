import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type {
  DependencyInstallation,
  PluginIdentity,
  PluginInstallation,
  PluginReplacement,
} from '../../common/extensions/plugins.ts';
import { isFolder } from '../files/folders.ts';
import { rm } from '../files/held-files.ts';
import { isFile } from '../process/search-path.ts';
import { execNpm } from '../process/spawn-utils.ts';
import { type Installable, installArchive, Unasked } from './archive-install.ts';
import { adoptPlugin, listPlugins, startPlugin } from './installed-plugins.ts';
import { type PluginManifest, readManifest } from './plugin-manifest.ts';
import {
  type CatalogueOffer,
  keptFiles,
  noteOrigin,
  type PluginOrigin,
  readOrigin,
  takeAlong,
} from './plugin-origin.ts';
import {
  disconnectPlugin,
  findPlugin,
  forgetSettings,
  hasSettings,
  pluginsFolder,
  requirePlugin,
} from './plugin-registry.ts';

const NPM_LIMIT_MS = 180_000;
const NPM_MAX_OUTPUT = 5 * 1024 * 1024;

export interface InstallChoice {
  /** The catalogue's entry that the archive belongs to; none for an archive from the disk. */
  offer?: CatalogueOffer;
  /** The user's yes to a replacement, as the question asked for it. */
  consent?: string;
}

const PLUGINS: Omit<Installable<PluginManifest>, 'home'> = {
  kind: 'plugin',
  read: readManifest,
  refusal: 'Zip does not contain a valid plugin.json (with id, name, and server.command or aiProviders).',
};

/**
 * Installs a plugin, or an update in the place of its earlier version, which keeps its switch, its values and its own
 * files. Where the two may have nothing to do with each other, it answers with a question instead.
 */
export async function installPluginFromZip(
  archive: string,
  { offer, consent }: InstallChoice = {},
): Promise<PluginInstallation | PluginReplacement> {
  let undo = async () => {};
  let hadPackages = false;
  try {
    const manifest = await installArchive(archive, { ...PLUGINS, home: pluginsFolder() }, async (found, folders) => {
      const { arriving, earlier } = folders;
      const { isReplacing, isTrusted, isUpdate } = await judge(archive, found, earlier, { offer, consent });
      const running = findPlugin(found.id);
      undo = () => startAgain(found.id);
      if (running) await disconnectPlugin(running);
      if (isReplacing && !isTrusted) {
        const restore = await forgetSettings(found.id);
        undo = () => restore().then(() => startAgain(found.id));
      }
      const kept = isUpdate ? await keptFiles(earlier, arriving) : [];
      await noteOrigin(arriving, offer ?? null, kept);
      // Installing packages runs programs of theirs, which waits until the user trusts a plugin of somebody else.
      const wanted = isTrusted ? kept : kept.filter((file) => !file.startsWith('node_modules/'));
      hadPackages = isTrusted && isUpdate && (await needsPackagesOf(earlier, arriving));
      await takeAlong(wanted, earlier, arriving);
    });
    const { id, name } = manifest;
    const folder = join(pluginsFolder(), id);
    undo = async () => {};
    await adoptPlugin({ manifest, folder }, () => (hadPackages ? renewPackages(folder, name) : Promise.resolve(null)));
    return { installed: { id, name }, plugins: await listPlugins() };
  } catch (error) {
    if (error instanceof Unasked) return error.question;
    await undo();
    throw error;
  }
}

interface Judgement {
  isReplacing: boolean;
  /** It may have the earlier one's switch and values, secrets included. */
  isTrusted: boolean;
  /** As far as anybody knows, it is the same plugin. */
  isUpdate: boolean;
}

/** Fails with the question when the user has to be asked and hasn't agreed yet. */
async function judge(
  archive: string,
  found: PluginManifest,
  earlier: string,
  { offer, consent }: InstallChoice,
): Promise<Judgement> {
  const isGone = !(await lstat(earlier).catch(() => null));
  // The passwords of a plugin outlive its folder, and anybody's archive may carry its id.
  if (isGone && !(await hasSettings(found.id))) return { isReplacing: false, isTrusted: true, isUpdate: false };
  const origin = await readOrigin(earlier);
  const isFromDisk = offer === undefined;
  const isOwnEntry = !isFromDisk && [found.id, origin?.offer?.id].includes(offer.id);
  const isKnownUpdate = isOwnEntry && origin?.offer?.catalogue === offer.catalogue;
  const isTrusted = !isGone && (isFromDisk || isKnownUpdate);
  const judgement = { isReplacing: true, isTrusted, isUpdate: isTrusted || (!isGone && isOwnEntry && origin === null) };
  if (isKnownUpdate) return judgement;

  const replaces = identityOf(await readManifest(earlier), basename(earlier), origin);
  const by = { ...identityOf(found, found.id, null), catalogue: offer?.catalogue ?? null };
  const asked = await digestOf(archive, JSON.stringify([replaces, by]));
  if (consent === asked) return judgement;
  throw new Unasked<PluginReplacement>({
    replaces,
    by,
    ...(isGone && { isGone }),
    keepsSettings: isTrusted,
    keepsFiles: judgement.isUpdate,
    consent: asked,
    ...(offer === undefined && { path: archive }),
  });
}

function identityOf(manifest: PluginManifest | null, folder: string, origin: PluginOrigin | null): PluginIdentity {
  const { name = folder, version } = manifest ?? {};
  return {
    name,
    ...(version !== undefined && { version }),
    ...(origin && { catalogue: origin.offer?.catalogue ?? null }),
  };
}

async function digestOf(file: string, context: string): Promise<string> {
  const hash = createHash('sha256').update(context);
  for await (const chunk of createReadStream(file)) hash.update(chunk);
  return hash.digest('hex');
}

async function needsPackagesOf(earlier: string, arriving: string): Promise<boolean> {
  const [had, brings] = await Promise.all([earlier, arriving].map((folder) => isFolder(join(folder, 'node_modules'))));
  return had === true && brings === false;
}

/** Answers why it failed. The packages of another version are gone then, so that the plugin's card offers to install. */
async function renewPackages(folder: string, name: string): Promise<string | null> {
  if (!isFile(join(folder, 'package.json'))) return null;
  try {
    await runNpm(folder, name);
    return null;
  } catch (error) {
    await rm(join(folder, 'node_modules'), { recursive: true, force: true });
    return (error as Error).message;
  }
}

/** Runs npm in the plugin's folder, with its server at rest. */
export async function installPluginDependencies(id: string): Promise<DependencyInstallation> {
  const plugin = requirePlugin(id);
  const { manifest, folder } = plugin;
  if (!isFile(join(folder, 'package.json'))) throw new Error(`Plugin "${id}" does not include a package.json.`);
  await disconnectPlugin(plugin);
  try {
    const { stdout, stderr } = await runNpm(folder, manifest.name);
    await startAgain(id);
    return { plugins: await listPlugins(), ...(stdout && { stdout }), ...(stderr && { stderr }) };
  } catch (error) {
    await startAgain(id);
    throw error;
  }
}

async function runNpm(folder: string, name: string) {
  try {
    return await execNpm(['install', '--include=optional'], {
      cwd: folder,
      timeout: NPM_LIMIT_MS,
      maxBuffer: NPM_MAX_OUTPUT,
      env: { ...process.env, FORCE_COLOR: '0' },
    });
  } catch (error) {
    throw new Error(`npm install failed for "${name}": ${(error as Error).message}`);
  }
}

/** The plugin of that id as it is now: the folder may have been read again meanwhile. */
async function startAgain(id: string): Promise<void> {
  const plugin = findPlugin(id);
  if (plugin?.enabled) await startPlugin(plugin);
}
