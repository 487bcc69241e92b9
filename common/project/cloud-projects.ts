import { asciiSlug } from '../text/ascii-slug.ts';

/** A project of the user's team on the control plane. */
export interface CloudProject {
  name: string;
  slug: string;
  /** Null where an older server gives none. */
  uuid: string | null;
  /** There is a published state that can be checked out. */
  checkoutAvailable: boolean;
  checkoutUpdatedAt: string | null;
}

export interface CheckedOutProject {
  /** Absolute. */
  directory: string;
  /** How many files the published state holds. */
  files: number;
  /** What didn't go well, a sentence each. The project can be opened all the same. */
  warnings: string[];
}

/** The name under which the control plane knows a project whose folder names no id. */
export function projectSlug(folderName: string): string {
  // Without the hash, all folders whose names are in another script would pass for one project.
  return asciiSlug(folderName) || `design-system-${shortHash(folderName)}`;
}

/** FNV-1a over the UTF-8 bytes: the interface has no other hash that answers at once. */
function shortHash(text: string): string {
  const hash = new TextEncoder().encode(text).reduce((sum, byte) => Math.imul(sum ^ byte, 0x01000193), 0x811c9dc5);
  return (hash >>> 0).toString(16).padStart(8, '0');
}
