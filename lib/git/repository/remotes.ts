import type { GitRemote } from '../../../common/project/git.ts';
import { git, gitFields, otherwise, type Repository } from '../git-command.ts';

/** The one that the project is exchanged with: "origin", else the first by name. */
export async function mainRemote(repository: Repository): Promise<GitRemote | null> {
  const settings = await gitFields(repository, ['config', '-z', '--get-regexp', '^remote\\..+\\.']).catch(
    otherwise([]),
  );
  const urls = new Map<string, string>();
  for (const setting of settings) {
    const [, name, key, value] = /^remote\.([^\n]+)\.([^.\n]+)(?:\n(.*))?$/s.exec(setting) ?? [];
    if (name) urls.set(name, key === 'url' && value ? value : (urls.get(name) ?? ''));
  }
  const name = urls.has('origin') ? 'origin' : [...urls.keys()].sort()[0];
  return name === undefined ? null : { name, ...parseRemoteUrl(urls.get(name) as string) };
}

/** The remote branch that one follows, by its ref here, and whose it is; null for a branch that follows none. */
export async function upstreamOf(
  repository: Repository,
  branch: string,
): Promise<{ remote: string; ref: string } | null> {
  if (branch === '') return null;
  const format = '--format=%(upstream) %(upstream:remotename)';
  const [ref, remote] = (await git(repository, ['for-each-ref', format, `refs/heads/${branch}`])).split(' ');
  return ref && remote ? { remote, ref } : null;
}

export function parseRemoteUrl(text: string): Omit<GitRemote, 'name'> {
  const url = text.trim();
  const { host, path } = splitAddress(url) ?? { host: '', path: '' };
  const segments = path
    .replace(/\.git$/i, '')
    .split('/')
    .filter(Boolean);
  const owner = segments.at(-2) ?? null;
  const repo = segments.at(-1) ?? null;
  return {
    url,
    host,
    owner,
    repo,
    // Companies run servers of their own.
    isGitHub: host.toLowerCase().includes('github'),
    webUrl: host && owner && repo ? `https://${host}/${owner}/${repo}` : null,
  };
}

/** Either "git@host:owner/repo.git" or a URL. */
function splitAddress(url: string): { host: string; path: string } | null {
  const hasScheme = /^[a-z][a-z0-9+.-]*:\/\//i.test(url);
  const [, host, path] = (!hasScheme && /^(?:[^@/]*@)?([^:/]+):(.+)$/.exec(url)) || [];
  if (host && path) return { host, path };
  const address = URL.parse(url);
  return address && { host: address.hostname, path: address.pathname };
}
