/** Ready for a path to be appended. */
export function withoutTrailingSlashes(address: string): string {
  return address.trim().replace(/(?<!\/)\/+$/, '');
}

/** The hosts of the web addresses in a text, each with its port where it has one of its own. */
export function hostsIn(text: string): string[] {
  const addresses = text.match(/\bhttps?:\/\/[^\s/?#"'`<>()[\]\\]+/gi) ?? [];
  return addresses.flatMap((address) => URL.parse(address)?.host ?? []);
}

/** As `hostsIn`, in what somebody has typed: "the logo of acme.com" names a host too. */
export function hostsNamedIn(words: string): string[] {
  const bare = words.match(/(?<![\w@./:-])(?:[a-z0-9-]+\.)+[a-z]{2,}(?::\d+)?(?![\w-])/gi) ?? [];
  return [...hostsIn(words), ...bare.map((host) => host.toLowerCase())];
}
