/**
 * Makes a release for this machine's platform: an installation to hand out, and the archive with its signed feed
 * entry from which installed releases update themselves.
 *
 *     node scripts/make-release.ts --version 1.2.0 --notes notes.md
 */
import { readFileSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { ensureInterface, ensureNodeRuntime, root } from './prepare.ts';
import { publicHalf, publishRelease, signingKey } from './publish-release.ts';
import { writeInstallation, writeReleaseFolder } from './release-folder.ts';

const { values } = parseArgs({
  options: {
    version: { type: 'string', default: JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version },
    /** A Markdown file. */
    notes: { type: 'string' },
    feed: { type: 'string', default: 'https://releases.corvalen.app/' },
    key: { type: 'string', default: join(root, 'build', 'release-key.pem') },
    'sentry-dsn': { type: 'string' },
    out: { type: 'string', default: join(root, 'build', 'release') },
  },
});
const { version, feed, notes } = values;
const out = resolve(values.out);

ensureNodeRuntime();
await ensureInterface();
const key = signingKey(values.key);
const installation = join(out, 'Corvalen');
const release = join(installation, 'versions', version);
rmSync(installation, { recursive: true, force: true });
console.log(`Making Corvalen ${version} …`);
writeInstallation(installation, version);
writeReleaseFolder(root, release, { version, feed, publicKey: publicHalf(key), sentryDsn: values['sentry-dsn'] });
await publishRelease(release, join(out, 'feed'), key, {
  version,
  releaseNotes: notes && readFileSync(notes, 'utf8'),
});
console.log(`Installation: ${installation}\nTo be served at ${feed}: ${join(out, 'feed')}`);
