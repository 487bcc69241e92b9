import { join } from 'node:path';
import { referencesIn } from '../../../common/tokens/left-out-tokens.ts';
import type { TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { readJsonLeniently } from '../../files/json-file.ts';
import { type ReadToken, tokensOf } from '../older-form.ts';

/** One file name of a tree, with the tokens that it has in any brand. */
export interface TreeDocument {
  /** Relative to the tree's directory, or to each brand's. */
  file: string;
  paths: Set<string>;
  /** By path, as JSON. */
  values: Map<string, string>;
  /** The paths that its values refer to. */
  references: Set<string>;
}

/** A candidate with what its files hold, in the order of its layers. */
export interface ReadTree {
  candidate: TokenTreeCandidate;
  documents: TreeDocument[];
}

type Tree = Pick<TokenTreeCandidate, 'dir' | 'shape' | 'brands' | 'layerFiles'>;

export function readTreeDocuments(root: string, { dir, shape, brands, layerFiles }: Tree): Promise<TreeDocument[]> {
  const folders = shape === 'flat' ? [dir] : brands.map((brand) => join(dir, brand));
  return Promise.all(
    layerFiles.map(async (file) => {
      const ofBrands = await Promise.all(folders.map((folder) => readJsonLeniently(join(root, folder, file))));
      return { file, ...contentOf(ofBrands.flatMap(tokensOf)) };
    }),
  );
}

export function contentOf(tokens: ReadToken[]): Omit<TreeDocument, 'file'> {
  return {
    paths: new Set(tokens.map(({ path }) => path)),
    values: new Map(tokens.map(({ path, value }) => [path, JSON.stringify(value)])),
    references: new Set(tokens.flatMap(({ value }) => referencesIn(value))),
  };
}

/** References that lead to none of the documents' tokens, so that no build can follow them. */
export function danglingReferences(documents: Omit<TreeDocument, 'file'>[]): string[] {
  const references = new Set(documents.flatMap((document) => [...document.references]));
  return [...references].filter((path) => !documents.some(({ paths }) => paths.has(path)));
}

/** The names of the sets in a design tool's export of several; the first part of every path is one of them. */
export function tokenSetsOf(document: unknown): string[] {
  const { $metadata } = fieldsOf(document);
  const order = isRecord($metadata) && Array.isArray($metadata.tokenSetOrder) ? $metadata.tokenSetOrder : [];
  return order.filter((set) => typeof set === 'string');
}
