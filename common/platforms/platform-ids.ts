/** The platforms that ship with a template, in the order in which they are offered. */
export const BUILTIN_PLATFORM_IDS = ['react', 'lit', 'vue', 'svelte', 'vanilla'] as const;
/** Whatever differs between them is kept by this key: the compiler then names each place that a new one has to join. */
export type BuiltinPlatformId = (typeof BUILTIN_PLATFORM_IDS)[number];
/** Active where a project names no other. */
export const DEFAULT_PLATFORM_ID = 'react';

export function isBuiltinPlatform(id: string): id is BuiltinPlatformId {
  return (BUILTIN_PLATFORM_IDS as readonly string[]).includes(id);
}

export function isValidPlatformId(id: string): boolean {
  return /^[a-z0-9-]+$/.test(id);
}

export function requirePlatformId(id: unknown): void {
  if (typeof id !== 'string' || !isValidPlatformId(id)) throw new Error('Invalid platform id');
}
