// The way back from an update whose code fails at its start. Launchers are never replaced, so it starts in the update itself, of
// which anything may be missing: this needs Node alone.
import { spawn } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';

/** Starts the version before instead, unless this one has started well before. Answers whether it does. */
export function startVersionBefore() {
  const own = dirname(import.meta.dirname);
  const versions = dirname(own);
  const installation = dirname(versions);
  const named = (name) => {
    const file = join(installation, name);
    return existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
  };
  const version = named('version-before');
  const before = join(versions, version);
  const main = join(before, 'main', 'main.mjs');
  if (!version || before === own || named('current') !== basename(own) || !existsSync(main)) return false;
  try {
    // The updater installs no such archive again.
    copyFileSync(join(own, '.archive'), join(installation, 'failed-archive'));
    writeFileSync(join(installation, 'current.tmp'), `${version}\n`);
    renameSync(join(installation, 'current.tmp'), join(installation, 'current'));
    // That one has started here before, and isn't put to the test again.
    rmSync(join(installation, 'version-before'));
  } catch {
    // Who may not write there gets the version before at each start.
  }
  // Each has its own Node, at the same place.
  const node = join(before, relative(own, process.execPath));
  spawn(node, [...process.execArgv, main, ...process.argv.slice(2)], { detached: true, stdio: 'ignore' }).unref();
  return true;
}
