import { dirname } from 'node:path';
import { validRange } from 'semver';
import { parsedJson } from '../../common/text/json-text.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { findPackageDir } from '../files/installed-packages.ts';

/** The entries of a manifest that describe the package. All others are read by npm, or by a tool as its settings. */
const DESCRIBING =
  /^(name|version|description|private|license|author|contributors|keywords|homepage|repository|bugs|type|main|module|types|svelte|style|exports|files|sideEffects|engines|peerDependenciesMeta)$/i;
const DEPENDENCIES = /^(dev|peer|optional)?dependencies$/i;

/** Whether a change to a `package.json` only describes the package, or its wishes for packages of the registry. */
export function onlyDescribes(file: string, before: string, after: string): boolean {
  const [old, next] = [before, after].map(parsedJson);
  if (!isRecord(next) || takesPlaceOfOther(file, old, next)) return false;
  const [known, wanted] = [runningEntries(old), runningEntries(next)];
  const isNew = ([key, value]: [string, string]) => known.get(key) !== value;
  // A wish that is gone installs nothing.
  const isMissed = (key: string) => !wanted.has(key) && !key.startsWith('from elsewhere: ');
  return ![...wanted].some(isNew) && ![...known.keys()].some(isMissed);
}

/** Under its own name Node.js finds the package itself first: a tool that asks for another one of that name would run it. */
function takesPlaceOfOther(file: string, old: unknown, { name, ...wanted }: Record<string, unknown>): boolean {
  if (typeof name !== 'string' || (isRecord(old) && old.name === name)) return false;
  const wishes = Object.entries(wanted).filter(([key]) => DEPENDENCIES.test(key));
  return wishes.some(([, packages]) => isRecord(packages) && name in packages) || isInstalled(name, file);
}

/** Some programs that run TypeScript find a package where the `paths` of a `tsconfig.json` say. */
export function leadsToOther(file: string, before: string, after: string): boolean {
  const named = (text: string) =>
    [...text.matchAll(/"([^"]*)"\s*:\s*\[/g)].map(([, path = '']) => path.replace(/\/?\*$/, ''));
  const known = named(before);
  return named(after).some((name) => !known.includes(name) && (name === '' || isInstalled(name, file)));
}

function isInstalled(name: string, file: string): boolean {
  return findPackageDir(dirname(file), name) !== null;
}

function runningEntries(manifest: unknown): Map<string, string> {
  const entries = Object.entries(fieldsOf(manifest)).filter(([key]) => !DESCRIBING.test(key));
  return new Map(
    entries.flatMap(([key, value]): [string, string][] => {
      if (!DEPENDENCIES.test(key) || !isRecord(value)) return [[key, JSON.stringify(value)]];
      // A folder, a repository, a web address or another package's name brings whatever lies there.
      const others = Object.entries(value).filter(([, version]) => typeof version !== 'string' || !validRange(version));
      return others.map(([name, version]) => [`from elsewhere: ${name}`, JSON.stringify(version)]);
    }),
  );
}
