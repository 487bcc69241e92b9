/**
 * How a save ended that was made from something older: `base`, the content that its writer had read. What others have
 * changed since then stays, and `now` is what the file holds afterwards. Where both changed the same, nothing is written
 * and `clashes` names the places.
 */
export type Saved<Content> = { ok: true; now: Content } | { ok: false; clashes: string[]; now: Content };

/** What a window hears of a save. To one that didn't say what it had read, `now` would be news of nothing. */
export type SaveReply<Content, Details = unknown> =
  ({ ok: true; now?: Content } & Details) | Extract<Saved<Content>, { ok: false }>;
