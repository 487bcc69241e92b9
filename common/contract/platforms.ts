import { requireCustomElementPrefix } from '../platforms/custom-element-prefix.ts';
import type { LibrarySearch } from '../platforms/found-library.ts';
import type { PlatformList } from '../platforms/platforms.ts';
import { family, operation, outside } from './operation.ts';
import { filled, listOf, optional, platformId, record, type Shape, saying, text } from './shapes.ts';

/** An empty one is none. */
const customElementPrefix: Shape<string | undefined> = (typed) => {
  if (typed) requireCustomElementPrefix(typed);
};

export const platforms = family({
  listPlatforms: operation<PlatformList>(outside.get('/api/platforms', 'fixed', 'Failed to list platforms')),
  setEnabledPlatforms: operation<PlatformList>(
    outside.post('/api/platforms/enabled', 'lenient', 'Failed to save platforms'),
  ).taking(record({ ids: saying('The active platform cannot be turned off.', listOf(text)) })),
  switchPlatform: operation<{ ok: true }>(
    outside.post('/api/platforms/switch', 'error', 'Failed to switch platform'),
  ).taking(record({ id: platformId })),
  /** Answers the job that sets the platform up, before its first event. */
  createPlatform: operation<{ ok: true; jobId: string }>(
    outside.post('/api/platforms/create', 'error', 'Failed to create platform'),
  ).taking(record({ id: platformId, customElementPrefix })),
  /** Looks for a library that the project brings along; with a folder, for the one whose components lie there. */
  findLibrary: operation<LibrarySearch>(outside.answers({ library: null })).taking(
    record({ id: platformId, componentsFolder: optional(text) }),
  ),
  /** Has the platform use it. Writes `platform.yml`, which no other operation lets a screen write. */
  adoptLibrary: operation<{ ok: true }>(outside.fails('Using a library is only available in the desktop app.')).taking(
    record({ id: platformId, componentsFolder: filled }),
  ),
  /**
   * Reads the active platform: the text of its `platform.yml`, empty when it can't be read or parsed, and why it can't.
   * Where teammates have the project too, what the file says of places is theirs as well.
   */
  getPlatformConventions: operation<{ id: string; yaml: string; problem?: string; isInCloud?: true }>(
    outside.get('/api/platforms/conventions', 'fixed', 'Failed to read platform conventions'),
  ),
});
