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

/** The name under which the control plane knows a project whose folder names no id. */
export function projectSlug(folderName: string): string {
  return asciiSlug(folderName) || 'design-system';
}
