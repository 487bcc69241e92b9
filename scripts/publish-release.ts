/** A release folder's archive and its signed entry in the feed. */
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { constants } from 'node:zlib';
import { create } from 'tar';
import { currentPlatform, feedName, type SignedRelease, signedText } from '../lib/updates/release-feed.ts';

/** What a file takes on most disks is a multiple of this. */
const BLOCK = 4096;

export interface ReleaseNews {
  version: string;
  releaseNotes?: string | undefined;
}

/** Writes both into the feed's folder, which is served as it is. */
export async function publishRelease(
  releaseFolder: string,
  feedFolder: string,
  privateKey: string,
  { version, releaseNotes }: ReleaseNews,
): Promise<void> {
  mkdirSync(feedFolder, { recursive: true });
  const name = `corvalen-${version}-${currentPlatform()}.tar.zst`;
  const archive = join(feedFolder, name);
  const zstd = { params: { [constants.ZSTD_c_compressionLevel]: 10 } };
  await create({ file: archive, cwd: releaseFolder, zstd, portable: true }, ['.']);

  const bytes = readFileSync(archive);
  const sha512 = createHash('sha512').update(bytes).digest('base64');
  state(feedFolder, privateKey, {
    version,
    platform: currentPlatform(),
    files: [{ url: name, sha512, size: bytes.length }],
    unpackedSize: sizeOf(releaseFolder),
    releaseDate: new Date().toISOString(),
    ...(releaseNotes && { releaseNotes }),
  });
}

/** Has the feed name an earlier release again, whose archive and entry it still holds. */
export function returnToRelease(feedFolder: string, privateKey: string, version: string): void {
  const entry = join(feedFolder, entryName(version));
  if (!existsSync(entry)) throw new Error(`${feedFolder} holds no release ${version} for ${currentPlatform()}.`);
  const { signature, ...release } = JSON.parse(readFileSync(entry, 'utf8')) as SignedRelease;
  state(feedFolder, privateKey, release);
}

const entryName = (version: string) => `corvalen-${version}-${currentPlatform()}.json`;

/** Signs what the feed says from now on. An installation follows no statement that is older than one it has seen. */
function state(feedFolder: string, privateKey: string, release: Omit<SignedRelease, 'signature'>): void {
  const feed = join(feedFolder, feedName());
  const before = existsSync(feed) ? ((JSON.parse(readFileSync(feed, 'utf8')) as SignedRelease).statement ?? 0) : 0;
  // By the clock, so that the numbers go on when the folder is lost or a feed is made elsewhere.
  const statement = Math.max(before + 1, Date.now());
  const stated = { ...release, statement };
  const signature = sign(null, signedText(stated), createPrivateKey(privateKey)).toString('base64');
  const text = `${JSON.stringify({ ...stated, signature }, null, 2)}\n`;
  for (const file of [join(feedFolder, entryName(release.version)), feed]) writeFileSync(file, text);
}

function sizeOf(folder: string): number {
  const sizes = readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => {
    const { size } = lstatSync(join(folder, name));
    return Math.ceil(size / BLOCK) * BLOCK;
  });
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** The key that signs releases, made at the first use. Whoever has it can update every installation. */
export function signingKey(file: string): string {
  if (!existsSync(file)) {
    mkdirSync(dirname(file), { recursive: true });
    const { privateKey } = generateKeyPairSync('ed25519');
    writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 });
  }
  return readFileSync(file, 'utf8');
}

/** As a release carries it. */
export function publicHalf(privateKey: string): string {
  return createPublicKey(privateKey).export({ type: 'spki', format: 'der' }).toString('base64');
}
