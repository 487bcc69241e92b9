/*
 * Installs packages with the real npm, from a registry that the test process serves itself, into a
 * library in a temporary home. The tests share that home, library and registry, so what one
 * installs is still there for the next. A package is published first, then installed, and the
 * library's files show the result. The stubbed variables reach npm because installDependency hands
 * on process.env.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { installDependency } from './install-dependency.ts';

const registry = new StandInServer();
let home: string;
let root: string;
let library: string;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'corvalen-home-'));
  root = join(home, 'ds');
  library = join(root, 'platforms/react/ds-lib');
  await mkdir(library, { recursive: true });
  await writeFile(join(library, 'package.json'), '{"name": "ds"}');
  await registry.start();
  vi.stubEnv('HOME', home);
  vi.stubEnv('npm_config_registry', registry.address);
  // The test run's own npm may be a quiet one.
  vi.stubEnv('npm_config_loglevel', 'notice');
});

afterAll(async () => {
  vi.unstubAllEnvs();
  await registry.stop();
  await rm(home, { recursive: true });
});

/**
 * Packs the package and answers npm's two requests, for the description and for the archive. Calls
 * write over the same package folder, so they have to be awaited one after the other.
 */
async function publish(name: string, version: string): Promise<void> {
  await mkdir(join(home, 'package'), { recursive: true });
  const scripts = { postinstall: `echo ran > ${join(home, 'ran')}` };
  await writeFile(join(home, 'package/package.json'), JSON.stringify({ name, version, scripts }));
  const archive = execFileSync('tar', ['-cz', '-C', home, 'package']);
  const integrity = `sha512-${createHash('sha512').update(archive).digest('base64')}`;
  const dist = { tarball: `${registry.address}/-/${name}.tgz`, integrity };
  const versions = { [version]: { name, version, dist, scripts, hasInstallScript: true } };
  registry
    .on('GET', `/${name.replace('/', '%2f')}`, () => ({ body: { name, 'dist-tags': { latest: version }, versions } }))
    .on('GET', `/-/${name}.tgz`, () => ({ body: archive }));
}

test('packages asked for at the same time all arrive', async () => {
  await publish('@scope/tokens', '2.1.0');
  await publish('left', '1.0.0');
  const installed = await Promise.all([
    installDependency(root, { packageName: '@scope/tokens', version: '^2.0.0', isDev: true }),
    installDependency(root, { packageName: 'left' }),
  ]);
  expect(installed).toMatchObject([
    { ok: true, package: '@scope/tokens@^2.0.0' },
    { ok: true, package: 'left' },
  ]);
  // npm saves the version it found, not the range asked for, so "^2.0.0" became "^2.1.0". Both
  // entries are there only if neither run wrote over the other's package.json.
  expect(JSON.parse(await readFile(join(library, 'package.json'), 'utf8'))).toMatchObject({
    dependencies: { left: '^1.0.0' },
    devDependencies: { '@scope/tokens': '^2.1.0' },
  });
});

test('no script of a package runs: nobody was asked whether it may', async () => {
  await publish('curious', '1.0.0');
  await installDependency(root, { packageName: 'curious' });
  // An install that put nothing here would leave no "ran" either, so this has to hold first.
  expect(existsSync(join(library, 'node_modules/curious/package.json'))).toBe(true);
  expect(existsSync(join(home, 'ran'))).toBe(false);
});

test('a failing install says why', async () => {
  await expect(installDependency(root, { packageName: 'absent' })).rejects.toThrow('404');
});

const NAME = 'Invalid package name';
const VERSION = 'Invalid package version';

// "evil.tgz" fits the pattern for a name and the one for a tag, and falls only to the check for
// archive endings.
test.each([
  ['MyPackage', undefined, NAME],
  ['--global', undefined, NAME],
  ['../evil', undefined, NAME],
  ['evil.tgz', undefined, NAME],
  ['left', 'https://evil.test/x.tgz', VERSION],
  ['left', 'npm:other@1', VERSION],
  ['left', 'git+ssh://git@evil.test/x', VERSION],
  ['left', 'someone/repository', VERSION],
  ['left', 'file:../x', VERSION],
  ['left', 'evil.tgz', VERSION],
])('%j in version %j is refused before npm runs', async (packageName, version, sentence) => {
  // Earlier tests have left requests in the list, so it is compared with its length before, not
  // with zero.
  const asked = registry.received.length;
  await expect(installDependency(root, { packageName, version })).rejects.toThrow(sentence);
  expect(registry.received).toHaveLength(asked);
});
