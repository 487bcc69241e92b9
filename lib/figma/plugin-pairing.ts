import { join } from 'node:path';
import { isRecord } from '../../common/values/records.ts';
import { inTurn } from '../files/atomic-file.ts';
import { rm } from '../files/held-files.ts';
import { readJsonLeniently, writeJson } from '../files/json-file.ts';
import { userFolder } from '../settings/settings-store.ts';

/** Enough that nobody guesses it. */
const SHORTEST_TOKEN = 32;

export interface Pairing {
  token: string;
  /** The Figma file in which the plugin was allowed. */
  name: string;
  pairedAt: string;
}

/** Apart from the settings: a development server that keeps the same pairing would overwrite them. */
const pairingFile = () => join(userFolder(), 'figma-plugin.json');

/** The token that a plugin shows to be let in; null while none is paired. */
export async function readPairing(): Promise<string | null> {
  const stored = await readJsonLeniently(pairingFile());
  const token = isRecord(stored) ? stored.token : null;
  return typeof token === 'string' && token.length >= SHORTEST_TOKEN ? token : null;
}

/** Null forgets it. */
export async function writePairing(pairing: Pairing | null): Promise<void> {
  const file = pairingFile();
  if (pairing) await writeJson(file, pairing, { mode: 0o600, folderMode: 0o700 });
  else await inTurn(file, () => rm(file, { force: true }));
}
