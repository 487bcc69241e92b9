/**
 * Installs packages while nobody has asked for it, so that nothing of them runs. Scripts stay off, but for one from git npm
 * goes by the settings that lie in there, and these name programs: such a package waits until somebody installs them all.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parsedJson } from '../../common/text/json-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { upwards } from '../files/folders.ts';
import { ProcessFailure } from '../process/run-process.ts';
import { type ExecOptions, execNpm, QUIETLY } from '../process/spawn-utils.ts';

/** From git or a web address, also as "owner/repository". */
const ELSEWHERE = /^(git[+@:]|https?:|ssh:|(github|gitlab|bitbucket|gist):)|^[\w-]+\/[\w.-]+(#.*)?$/i;
const REFUSED = /Refusing to fetch "(@?[^@"]+)@/;

/** The library's packages from git or a web address that aren't installed yet. */
export function waitingPackages(libraryDir: string): string[] {
  return fromElsewhere(libraryDir).filter((name) => !isInstalled(name, libraryDir));
}

/** Installs all others. Answers the names of those that wait. */
export async function installQuietly(
  folder: string,
  args: readonly string[],
  { env, ...options }: ExecOptions,
): Promise<string[]> {
  const waiting = waitingPackages(folder);
  for (;;) {
    // To remove one that isn't there brings all others, and never looks for that one.
    const command = waiting.length > 0 ? ['uninstall', '--no-save', ...waiting] : ['install'];
    try {
      await execNpm([...command, ...args], { ...options, cwd: folder, env: { ...env, ...QUIETLY } });
      return waiting;
    } catch (error) {
      // One that is installed has another version by now.
      const [, refused = ''] = REFUSED.exec(error instanceof ProcessFailure ? error.stderr : '') ?? [];
      if (waiting.includes(refused) || !fromElsewhere(folder).includes(refused)) throw error;
      waiting.push(refused);
    }
  }
}

function fromElsewhere(folder: string): string[] {
  const path = join(folder, 'package.json');
  const manifest = fieldsOf(existsSync(path) ? parsedJson(readFileSync(path, 'utf8')) : null);
  const wanted = [manifest.dependencies, manifest.devDependencies].flatMap((packages) =>
    Object.entries(fieldsOf(packages)),
  );
  return wanted.flatMap(([name, version]) => (ELSEWHERE.test(String(version)) ? [name] : []));
}

function isInstalled(name: string, folder: string): boolean {
  const places = upwards(folder).flatMap((one) => [join(one, 'node_modules', name), join(one, '.pnp.cjs')]);
  return places.some((place) => existsSync(place));
}
