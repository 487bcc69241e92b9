/*
 * Declares the calls that read, write and list project files, fetch an image and install a
 * dependency. Each joins the shapes that its argument has to fit with an HTTP route for use
 * without the desktop shell. The GET calls carry the path in the query string, encoded.
 */
import type { DirectoryListing, FetchedImage, InstalledDependency } from '../project/project-files.ts';
import type { SaveReply } from '../values/saved.ts';
import { family, operation, outside } from './operation.ts';
import { filled, flag, listOf, optional, record, type Shaped, saying, text } from './shapes.ts';

/**
 * `saying` swaps the error of `filled` for its own, so a missing, blank or non-text name gives the
 * same sentence.
 */
const dependency = record({
  packageName: saying('Missing or invalid packageName', filled),
  /** A semver range or a dist-tag. */
  version: optional(text),
  isDev: optional(flag),
  /** The name by which `stopCommand` ends it. */
  stopAs: optional(text),
});
export type DependencyRequest = Shaped<typeof dependency>;

/**
 * `listDirectory` may be called with nothing, which asks the bare route; `src/a` becomes
 * `?path=src%2Fa`. Null is not undefined, so it is refused.
 */
export const projectFiles = family({
  readFile: operation<{ path: string; content: string }>(
    outside.get(
      ({ path }: { path: string }) => `/api/read-file?path=${encodeURIComponent(path)}`,
      'error',
      'Failed to read file',
    ),
  ).taking(record({ path: text })),
  writeFile: operation<SaveReply<string, { path: string }>>(
    outside.post('/api/write-file', 'error', 'Failed to write file'),
  ).taking(record({ path: text, content: text, base: optional(text), stopAs: optional(text) })),
  /** `hosts` are those that the designer has named: a picture from any other asks first. */
  fetchImage: operation<FetchedImage>(outside.post('/api/fetch-image', 'error', 'Failed to fetch image')).taking(
    record({ url: text, path: text, hosts: optional(listOf(text)), stopAs: optional(text) }),
  ),
  listDirectory: operation<DirectoryListing>(
    outside.get(
      (asked?: { path: string }) => `/api/list-directory${asked ? `?path=${encodeURIComponent(asked.path)}` : ''}`,
      'error',
      'Failed to list directory',
    ),
  ).taking(optional(record({ path: text }))),
  installDependency: operation<InstalledDependency>(
    outside.post('/api/install-dependency', 'error', 'Failed to install dependency'),
  ).taking(dependency),
});
