/**
 * A studio that reads files as text. Users may have one, beside ours and in the same folder before it. This one knows a single
 * library and the shared copy. It uses nothing of ours, so that it shares none of our mistakes.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Cloud, type CloudAccess, openCloud } from './cloud-requests.ts';
import { publish } from './publication.ts';
import { loadState, replaceFile, saveState } from './sync-file.ts';
import { syncTokens } from './token-pass.ts';
import { resolveUnit, syncUnits, type UnitConflict } from './unit-pass.ts';

const LAYOUT = {
  cssPrefix: '',
  defaultBrand: 'default',
  layers: [
    { id: 'primitive', shared: true },
    { id: 'semantic', shared: false },
    { id: 'component', shared: false },
  ],
};

export class TextStudio {
  readonly root: string;
  readonly #cloud: Cloud;
  readonly #now: () => number;

  constructor(root: string, access: CloudAccess, now: () => number = Date.now) {
    this.root = root;
    this.#cloud = openCloud(access);
    this.#now = now;
  }

  /** As it does every few seconds. */
  async sync() {
    await this.#syncText('corvalen.yml', 'config', { token_layout: LAYOUT });
    await this.#syncText('system-guidance.yaml', 'guidance', { summary: null });
    await syncTokens(this.root, this.#cloud, this.#now);
    return syncUnits(this.root, this.#cloud);
  }

  resolve(conflict: UnitConflict, resolution: 'mine' | 'theirs'): Promise<void> {
    return resolveUnit(this.root, this.#cloud, conflict, resolution);
  }

  /** After a pass without conflicts. */
  publish(): Promise<void> {
    return publish(this.root, this.#cloud);
  }

  /** Where both sides have changed it, the cloud's counts. */
  async #syncText(name: string, kind: 'config' | 'guidance', about: object): Promise<void> {
    const path = join(this.root, name);
    const agreed = `${kind}Version` as const;
    const local = existsSync(path) ? readFileSync(path, 'utf8') : null;
    const remote = await this.#cloud.json<{ yaml: string | null; version: number }>('GET', `/${kind}`);
    let { version } = remote;
    const isNewHere = remote.yaml === null || (loadState(this.root)[agreed] ?? 0) === version;
    if (local !== null && local !== remote.yaml && isNewHere) {
      const body = { yaml: local, base_version: version, ...about };
      version = (await this.#cloud.json<{ version: number }>('PUT', `/${kind}`, body)).version;
    } else if (remote.yaml !== null && local !== remote.yaml) replaceFile(path, remote.yaml);
    saveState(this.root, { [agreed]: version });
  }
}
