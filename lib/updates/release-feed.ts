import { createPublicKey, verify } from 'node:crypto';
import { valid } from 'semver';
import type { ReleaseFile, UpdateInfo } from '../../common/desktop/updates.ts';
import { isRecord } from '../../common/values/records.ts';

const LIMIT_MS = 30_000;

export interface FeedSettings {
  /** The folder that holds the feed. */
  address: string;
  /** Ed25519, as base64 of its DER form. Its other half signs the releases. */
  publicKey: string;
  /** For tests: a feed without encryption, on this machine only. */
  allowLoopbackHttp?: boolean;
}

/** A release in its feed. The signature covers all the rest. */
export type SignedRelease = UpdateInfo & {
  platform: string;
  signature: string;
  /** Grows with everything that the feed ever states, so that an old one can't be passed off as today's. */
  statement?: number;
  /** What the first archive takes once it is unpacked, in bytes. */
  unpackedSize?: number;
};

/** Each platform has a feed of its own. */
export function feedName(platform = currentPlatform()): string {
  return `latest-${platform}.json`;
}

export function currentPlatform(): string {
  return `${process.platform}-${process.arch}`;
}

/** What a release's signature is made of. */
export function signedText(release: Omit<SignedRelease, 'signature'>): Buffer {
  return Buffer.from(JSON.stringify(release));
}

export async function readFeed(settings: FeedSettings): Promise<Omit<SignedRelease, 'platform' | 'signature'>> {
  const response = await fetchSecurely(new URL(feedName(), withTrailingSlash(settings.address)), settings, {
    signal: AbortSignal.timeout(LIMIT_MS),
  });
  // A network that asks for a sign-in answers with its own page.
  const release: unknown = await response.json().catch(() => null);
  if (!isRelease(release)) throw new Error('The release feed holds no release.');
  const { signature, ...signed } = release;
  const key = createPublicKey({ key: Buffer.from(settings.publicKey, 'base64'), format: 'der', type: 'spki' });
  if (!verify(null, signedText(signed), key, Buffer.from(signature, 'base64'))) {
    throw new Error('The release feed is not signed by Corvalen.');
  }
  const { platform, ...info } = signed;
  if (platform !== currentPlatform()) throw new Error(`The release feed is for ${platform}.`);
  return info;
}

export function fetchFile(file: ReleaseFile, settings: FeedSettings, signal: AbortSignal): Promise<Response> {
  return fetchSecurely(new URL(file.url, withTrailingSlash(settings.address)), settings, { signal });
}

async function fetchSecurely(address: URL, settings: FeedSettings, options: RequestInit): Promise<Response> {
  requireSecure(address, settings);
  const response = await fetch(address, options);
  // It may have led elsewhere.
  requireSecure(new URL(response.url), settings);
  if (!response.ok) throw new Error(`The release feed answered ${response.status} for ${address}.`);
  return response;
}

function requireSecure({ protocol, hostname, href }: URL, { allowLoopbackHttp }: FeedSettings): void {
  const isLoopback = allowLoopbackHttp === true && protocol === 'http:' && hostname === '127.0.0.1';
  if (protocol !== 'https:' && !isLoopback) throw new Error(`Releases come over https only, not from ${href}.`);
}

function isRelease(value: unknown): value is SignedRelease {
  if (!isRecord(value) || !Array.isArray(value.files) || !isFile(value.files[0])) return false;
  // It becomes the name of a folder.
  const isVersion = typeof value.version === 'string' && valid(value.version) === value.version;
  const numbers = [value.statement, value.unpackedSize];
  const areNumbers = numbers.every((number) => number === undefined || Number.isSafeInteger(number));
  return isVersion && areNumbers && typeof value.signature === 'string';
}

function isFile(value: unknown): boolean {
  return (
    isRecord(value) &&
    typeof value.url === 'string' &&
    typeof value.sha512 === 'string' &&
    Number.isSafeInteger(value.size)
  );
}

function withTrailingSlash(address: string): string {
  return address.endsWith('/') ? address : `${address}/`;
}
