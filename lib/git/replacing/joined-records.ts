import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isComponentRecord, mergeRecords, RECORD_FILE } from '../../layout/conformance-record.ts';
import { git, gitBytes, gitFields, type Repository } from '../git-command.ts';

/**
 * Joins the records in which a merge has left two versions: each edit of a spec changes its hash and date there, so two
 * people's edits always meet in it, also where the spec itself fits. Answers whether nothing else is in conflict.
 */
export async function joinRecords(repository: Repository): Promise<boolean> {
  const files = new Map<string, { mode: string; sides: Map<string, string> }>();
  for (const line of await gitFields(repository, ['ls-files', '--unmerged', '--full-name', '-z'])) {
    // "100644 <hash> 2", a tab, then the path. The sides are 1 for what both began from, 2 for ours and 3 for theirs.
    const [about = '', path = ''] = line.split(/\t(.*)/s);
    const [mode = '', blob = '', side = ''] = about.split(' ');
    const sides = files.get(path)?.sides ?? new Map<string, string>();
    files.set(path, { mode, sides: sides.set(side, blob) });
  }
  for (const [path, { mode, sides }] of files) {
    const [ours, theirs] = [sides.get('2'), sides.get('3')];
    if (!ours || !theirs) return false;
    const [own, other] = [await contentOf(repository, ours), await contentOf(repository, theirs)];
    const record = isComponentRecord(path, own) ? mergeRecords(own, other) : null;
    if (record === null) return false;
    const file = join(repository.folder, RECORD_FILE);
    await writeFile(file, record);
    const blob = await git(repository, ['hash-object', '-w', '--no-filters', '--', file]);
    await git(repository, ['update-index', '--cacheinfo', `${mode},${blob},${path}`]);
  }
  return files.size > 0;
}

async function contentOf(repository: Repository, blob: string): Promise<string> {
  return (await gitBytes(repository, ['cat-file', 'blob', blob])).toString();
}
