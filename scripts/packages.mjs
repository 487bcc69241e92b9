// Runs on whatever Node the machine has: the packages bring the Node that everything else runs on.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const stamp = join(root, 'node_modules', '.installed-from');

/** Installs the locked packages when they are missing or the lock file changed. */
function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock && existsSync(ownNode())) return;
  if (process.platform === 'win32' && process.arch === 'arm64') {
    console.error('On Windows on ARM, Corvalen needs the x64 build of Node.js. Install it, and start again.');
    process.exit(1);
  }
  console.log('Installing packages (once, about a minute) …');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  // The notices about this machine's older Node don't apply: nothing runs on it.
  run(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { shell: process.platform === 'win32' });
  if (!existsSync(ownNode())) {
    run(process.execPath, ['installArchSpecificPackage'], { cwd: join(root, 'node_modules', 'node') });
  }
  writeFileSync(stamp, lock);
}

function ownNode() {
  return join(root, 'node_modules', 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node');
}

function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (!error && status === 0) return;
  console.error(
    `The packages could not be installed${error ? ` (${error.message})` : ''}. Check the network and try again.`,
  );
  process.exit(status || 1);
}

/** Goes on with a script of this folder under the application's own Node, and ends with it. */
export function continueWith(script) {
  installPackages();
  const child = spawn(ownNode(), ['--use-system-ca', join(root, 'scripts', script), ...process.argv.slice(2)], {
    cwd: root,
    stdio: 'inherit',
  });
  child.on('exit', (code) => process.exit(code ?? 1));
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal));
  // An npm that is told to end passes that on to no more than the shell between us.
  const parent = process.ppid;
  if (process.env.npm_lifecycle_event) {
    setInterval(() => process.ppid !== parent && child.kill(), 500).unref();
  }
}
