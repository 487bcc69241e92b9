import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { writesSettled } from '../../lib/files/atomic-file.ts';

export class Project {
  readonly root: string;

  constructor(root: string) {
    this.root = root;
  }

  /** Writes files by their path in the project; records as JSON. */
  async lay(files: Record<string, string | object>): Promise<void> {
    for (const [path, content] of Object.entries(files)) {
      await mkdir(dirname(this.at(path)), { recursive: true });
      await replaceFile(this.at(path), typeof content === 'string' ? content : JSON.stringify(content));
    }
  }

  at(path: string): string {
    return join(this.root, path);
  }

  text(path: string): Promise<string> {
    return readFile(this.at(path), 'utf8');
  }

  async json(path: string) {
    return JSON.parse(await this.text(path));
  }

  /** Every file below a folder, in order; empty when there is no such folder. */
  async files(folder = '.'): Promise<string[]> {
    const entries = await readdir(this.at(folder), { recursive: true, withFileTypes: true }).catch(() => []);
    const below = (path: string) => path.slice(this.at(folder).length + 1);
    return entries
      .filter((entry) => !entry.isDirectory())
      .map((entry) => below(join(entry.parentPath, entry.name)))
      .sort();
  }

  async remove(): Promise<void> {
    // Not every save has somebody who waits for it, such as that of a usage event.
    await writesSettled();
    await rm(this.root, { recursive: true, force: true });
  }
}

/**
 * A server that watches the file never reads a part of it. The new text comes from outside, since a second file beside it
 * would be news to the server, too.
 */
async function replaceFile(path: string, text: string): Promise<void> {
  const target = await realpath(path).catch(() => null);
  if (target === null) return writeFile(path, text);
  const temporary = join(tmpdir(), `corvalen-text-${randomUUID()}`);
  try {
    await writeFile(temporary, text, { mode: (await stat(target)).mode });
    await rename(temporary, target);
  } catch {
    // Another disk.
    await rm(temporary, { force: true });
    await writeFile(target, text);
  }
}

/** A project folder of the test's own, removed after it. */
export async function freshProject(files: Record<string, string | object> = {}, parent = tmpdir()): Promise<Project> {
  const project = new Project(await mkdtemp(join(parent, 'corvalen-project-')));
  onTestFinished(() => project.remove());
  await project.lay(files);
  return project;
}

/** A home folder of the test's own, for the settings that the services keep there. */
export async function freshHome(files?: Record<string, string | object>): Promise<Project> {
  const home = await freshProject(files);
  vi.stubEnv('HOME', home.root);
  onTestFinished(() => void vi.unstubAllEnvs());
  return home;
}
