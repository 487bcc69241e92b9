/** The newest release, as the feed describes it. */
export interface UpdateInfo {
  version: string;
  /** The archives of this platform; the first is the one to install. */
  files: ReleaseFile[];
  /** ISO 8601. */
  releaseDate: string;
  /** Markdown. */
  releaseNotes?: unknown;
}

export interface ReleaseFile {
  /** Relative to the feed's address, or whole. */
  url: string;
  /** In base64. */
  sha512: string;
  /** In bytes. */
  size: number;
}

export type UpdaterEvent =
  | { type: 'checking' }
  | { type: 'available' | 'downloaded'; version: string; releaseNotes: string | null }
  | { type: 'not-available'; version: string }
  | { type: 'progress'; percent: number; bytesPerSecond: number; transferred: number; total: number }
  | { type: 'error'; message: string };

export type UpdateCheck =
  | { ok: true; updateInfo: UpdateInfo | null }
  | { ok: false; reason: 'not-packaged' }
  | { ok: false; reason: 'error'; message: string };

/** Who brings this copy up to date, and the folder that it lies in. Null for a copy that nobody updates. */
export type UpdateSource = { by: 'itself' | 'administrator'; folder: string } | null;

export function updateSourceText(source: NonNullable<UpdateSource>): string {
  return source.by === 'itself'
    ? 'Corvalen keeps itself up to date: new versions are installed when it quits.'
    : `Corvalen is updated by whoever looks after its folder, ${source.folder}: your account can’t change it.`;
}
