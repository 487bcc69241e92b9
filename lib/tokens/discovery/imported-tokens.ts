import { isMetadata } from '../../../common/tokens/token-tree.ts';
import { isRecord } from '../../../common/values/records.ts';

/** A token of a tree that others wrote: of the DTCG form (`$value`) or the older one (`value`). */
export interface ImportedToken {
  path: string;
  value: unknown;
}

export function collectTokens(document: unknown): ImportedToken[] {
  return collect(document, '');
}

export function collectTokenPaths(document: unknown): string[] {
  return collectTokens(document).map((token) => token.path);
}

function collect(value: unknown, path: string): ImportedToken[] {
  if (!isRecord(value)) return [];
  const key = ['$value', 'value'].find((name) => Object.hasOwn(value, name));
  if (key) return path === '' ? [] : [{ path, value: value[key] }];
  return Object.entries(value).flatMap(([name, child]) =>
    isMetadata(name, child) ? [] : collect(child, path === '' ? name : `${path}.${name}`),
  );
}
