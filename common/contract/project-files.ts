import type {
  DependencyRequest,
  DirectoryListing,
  FetchedImage,
  InstalledDependency,
} from '../project/project-files.ts';
import type { SaveReply } from '../values/saved.ts';
import { family, operation, outside } from './operation.ts';
import { filled, flag, listOf, optional, record, saying, text } from './shapes.ts';

export const projectFiles = family({
  readFile: operation<{ path: string }, { path: string; content: string }>(
    outside.get(
      ({ path }: { path: string }) => `/api/read-file?path=${encodeURIComponent(path)}`,
      'error',
      'Failed to read file',
    ),
    record({ path: text }),
  ),
  writeFile: operation<
    { path: string; content: string; base?: string; stopAs?: string },
    SaveReply<string, { path: string }>
  >(
    outside.post('/api/write-file', 'error', 'Failed to write file'),
    record({ path: text, content: text, base: optional(text), stopAs: optional(text) }),
  ),
  /** `hosts` are those that the designer has named: a picture from any other asks first. */
  fetchImage: operation<{ url: string; path: string; hosts?: string[]; stopAs?: string }, FetchedImage>(
    outside.post('/api/fetch-image', 'error', 'Failed to fetch image'),
    record({ url: text, path: text, hosts: optional(listOf(text)), stopAs: optional(text) }),
  ),
  listDirectory: operation<{ path: string } | undefined, DirectoryListing>(
    outside.get(
      (asked?: { path: string }) => `/api/list-directory${asked ? `?path=${encodeURIComponent(asked.path)}` : ''}`,
      'error',
      'Failed to list directory',
    ),
    optional(record({ path: text })),
  ),
  installDependency: operation<DependencyRequest, InstalledDependency>(
    outside.post('/api/install-dependency', 'error', 'Failed to install dependency'),
    record({
      packageName: saying('Missing or invalid packageName', filled),
      version: optional(text),
      isDev: optional(flag),
      stopAs: optional(text),
    }),
  ),
});
