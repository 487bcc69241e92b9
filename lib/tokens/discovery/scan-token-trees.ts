import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { readJsonLeniently } from '../../files/json-file.ts';
import { tokensOf } from '../older-form.ts';

export interface ScanLimits {
  /** Directory levels below the root that are still entered. */
  maxDepth: number;
  /** Directory entries after which the walk stops widening. */
  maxEntries: number;
  maxCssFiles: number;
}

export const DEFAULT_SCAN_LIMITS: ScanLimits = { maxDepth: 10, maxEntries: 20_000, maxCssFiles: 400 };

export const TOKEN_FILE_SUFFIX = '.tokens.json';
const PLAIN_DOCUMENT = 'tokens.json';
const RESOLVER = 'resolver.json';

/** There a file is no less a token document for being called "colors.json", as design tools write them. */
const FOR_TOKENS = /(^|\/)(design-)?tokens(\/|$)/i;
const FOR_TESTS = /(^|\/)(__\w+__|tests?|fixtures?)(\/|$)/i;

/** Paths are relative to the root, with "/"; the root itself is "". */
export interface DirectoryFindings {
  dir: string;
  tokenDocs: string[];
  /** A `tokens.json`, which can be a layer that bears the name of its folder. */
  hasPlainDoc: boolean;
  resolver: boolean;
}

export interface TokenTreeScan {
  directories: DirectoryFindings[];
  cssFiles: string[];
  truncated: boolean;
  entriesScanned: number;
}

/** Dependencies, build output and the like, at any depth. Names that begin with a dot are skipped anyway. */
const SKIP_DIRECTORIES = new Set([
  'node_modules',
  'dist',
  'build',
  'out',
  'storage',
  'coverage',
  'vendor',
  'target',
  'tmp',
  'temp',
  '__pycache__',
  'storybook-static',
]);

/** Where Corvalen keeps its own libraries and specs. */
const SKIP_AT_ROOT = new Set(['platforms', 'specs', 'apps']);

/** Walks a project breadth first for token documents, resolver documents and stylesheets. Follows no links. */
export async function scanForTokenTrees(root: string, limits = DEFAULT_SCAN_LIMITS): Promise<TokenTreeScan> {
  const scan: TokenTreeScan = { directories: [], cssFiles: [], truncated: false, entriesScanned: 0 };
  const queue = [{ dir: '', depth: 0 }];
  for (const { dir, depth } of queue) {
    const entries = await list(join(root, dir));
    scan.entriesScanned += entries.length;
    if (scan.entriesScanned > limits.maxEntries) scan.truncated = true;

    const isForTokens = FOR_TOKENS.test(dir) && !FOR_TESTS.test(dir);
    const unnamed: string[] = [];
    const findings: DirectoryFindings = { dir, tokenDocs: [], hasPlainDoc: false, resolver: false };
    for (const entry of entries) {
      const path = childPath(dir, entry.name);
      if (entry.isDirectory()) {
        if (isSkipped(entry.name, depth)) continue;
        if (depth + 1 > limits.maxDepth) scan.truncated = true;
        else if (scan.entriesScanned <= limits.maxEntries) queue.push({ dir: path, depth: depth + 1 });
      } else if (entry.isFile()) {
        if (isTokenDocument(entry.name)) findings.tokenDocs.push(entry.name);
        else if (entry.name === RESOLVER) findings.resolver = true;
        else if (entry.name === PLAIN_DOCUMENT && !isTokensFolder(dir)) findings.hasPlainDoc = true;
        else if (isForTokens && entry.name.endsWith('.json')) unnamed.push(entry.name);
        else if (entry.name.endsWith('.css')) {
          if (scan.cssFiles.length < limits.maxCssFiles) scan.cssFiles.push(path);
          else scan.truncated = true;
        }
      }
    }
    const documents = await Promise.all(unnamed.map((name) => readJsonLeniently(join(root, dir, name))));
    findings.tokenDocs.push(...unnamed.filter((_, index) => tokensOf(documents[index]).length > 0));
    findings.tokenDocs.sort();
    const { tokenDocs, hasPlainDoc, resolver } = findings;
    if (tokenDocs.length > 0 || hasPlainDoc || resolver) scan.directories.push(findings);
  }
  return scan;
}

/** In it a `tokens.json` is no layer of the folder's name. */
export const isTokensFolder = (dir: string): boolean => /(^|\/)(design-)?tokens$/i.test(dir);

/** The paths of all documents that can be layers, relative to the root. */
export function documentsOf(scan: TokenTreeScan): string[] {
  return scan.directories.flatMap(({ dir, tokenDocs, hasPlainDoc }) =>
    [...tokenDocs, ...(hasPlainDoc ? [PLAIN_DOCUMENT] : [])].map((name) => childPath(dir, name)),
  );
}

export function isTokenDocument(fileName: string): boolean {
  return fileName.endsWith(TOKEN_FILE_SUFFIX) && fileName.length > TOKEN_FILE_SUFFIX.length;
}

/** What a document is called after, without its ending; one called only `tokens.json` after its folder, if it has one. */
export function layerNameOf(file: string): string {
  return file.replace(/[./]tokens\.json$|\.json$/, '');
}

export function childPath(dir: string, name: string): string {
  return dir === '' ? name : `${dir}/${name}`;
}

function isSkipped(name: string, depth: number): boolean {
  if (name.startsWith('.')) return name !== '.config';
  return SKIP_DIRECTORIES.has(name) || (depth === 0 && SKIP_AT_ROOT.has(name));
}

async function list(directory: string): Promise<Dirent[]> {
  return readdir(directory, { withFileTypes: true }).catch(() => []);
}
