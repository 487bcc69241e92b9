/**
 * Private keys, told by the names that programs give them, or by how they begin: a public certificate is an ordinary
 * file, and often has the same ending.
 */
export const KEY_FILES = [
  'id_rsa',
  'id_dsa',
  'id_ecdsa',
  'id_ecdsa_sk',
  'id_ed25519',
  'id_ed25519_sk',
  '*.ppk',
  '*.p12',
  '*.pfx',
];

/** Says it for whoever has only the path. */
export function hasKeyName(path: string): boolean {
  const name = path.split(/[\\/]/).at(-1)?.toLowerCase() ?? '';
  return KEY_FILES.some((entry) => (entry.startsWith('*') ? name.endsWith(entry.slice(1)) : name === entry));
}

export const KEY_BEGINNING = /^\s*(-----BEGIN [A-Z0-9 ]*PRIVATE KEY( BLOCK)?-----|PuTTY-User-Key-File-)/;
