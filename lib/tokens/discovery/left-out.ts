import { join } from 'node:path';
import type { LeftOutDocument } from '../../../common/tokens/token-import.ts';
import { readJsonLeniently } from '../../files/json-file.ts';
import { tokensOf } from '../older-form.ts';
import { documentsOf, type TokenTreeScan } from './scan-token-trees.ts';
import { tokenSetsOf } from './tree-documents.ts';

/** The documents that are opened only to say what they hold. */
const MAX_DOCUMENTS = 1000;

export interface FoundDocument {
  /** Relative to the project root, with "/". */
  file: string;
  paths: Set<string>;
}

export async function findDocuments(root: string, scan: TokenTreeScan): Promise<FoundDocument[]> {
  const documents = await Promise.all(
    documentsOf(scan)
      .slice(0, MAX_DOCUMENTS)
      .map(async (file) => {
        const document = await readJsonLeniently(join(root, file));
        const sets = tokenSetsOf(document);
        // In a design tool's export the paths begin with the names of its sets.
        const pathOf = (path: string) => path.slice((sets.find((set) => path.startsWith(`${set}.`)) ?? '').length);
        return { file, paths: new Set(tokensOf(document).map(({ path }) => pathOf(path).replace(/^\./, ''))) };
      }),
  );
  return documents.filter(({ paths }) => paths.size > 0);
}

/** The tokens that only documents have which a configuration doesn't read, each counted once. */
export function leftOutOf(documents: FoundDocument[], read: ReadonlySet<string>): LeftOutDocument[] {
  const known = new Set(documents.filter(({ file }) => read.has(file)).flatMap(({ paths }) => [...paths]));
  return documents.flatMap(({ file, paths }) => {
    const missing = [...paths].filter((path) => !known.has(path));
    for (const path of missing) known.add(path);
    return missing.length > 0 ? [{ file, tokenCount: missing.length }] : [];
  });
}
