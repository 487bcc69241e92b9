import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** In which a package's own texts lie, beside the interface's build, whose packages are no longer files. */
const TEXTS = /(^|\/)(licen[cs]es?|copying|notice)([.-][\w.-]*)?$/i;
const LINE = '='.repeat(80);

/** Gathers the license texts of everything in a release folder into one file, each text once. */
export function writeLicenses(folder: string, name: string): void {
  const holders = new Map<string, string[]>();
  for (const path of readdirSync(folder, { recursive: true, encoding: 'utf8' }).sort()) {
    const file = path.replaceAll('\\', '/');
    if (!TEXTS.test(file) || /\.[cm]?[jt]s$/.test(file)) continue;
    const text = readFileSync(join(folder, path), 'utf8').replaceAll('\r\n', '\n').trim();
    holders.set(text, [...(holders.get(text) ?? []), packageOf(dirname(file))]);
  }
  const entries = [...holders].map(
    ([text, names]) => `${LINE}\n${[...new Set(names)].join('\n')}\n${LINE}\n\n${text}\n`,
  );
  writeFileSync(join(folder, name), entries.join('\n\n'));
}

function packageOf(folder: string): string {
  if (folder === 'dist') return "The packages in Corvalen's interface";
  // Node's own is kept among the assets: its packages for some systems come without.
  return folder.split(/node_modules\/|build-assets\//).at(-1) ?? folder;
}
