/** Gives one of two components that share their name another one. Whatever imports it under the old one still gets it. */
import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { componentNameKey, isSafeComponentName, namesMatch } from '../../common/components/component-names.ts';
import { componentSpecFile } from '../../common/components/component-spec.ts';
import { readTextFile, updateFiles, writeFileAtomic } from '../files/atomic-file.ts';
import type { Content } from '../files/content.ts';
import { moveFolder } from '../files/folders.ts';
import { rm } from '../files/held-files.ts';
import { formatForProject } from '../files/json-file.ts';
import { throughGate } from '../files/project-gate.ts';
import { componentIdOf, parseRecord, RECORD_FILE } from '../layout/conformance-record.ts';
import { requireActivePlatform } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { readImplementationMetadata } from './component-metadata.ts';
import { recordIn } from './component-paths.ts';
import { handingOn } from './former-places.ts';
import { barrelsAround } from './library-barrel.ts';
import { componentsIn, pathsBelow } from './library-components.ts';
import { followMoves } from './moved-exports.ts';
import { codeName, renamedPath, renamedText } from './renamed-files.ts';
import { requireInside } from './rendering-files.ts';
import { resolveSpecPath } from './spec-files.ts';
import { replaceSpec } from './spec-store.ts';

export interface Renaming {
  /** Where it lies among the components. */
  folder: string;
  to: string;
  platform?: string | undefined;
}

/** Answers the name as the library spells it. */
export async function renameComponent(projectRoot: string, { folder, to, platform }: Renaming): Promise<string> {
  if (!isSafeComponentName(to)) throw new Error('Invalid component name');
  return throughGate(projectRoot, async () => {
    const { conventions, componentsDir, dsLibDir } = await requireActivePlatform(projectRoot, platform);
    const components = componentsIn(conventions, componentsDir);
    const name = basename(folder);
    if (!components.some((one) => one.folder === folder && one.name === name)) {
      throw new Error(`${folder} holds no component any more.`);
    }
    const next = /[A-Z]/.test(name) ? codeName(to) : componentNameKey(to);
    const [from, target] = [join(componentsDir, folder), join(componentsDir, dirname(folder), next)];
    if (components.some((one) => namesMatch(one.name, next)) || existsSync(target)) {
      throw new Error(`The library has a ${next} already. Choose another name.`);
    }
    const barrels = barrelsAround(componentsDir, from, dsLibDir);
    await Promise.all([from, ...barrels].map((path) => requireInside(projectRoot, path)));

    await copySpec(projectRoot, name, next, recordIn(conventions, from, name));
    await moveFolder(from, target);
    await renameFiles(target, name, next);
    for (const [file, text] of Object.entries(await handingOn(conventions, from, target))) {
      await writeFileAtomic(join(from, file), text);
    }
    for (const barrel of barrels) await followMoves(barrel, conventions, componentsDir, async () => {});
    return next;
  });
}

/** The other one keeps the spec that both have followed. */
async function copySpec(projectRoot: string, name: string, next: string, record: string): Promise<void> {
  const specsDir = specsFolder(projectRoot);
  const spec = await resolveSpecPath(specsDir, name, componentIdOf(await readImplementationMetadata(record), name));
  const text = spec && (await readTextFile(spec));
  if (!text) return;
  const path = join(specsDir, componentSpecFile(next));
  await replaceSpec(projectRoot, path, renamedText(text, name, next), (now) => now === null);
}

async function renameFiles(folder: string, name: string, next: string): Promise<void> {
  const paths = pathsBelow(folder);
  const newPath = (path: string) => join(folder, renamedPath(path, name, next));
  const all = [...new Set(paths.flatMap((path) => [join(folder, path), newPath(path)]))];
  await updateFiles(all, (current) => {
    const contents = paths.flatMap((path): [string, Content][] => {
      const content = current.get(join(folder, path)) ?? '';
      if (typeof content !== 'string') return path === renamedPath(path, name, next) ? [] : [[newPath(path), content]];
      const text = renamedText(content, name, next);
      return [[newPath(path), basename(path) === RECORD_FILE ? renamedRecord(text, name, next) : text]];
    });
    return new Map(contents);
  });
  for (const path of paths) if (newPath(path) !== join(folder, path)) await rm(join(folder, path));
}

function renamedRecord(text: string, name: string, next: string): string {
  const record = parseRecord(text);
  const isUsual = componentIdOf(record, name) === componentNameKey(name);
  return record && isUsual ? formatForProject({ ...record, componentId: componentNameKey(next) }) : text;
}
