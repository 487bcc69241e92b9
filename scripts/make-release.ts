/**
 * Makes a release for this machine's platform: an archive to hand out, which unpacks to an installation, and the one
 * with its signed feed entry from which installed releases update themselves.
 *
 *     node scripts/make-release.ts --version 1.2.0 --notes notes.md
 *     node scripts/make-release.ts --return-to 1.1.0    withdraws what came after
 */
import { readFileSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { writeInstallationArchive } from './installation-archive.ts';
import { ensureInterface, ensureNodeRuntime, root } from './prepare.ts';
import { publicHalf, publishRelease, returnToRelease, signingKey } from './publish-release.ts';
import { writeInstallation, writeReleaseFolder } from './release-folder.ts';

const { values } = parseArgs({
  options: {
    version: { type: 'string', default: JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version },
    /** A Markdown file. */
    notes: { type: 'string' },
    feed: { type: 'string', default: 'https://releases.corvalen.app/' },
    key: { type: 'string', default: join(root, 'build', 'release-key.pem') },
    'sentry-dsn': { type: 'string' },
    /** A version whose files the feed's folder still holds. */
    'return-to': { type: 'string' },
    out: { type: 'string', default: join(root, 'build', 'release') },
  },
});
const { version, feed, notes } = values;
const out = resolve(values.out);
const feedFolder = join(out, 'feed');

if (values['return-to']) {
  try {
    returnToRelease(feedFolder, signingKey(values.key), values['return-to']);
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
  console.log(`The feed names ${values['return-to']} again. To be served at ${feed}: ${feedFolder}`);
  process.exit();
}

ensureNodeRuntime();
await ensureInterface();
const key = signingKey(values.key);
const installation = join(out, 'Corvalen');
const release = join(installation, 'versions', version);
rmSync(installation, { recursive: true, force: true });
console.log(`Making Corvalen ${version} …`);
writeInstallation(installation, version);
writeReleaseFolder(root, release, { version, feed, publicKey: publicHalf(key), sentryDsn: values['sentry-dsn'] });
await publishRelease(release, feedFolder, key, {
  version,
  releaseNotes: notes && readFileSync(notes, 'utf8'),
});
const archive = await writeInstallationArchive(installation, version);
console.log(`To hand out: ${archive}\nTo be served at ${feed}: ${feedFolder}`);
