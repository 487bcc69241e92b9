/** The platforms that ship with a template, in the order in which they are offered. */
export const BUILTIN_PLATFORM_IDS: readonly string[] = ['react', 'lit', 'vue', 'svelte', 'vanilla'];
/** Active where a project names no other. */
export const DEFAULT_PLATFORM_ID = 'react';

export function isValidPlatformId(id: string): boolean {
  return /^[a-z0-9-]+$/.test(id);
}

export function requirePlatformId(id: unknown): void {
  if (typeof id !== 'string' || !isValidPlatformId(id)) throw new Error('Invalid platform id');
}
