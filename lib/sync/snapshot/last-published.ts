import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type { SnapshotManifest } from '../../../common/sync/snapshots.ts';
import { filledText } from '../../../common/text/filled-text.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { writeFileAtomic } from '../../files/atomic-file.ts';
import { readJsonLeniently } from '../../files/json-file.ts';
import type { LastPublished } from './published-list.ts';

/** What a copy has noted when it last published, or was made from the list. */
export interface PublicationNote extends LastPublished {
  /** Of the folder as it lay there. */
  fingerprint: string | null;
  /** The commit that was checked out, if there was one. */
  gitHead: string | null;
}

const noteFile = (projectRoot: string) => join(projectRoot, '.corvalen', 'checkout-snapshot.json');

export async function readPublicationNote(projectRoot: string): Promise<PublicationNote> {
  const noted = fieldsOf(await readJsonLeniently(noteFile(projectRoot)));
  return {
    files: isRecord(noted.files) ? (noted.files as SnapshotManifest) : null,
    changes: fieldsOf(noted.changes) as LastPublished['changes'],
    older: fieldsOf(noted.older) as LastPublished['older'],
    fingerprint: filledText(noted.fingerprint),
    gitHead: filledText(noted.gitHead),
  };
}

export function writePublicationNote(projectRoot: string, note: PublicationNote): Promise<void> {
  return writeFileAtomic(noteFile(projectRoot), JSON.stringify(note), { mode: 0o600 });
}

const inOrder = new Intl.Collator().compare;

/** The same for two projects with the same files. */
export function snapshotFingerprint(manifest: SnapshotManifest): string {
  const lines = Object.entries(manifest)
    .sort(([one], [other]) => inOrder(one, other))
    .map(([path, { sha, size, executable }]) => [path, sha, size, executable ? 1 : 0].join('\0'));
  return createHash('sha256').update(lines.join('\n')).digest('hex');
}
