import type { ToolServices } from './services.ts';

/** Who uses tokens that are to go, in every brand, mode and library. Nobody, where that can't be told. */
export async function usersOf(
  layer: string,
  paths: readonly string[],
  { findTokenUses }: Pick<ToolServices, 'findTokenUses'>,
): Promise<string[]> {
  const uses = await Promise.all(paths.map((path) => findTokenUses(layer, path).catch(() => [])));
  const users = uses.flat().flatMap((use) => {
    if ('platform' in use) return [`${use.name} (${use.platform})`];
    if (paths.includes(use.path)) return [];
    const place = [use.layer, use.mode, use.brand].filter(Boolean).join(', ');
    return [`the token ${use.path} (${place})`];
  });
  return [...new Set(users)];
}
