/** Files that belong to the user, with one section in each that is ours. */
import { lstat, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';

const START = '<!-- corvalen:consumer-guidance:start -->';
const END = '<!-- corvalen:consumer-guidance:end -->';
const SECTION = new RegExp(`${START}([^]*?)${END}`);

export interface ManagedDocument {
  /** Relative to the project's root, with "/". */
  path: string;
  /** What our section says. */
  body: string;
  /** Stands ahead of the section in a file that is new or empty. */
  opening?: string;
}

export function hasManagedSection(text: string): boolean {
  return text.includes(START);
}

/** What our section says, or nothing. */
export function managedSectionOf(text: string): string {
  return text.match(SECTION)?.[1] ?? '';
}

/** The text with nothing in our section, which each machine writes for itself. */
export function withoutManagedSection(text: string): string {
  return withSection(text, '');
}

/** The text with what our section says in another one. */
export function withManagedSectionOf(text: string, other: string | null): string {
  return withSection(text, managedSectionOf(other ?? ''));
}

function withSection(text: string, body: string): string {
  return text.replace(SECTION, () => `${START}${body || '\n'}${END}`);
}

/** The text with our section replaced, or added at its end. Fails on damaged markers. */
export function managedGuidance(text: string, body: string): string {
  const section = `${START}\n${body.trim()}\n${END}`;
  const start = text.indexOf(START);
  const end = text.indexOf(END);
  if (start === -1 && end === -1) {
    const gap = text === '' ? '' : text.endsWith('\n') ? '\n' : '\n\n';
    return `${text}${gap}${section}\n`;
  }
  if (start === -1 || end < start || text.lastIndexOf(START) !== start || text.lastIndexOf(END) !== end) {
    throw new Error(
      'Consumer guidance has damaged or duplicate ownership markers. Repair the marked section before refreshing.',
    );
  }
  return text.slice(0, start) + section + text.slice(end + END.length);
}

/** Answers the paths of those that changed. When one can't be written as it should be, all stay as they are. */
export async function writeManagedDocuments(root: string, documents: readonly ManagedDocument[]): Promise<string[]> {
  const changed: { path: string; bytes: Buffer }[] = [];
  for (const { path, body, opening = '' } of documents) {
    await refuseLinks(root, path);
    const current = await readFile(join(root, path)).catch(passOver('ENOENT'));
    // A character for each byte: what isn't ours may have any encoding and stays as it is.
    const text = current?.length ? current.toString('latin1') : asBytes(opening);
    const bytes = Buffer.from(managedGuidance(text, asBytes(body)), 'latin1');
    if (!current?.equals(bytes)) changed.push({ path, bytes });
  }
  for (const { path, bytes } of changed) await writeFileAtomic(join(root, path), bytes);
  return changed.map(({ path }) => path);
}

/** A link could lead the write out of the project, or into another of the files. */
async function refuseLinks(root: string, path: string): Promise<void> {
  for (let place = path; place !== '.'; place = dirname(place)) {
    const found = await lstat(join(root, place)).catch(passOver('ENOENT'));
    if (found?.isSymbolicLink()) throw new Error(`Refusing to replace guidance through a symlink: ${place}`);
  }
}

function asBytes(text: string): string {
  return Buffer.from(text).toString('latin1');
}
