/** What the agent's file operations answer. Paths are relative to the active platform's file root. */

export interface FetchedImage {
  ok: true;
  /** Where it was written: the requested path, its ending made to fit the image. */
  path: string;
  mediaType: ImageMediaType;
  /** In bytes. */
  size: number;
  /** The image as base64, for the model to look at. Absent for large images and for SVG. */
  preview?: string;
}

export type ImageMediaType = 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp' | 'image/svg+xml';

export interface DirectoryListing {
  path: string;
  entries: { name: string; type: 'file' | 'directory' }[];
}

export interface InstalledDependency {
  ok: true;
  /** As given to npm: "name" or "name@version". */
  package: string;
  /** npm's warnings. */
  stderr?: string;
}
