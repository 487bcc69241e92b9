import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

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

/** Paths are relative to the root, with "/"; the root itself is "". */
export interface DirectoryFindings {
  dir: string;
  tokenDocs: string[];
  /** A `tokens.json`, which can be a layer that bears the name of its folder. */
  hasPlainDoc: boolean;
  resolver: boolean;
  children: string[];
}

export interface TokenTreeScan {
  directories: DirectoryFindings[];
  cssFiles: string[];
  truncated: boolean;
  entriesScanned: number;
  limits: ScanLimits;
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
  const scan: TokenTreeScan = { directories: [], cssFiles: [], truncated: false, entriesScanned: 0, limits };
  const queue = [{ dir: '', depth: 0 }];
  for (const { dir, depth } of queue) {
    const entries = await list(join(root, dir));
    scan.entriesScanned += entries.length;
    if (scan.entriesScanned > limits.maxEntries) scan.truncated = true;

    const findings: DirectoryFindings = { dir, tokenDocs: [], hasPlainDoc: false, resolver: false, children: [] };
    for (const entry of entries) {
      const path = childPath(dir, entry.name);
      if (entry.isDirectory()) {
        if (isSkipped(entry.name, depth)) continue;
        findings.children.push(entry.name);
        if (depth + 1 > limits.maxDepth) scan.truncated = true;
        else if (scan.entriesScanned <= limits.maxEntries) queue.push({ dir: path, depth: depth + 1 });
      } else if (entry.isFile()) {
        if (isTokenDocument(entry.name)) findings.tokenDocs.push(entry.name);
        else if (entry.name === 'resolver.json') findings.resolver = true;
        else if (entry.name === PLAIN_DOCUMENT) findings.hasPlainDoc = true;
        else if (entry.name.endsWith('.css')) {
          if (scan.cssFiles.length < limits.maxCssFiles) scan.cssFiles.push(path);
          else scan.truncated = true;
        }
      }
    }
    findings.tokenDocs.sort();
    const { tokenDocs, hasPlainDoc, resolver, children } = findings;
    if (tokenDocs.length > 0 || hasPlainDoc || resolver || children.length > 0) {
      scan.directories.push(findings);
    }
  }
  return scan;
}

/** The paths of all documents that can be layers, relative to the root. */
export function documentsOf(scan: TokenTreeScan): string[] {
  return scan.directories.flatMap(({ dir, tokenDocs, hasPlainDoc }) =>
    [...tokenDocs, ...(hasPlainDoc ? [PLAIN_DOCUMENT] : [])].map((name) => childPath(dir, name)),
  );
}

export function isTokenDocument(fileName: string): boolean {
  return fileName.endsWith(TOKEN_FILE_SUFFIX) && fileName.length > TOKEN_FILE_SUFFIX.length;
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
