/*
 * Reads, writes and lists a project's files and puts fetched images among them, by paths relative
 * to the active platform's file root. A path becomes a place on the disk in one of two ways:
 * `readable` also accepts files of skills, while `locateFile` refuses these and folders. Both rest
 * on `activePlatform`, which keeps the file root inside the project, and on `locate`, which keeps
 * the path inside the file root. Writes ask for consent where it is needed after these checks and
 * before anything is saved.
 */
import { readdir, readFile } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { contentRefusal, writeRefusal } from '../../common/project/file-rule.ts';
import type { DirectoryListing, FetchedImage } from '../../common/project/project-files.ts';
import type { Saved } from '../../common/values/saved.ts';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { isFolder } from '../files/folders.ts';
import { portableRelative } from '../files/portable-path.ts';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';
import { saveText } from '../files/save-texts.ts';
import { approvesMore, isComponentRecord } from '../layout/conformance-record.ts';
import { getActivePlatformContext, type PlatformContext, requireActivePlatform } from '../layout/platform-context.ts';
import { requireConsent, requireConsentToTexts } from '../permissions/change-consent.ts';
import { requireReadable, requireWritable } from '../permissions/file-access.ts';
import { requireKnownHost } from '../permissions/picture-hosts.ts';
import { extensionForMediaType, fetchRemoteImage } from './remote-image.ts';
import { skillFile } from './skill-files.ts';

/** The largest image whose bytes travel back for the model to see. */
const PREVIEW_MAX_BYTES = 1.5 * 1024 * 1024;

const OUTSIDE = 'Path outside project';

export async function readProjectFile(projectRoot: string, path: string): Promise<{ path: string; content: string }> {
  const file = await readable(projectRoot, path);
  // Whatever makes the read fail, a folder of that name included, is reported as a missing file,
  // under the path the caller gave.
  const content = await readFile(file, 'utf8').catch(() => {
    throw new Error(`File not found: ${path}`);
  });
  // The text itself is judged, too, so this can't be decided before the file is read.
  const refusal = contentRefusal(content, path);
  if (refusal) throw new Error(refusal);
  return { path, content };
}

/** With `base`, what the file held when the content was made, nothing is written once others have changed it. */
export async function writeProjectFile(
  projectRoot: string,
  path: string,
  content: string,
  base?: string,
  signal?: AbortSignal,
): Promise<Saved<string>> {
  const file = await locateFile(projectRoot, path, await activePlatform(projectRoot, requireActivePlatform));
  // A file that doesn't exist yet counts as empty, so that a new one is compared and shown as an
  // addition.
  const before = await readFile(file, 'utf8').catch(() => '');
  // This comes before the question for consent, so a yes there can't let an approval through.
  if (isComponentRecord(portableRelative(projectRoot, file), content) && approvesMore(before, content)) {
    throw new Error('Only the designer approves a deviation, in the matrix. Write it with "approved": false.');
  }
  // While the user decides, the file may change. If they were shown "A" and it holds "C" by the
  // time they agree, "A" goes along as the base and "C" is not overwritten. Where nobody was
  // asked, only a base from the caller is compared.
  const hasAsked = await requireConsent(projectRoot, file, { before, after: content, signal });
  // The user allowed a change to what they were shown.
  return saveText(file, content, hasAsked ? (base ?? before) : base);
}

export async function listProjectDirectory(projectRoot: string, path: string): Promise<DirectoryListing> {
  const folder = await readable(projectRoot, path);
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => {
    throw new Error(`Directory not found: ${path}`);
  });
  // A symbolic link counts as a file here, even one to a folder, since the entry describes the
  // link and not its target.
  return {
    path,
    entries: entries.map((entry) => ({ name: entry.name, type: entry.isDirectory() ? 'directory' : 'file' })),
  };
}

