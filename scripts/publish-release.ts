/** A release folder's archive and its signed entry in the feed. */
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { constants } from 'node:zlib';
import { create } from 'tar';
import { currentPlatform, feedName, signedText } from '../lib/updates/release-feed.ts';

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
  const release = {
    version,
    platform: currentPlatform(),
    files: [{ url: name, sha512, size: bytes.length }],
    releaseDate: new Date().toISOString(),
    ...(releaseNotes && { releaseNotes }),
  };
  const signature = sign(null, signedText(release), createPrivateKey(privateKey)).toString('base64');
  writeFileSync(join(feedFolder, feedName()), `${JSON.stringify({ ...release, signature }, null, 2)}\n`);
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
