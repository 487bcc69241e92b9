import type { DistributionTarget } from './releases.ts';

type Place = Pick<DistributionTarget, 'kind' | 'packageName' | 'registryUrl'>;

/** What else there is to know of the command; null for most. */
export function installNote(target: Place): string | null {
  if (registryForAll(target) === null) return null;
  return 'All packages then come from this registry, so it has to pass on those that it doesn’t hold itself.';
}

/** Null for what npm can't install. A package of the same name may be a stranger's anywhere but in its own registry. */
export function installCommand(target: Place | undefined, version?: string): string | null {
  if (target?.kind !== 'npm' || target.packageName === null) return null;
  const option = registrySetting(target) ?? registryForAll(target);
  const name = version === undefined ? target.packageName : `${target.packageName}@${version}`;
  return `npm install ${name}${option === null ? '' : ` --${option}`}`;
}

/**
 * Says where the packages of this scope are, and leaves all others to the registry that they come from: one that holds
 * only a company's own would have no React. Null where nothing has to be said, or no scope tells the packages apart.
 */
export function registrySetting({ packageName, registryUrl }: Place): string | null {
  const scope = /^@[^/]+(?=\/)/.exec(packageName ?? '')?.[0];
  return scope && !isNpmsOwn(registryUrl) ? `${scope}:registry=${registryUrl}` : null;
}

/** For a package without a scope. Null where that isn't needed. */
function registryForAll(target: Place): string | null {
  const isNeeded = target.kind === 'npm' && !isNpmsOwn(target.registryUrl) && registrySetting(target) === null;
  return isNeeded ? `registry=${target.registryUrl}` : null;
}

const isNpmsOwn = (address: string | null): address is null =>
  address === null || /^https?:\/\/registry\.npmjs\.(?:org|com)\/*$/i.test(address);