export async function fetchProjectImage(
  projectRoot: string,
  url: string,
  requestedPath: string,
  { hosts = [], signal }: { hosts?: readonly string[]; signal?: AbortSignal } = {},
): Promise<FetchedImage> {
  // Found before the download, so that a project without a platform fails before any server is
  // asked.
  const platform = await activePlatform(projectRoot, requireActivePlatform);
  const { mediaType, data } = await fetchRemoteImage(url, {
    fetch,
    allow: (address) => requireKnownHost(projectRoot, address, hosts, signal),
    signal,
  });
  // The final name is known only now, since its ending depends on the bytes that arrived. The
  // checks of `locateFile` have to see this name, not the requested one.
  const path = withFittingExtension(requestedPath, extensionForMediaType(mediaType));
  const file = await locateFile(projectRoot, path, platform);
  // A drawing is text, which a stylesheet can import.
  if (mediaType === 'image/svg+xml') {
    await requireConsentToTexts(projectRoot, platform, [{ file, before: '', after: data.toString(), signal }]);
  }
  await writeFileAtomic(file, data);
  // The limit applies to the raw bytes. As base64 they grow by a third, so 1.5 MiB travel as 2
  // MiB.
  const hasPreview = data.length <= PREVIEW_MAX_BYTES && mediaType !== 'image/svg+xml';
  return { ok: true, path, mediaType, size: data.length, ...(hasPreview && { preview: data.toString('base64') }) };
}

/** A platform may name any file root; one elsewhere on the disk is refused. */
export async function activePlatform(projectRoot: string, find = getActivePlatformContext): Promise<PlatformContext> {
  const platform = await find(projectRoot);
  // `locate` compares a path with the file root alone, so it relies on this check having been
  // made.
  if (resolveAndValidatePath(platform.fileRootDir, projectRoot) === null) throw new Error(OUTSIDE);
  return platform;
}

/** The skills that are switched on may bring files along, too. */
async function readable(projectRoot: string, path: string): Promise<string> {
  // A skill's file lies outside the project and skips the checks below, so `skillFile` has to
  // throw for one that may not be read. Null means that the path names no skill.
  const ofSkill = await skillFile(path);
  if (ofSkill !== null) return ofSkill;
  const located = locate(path, await activePlatform(projectRoot));
  await requireReadable(projectRoot, located, path);
  return located;
}

function locate(path: string, { fileRootDir }: PlatformContext): string {
  const located = resolveAndValidatePath(path, fileRootDir);
  if (located === null) throw new Error(OUTSIDE);
  return located;
}

/** For a write, which would otherwise begin beside the file root when that itself is named. */
async function locateFile(projectRoot: string, path: string, platform: PlatformContext): Promise<string> {
  // Without this, "skill:tone/SKILL.md" would pass for a relative path and create a folder
  // "skill:tone" in the library.
  if (path.startsWith('skill:')) throw new Error(`${path} belongs to a skill, which only the designer changes.`);
  // Has to come before `locate`, which would refuse the same path without saying what to do
  // instead.
  const refusal = outsideRefusal(path, projectRoot, platform);
  if (refusal) throw new Error(refusal);
  const located = locate(path, platform);
  await requireWritable(projectRoot, located, path);
  if (await isFolder(located)) throw new Error(`"${path}" is a folder. Name a file in it.`);
  return located;
}

/** What the agent may want to write beside the library. It finds none of the project's own documents in there. */
function outsideRefusal(path: string, projectRoot: string, { fileRootDir }: PlatformContext): string | null {
  const isOutside = resolveAndValidatePath(path, fileRootDir) === null;
  // Where the file root is the project's root, DESIGN.md lies within it and this refusal doesn't
  // apply.
  const isDesign = basename(path) === 'DESIGN.md' && resolve(fileRootDir) !== resolve(projectRoot);
  // A bare "DESIGN.md" is taken for the project's own, though it would land in the library. One in
  // a subfolder, such as "docs/DESIGN.md", passes.
  if (isDesign && (isOutside || dirname(path) === '.')) {
    return 'DESIGN.md lies beside the library, where only the designer writes. Say what should stand there, word for word, so that they can put it in with their own editor.';
  }
  return isOutside ? writeRefusal(path) : null;
}

function withFittingExtension(path: string, extension: string): string {
  const fitting = extension === '.jpg' ? ['.jpg', '.jpeg'] : [extension];
  // An empty extension, given for an unknown media type, fits any path and leaves it unchanged.
  if (fitting.some((ending) => path.toLowerCase().endsWith(ending))) return path;
  // Takes off the last ending, if there is one: "hero.webp" becomes "hero.png", and "assets/logo"
  // becomes "assets/logo.png". Whatever follows the last dot counts as an ending, so "logo.v2"
  // becomes "logo.png".
  return path.replace(/\.[a-z0-9]+$/i, '') + extension;
}
