/*
 * Fetches the picture that a tool's answer only points at and gives it in base 64. The address
 * comes from patterns, or from a model where they find none, and must be an https one on a listed
 * Figma host. Redirects are followed by hand, so that each new target is checked before it is
 * requested. Whatever goes wrong on the way ends in undefined.
 */
import { lookup } from 'node:dns/promises';
import { BlockList, isIP } from 'node:net';
import type { HttpClient } from '../account/control-plane.ts';
import { readUpTo } from '../files/limited-body.ts';
import { extractUrlWithLLM } from '../model/ask-once.ts';
import { FIGMA_MCP_URL } from './remote-tools.ts';

/**
 * Compared as whole names, so a subdomain that isn't listed doesn't count. The model is given the
 * same list.
 */
const FIGMA_IMAGE_URL_HOSTS: ReadonlySet<string> = new Set([
  new URL(FIGMA_MCP_URL).hostname,
  'figma.com',
  'www.figma.com',
]);
const FIGMA_IMAGE_MAX_BYTES = 10 * 1024 * 1024;
const FIGMA_IMAGE_FETCH_TIMEOUT_MS = 15_000;
/**
 * Three redirects make four requests at most; a fourth redirect gives up.
 */
const MAX_REDIRECTS = 3;

/**
 * A cheap first look, which keeps the model from being asked about texts that mention no picture.
 */
const ASSET_TEXT = /figma\.com\/api\/mcp\/asset|image_url|screenshot.*(png|url)/i;
/**
 * In order of preference: where several match, the first with an acceptable host is taken.
 */
const ADDRESSES = [
  /"image_url"\s*:\s*"(https:\/\/[^"]+)"/,
  /curl\s+-o\s+\S+\s+["'](https:\/\/[^"']+)["']/,
  /(https:\/\/(?:www\.|mcp\.)?figma\.com\/api\/mcp\/asset\/[^\s"')]+)/,
];

/** What has to be outside: the network, and the names in it. */
export interface AssetSources {
  http?: HttpClient;
  addressesOf?: (host: string) => Promise<string[]>;
  askModel?: typeof extractUrlWithLLM;
}

/** The picture that a text points at, in base 64. Never fails: an answer is worth having without it. */
export async function recoverScreenshot(text: string, sources: AssetSources = {}): Promise<string | undefined> {
  if (!ASSET_TEXT.test(text)) return undefined;
  const { askModel = extractUrlWithLLM } = sources;
  const question = {
    description: 'Figma screenshot asset (a downloadable PNG)',
    hostAllowlist: FIGMA_IMAGE_URL_HOSTS,
  };
  const address = findImageUrlWithRegex(text) ?? (await askModel(text, question).catch(() => null));
  return address ? fetchImageAsBase64(address, sources).catch(() => undefined) : undefined;
}

function findImageUrlWithRegex(text: string): string | null {
  // A pattern without a match gives an empty string, which URL.parse turns into null instead of
  // throwing.
  const found = ADDRESSES.map((pattern) => URL.parse(pattern.exec(text)?.[1] ?? ''));
  return found.find((address) => address && isFigmaAsset(address))?.href ?? null;
}

const isFigmaAsset = ({ protocol, hostname }: URL) => protocol === 'https:' && FIGMA_IMAGE_URL_HOSTS.has(hostname);

async function fetchImageAsBase64(
  address: string,
  { http = globalThis, addressesOf = resolved }: AssetSources,
): Promise<string | undefined> {
  // One signal for all requests, so the 15 seconds cover the whole chain and not each hop.
  const signal = AbortSignal.timeout(FIGMA_IMAGE_FETCH_TIMEOUT_MS);
  let target = new URL(address);
  // Addresses from the model haven't been checked yet, unlike those from the patterns.
  if (!isFigmaAsset(target)) return undefined;
  for (let redirects = 0; ; redirects += 1) {
    const response = await http.fetch(target.href, { redirect: 'manual', credentials: 'omit', signal });
    if (response.ok) return (await readUpTo(FIGMA_IMAGE_MAX_BYTES, response))?.toString('base64');
    // An answer that nobody reads would hold its connection.
    await response.body?.cancel();
    const location = response.status >= 300 && response.status < 400 && response.headers.get('location');
    if (!location) return undefined;
    // A location may be relative, so it is resolved against the address that sent it.
    target = new URL(location, target);
    // Figma keeps its pictures with others, and a redirect could just as well lead into the user's own network.
    if (redirects === MAX_REDIRECTS || target.protocol !== 'https:') return undefined;
    // URL keeps the brackets of an IPv6 host, which isIP doesn't know: [::1] becomes ::1.
    const host = target.hostname.replace(/^\[|\]$/g, '');
    // A name can have several addresses; a single one in the user's own network is enough to stop.
    if ((await addressesOf(host)).some(isOwnNetwork)) return undefined;
  }
}

async function resolved(host: string): Promise<string[]> {
  if (isIP(host)) return [host];
  // Without "all", lookup gives just one address and the others would go unchecked.
  return (await lookup(host, { all: true })).map(({ address }) => address);
}

const OWN_NETWORKS = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  OWN_NETWORKS.addSubnet(network, prefix, 'ipv4');
}
// With 127 bits, the first entry covers exactly two addresses, :: and ::1.
for (const [network, prefix] of [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
] as const) {
  OWN_NETWORKS.addSubnet(network, prefix, 'ipv6');
}

function isOwnNetwork(address: string): boolean {
  // The family has to be named, since check takes an address without one for IPv4.
  return OWN_NETWORKS.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');
}
