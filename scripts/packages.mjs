// Runs on whatever Node the machine has: the packages bring the Node that everything else runs on.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const packages = join(root, 'node_modules');
const stamp = join(packages, '.installed-from');
const exe = process.platform === 'win32' ? '.exe' : '';
const ownNode = join(packages, 'node', 'bin', `node${exe}`);

const QUIETLY = '--no-audit --no-fund --no-update-notifier --loglevel=error';
const LONG_MS = 120_000;
/** Where Linux systems keep the certificates that they trust. */
const SYSTEM_CERTIFICATES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
];

/** Installs the locked packages when they are missing or the lock file changed. */
async function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  // Without its own Node, an installation was broken off.
  const installed = existsSync(stamp) && existsSync(ownNode) ? readFileSync(stamp, 'utf8') : '';
  const whole = `${lock} whole`;
  if (installed === whole) return;
  if (process.platform === 'win32' && process.arch === 'arm64') {
    console.error('On Windows on ARM, Corvalen needs the x64 build of Node.js. Install it, and start again.');
    process.exit(1);
  }
  requireWritable();
  console.log(`${installed ? 'Updating' : 'Installing'} packages (once, about a minute) …`);
  if (!installed) await installWithMachinesNode();
  await installWithOwnNode();
  writeFileSync(stamp, whole);
}

/** On a disk that can only be read, npm itself speaks of a missing file. */
function requireWritable() {
  const trial = `${stamp}.trial`;
  try {
    mkdirSync(packages, { recursive: true });
    writeFileSync(trial, '');
    rmSync(trial);
  } catch {
    console.error(`The packages could not be installed. ${notWritable(root)}`);
    process.exit(1);
  }
}

/** Brings the Node that the rest is left to. */
async function installWithMachinesNode() {
  // The notices about this machine's older Node don't apply: nothing runs on it.
  await run(`npm ci ${QUIETLY}`, [], { shell: true });
  if (!existsSync(ownNode)) {
    await run(process.execPath, ['installArchSpecificPackage'], { cwd: join(packages, 'node') });
  }
}

/**
 * Adds what is missing. npm installs no optional package that doesn't fit the Node it runs on: for an older one, that is
 * half a bundler.
 */
async function installWithOwnNode() {
  // A copy, since npm may replace the original, and Windows removes no program that runs.
  const node = join(packages, `.own-node${exe}`);
  copyFileSync(ownNode, node);
  const npm = join(packages, 'npm', 'bin', 'npm-cli.js');
  await run(node, [npm, 'install', '--no-save', ...QUIETLY.split(' ')]);
  rmSync(node);
}

/** Resolves once the command has done its work. Where it can't, this process ends. */
function run(command, args, options) {
  const certificates = process.platform === 'linux' && SYSTEM_CERTIFICATES.find(existsSync);
  const env = {
    // Only a newer Node knows the first, and takes the second along.
    NODE_USE_SYSTEM_CA: '1',
    ...(certificates && { NODE_EXTRA_CA_CERTS: certificates }),
    ...process.env,
  };
  const patience = setTimeout(() => {
    console.log('npm still waits for its registry. Behind a proxy, HTTPS_PROXY has to name that.');
  }, LONG_MS);
  return new Promise((resolve) => {
    const child = spawn(command, args, { cwd: root, env, stdio: ['inherit', 'inherit', 'pipe'], ...options });
    let complaints = '';
    child.stderr.on('data', (text) => {
      complaints += text;
      process.stderr.write(text);
    });
    child.on('error', (error) => (complaints += error.message));
    child.on('close', (code) => {
      clearTimeout(patience);
      if (code === 0) return resolve();
      console.error(`The packages could not be installed. ${nextStep(complaints)}`);
      process.exit(1);
    });
  });
}

function nextStep(complaints) {
  if (/\b(SELF_SIGNED_CERT|DEPTH_ZERO|UNABLE_TO_(GET|VERIFY))/.test(complaints)) {
    return 'Node.js refused the certificate of the registry or of a proxy before it. Name that in NODE_EXTRA_CA_CERTS, or install Node.js 24.6 or later, which trusts what the system trusts.';
  }
  if (/\b(EACCES|EPERM|EROFS)\b/.test(complaints)) {
    const [, place = root] = /^npm \S+ path (.+)$/m.exec(complaints) ?? [];
    return notWritable(place);
  }
  return 'Check the network and try again.';
}

function notWritable(place) {
  return `${place} can't be written. Change its rights, or move Corvalen to a folder of your own, and try again.`;
}

/** Goes on with a script of this folder under the application's own Node, and ends with it. */
export async function continueWith(script) {
  await installPackages();
  const child = spawn(ownNode, ['--use-system-ca', join(root, 'scripts', script), ...process.argv.slice(2)], {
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
