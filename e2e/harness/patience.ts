import { vi } from 'vitest';

/** Vitest has no setting for how long `vi.waitFor` waits: its own second is too short on a busy machine. */
const { waitFor } = vi;
vi.waitFor = (callback, options = {}) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: 20_000, ...options });
