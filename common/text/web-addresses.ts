/** Ready for a path to be appended. */
export function withoutTrailingSlashes(address: string): string {
  return address.trim().replace(/(?<!\/)\/+$/, '');
}

/** The hosts of the web addresses in a text, each with its port where it has one of its own. */
export function hostsIn(text: string): string[] {
  const addresses = text.match(/\bhttps?:\/\/[^\s/?#"'`<>()[\]\\]+/gi) ?? [];
  return addresses.flatMap((address) => URL.parse(address)?.host ?? []);
}

/**
 * The ends of hosts that no file has: "README.md", "setup.py" and "logo.ai" would all be hosts by their looks. Any other
 * host needs its "https://".
 */
const PLAIN_ENDS =
  'com|org|net|edu|gov|io|dev|design|studio|agency|digital|cloud|online|site|website|shop|store|biz|eu|uk|de|at|ch|fr|it|es|nl|be|dk|se|no|fi|ie|gr|cz|hu|ro|ua|us|ca|mx|au|nz|jp|cn|hk|tw|kr|sg|za|il';
const BARE_HOST = new RegExp(`(?<![\\w@./:-])(?:[a-z0-9-]+\\.)+(?:${PLAIN_ENDS})(?::\\d+)?(?![\\w-]|\\.\\w)`, 'gi');

/** As `hostsIn`, in what somebody has typed: "the logo of acme.com" names a host too. */
export function hostsNamedIn(words: string): string[] {
  const bare = words.match(BARE_HOST) ?? [];
  return [...hostsIn(words), ...bare.map((host) => host.toLowerCase())];
}

/** Numbers that no router of the internet carries on, and names that only a network's own server knows. */
const NEARBY = [
  /^[^.:]+$/,
  /\.(?:localhost|local|lan|internal|home\.arpa)$/,
  // Servers that listen everywhere call themselves 0.0.0.0.
  /^(?:0|127|10)\.\d+\.\d+\.\d+$/,
  /^(?:192\.168|169\.254)\.\d+\.\d+$/,
  /^172\.(?:1[6-9]|2\d|3[01])\.\d+\.\d+$/,
  /^100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7])\.\d+\.\d+$/,
  /^\[(?:::1?|f[cd][\da-f]{2}:.*|fe[89ab][\da-f]:.*)\]$/,
];

/** Whether an address lies on this machine or in the own network. */
export function isNearby(address: string): boolean {
  const host = URL.parse(address)?.hostname.replace(/\.$/, '');
  return host !== undefined && host !== '' && NEARBY.some((pattern) => pattern.test(host));
}
