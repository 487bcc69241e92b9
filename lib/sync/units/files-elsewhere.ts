/**
 * A version can hold files whose names this system can't have. They stay in the cloud: it comes here without them, and
 * is sent with them. Nothing else of the sync knows of them.
 */
import type { Manifest } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName } from '../../../common/sync/unit-names.ts';
import type { ComponentListing, ComponentTransport } from '../../cloud/components.ts';
import { fitsHere } from '../../files/portable-path.ts';
import { spelling } from '../../library/unit-paths.ts';
import { LeftOutError } from '../../library/unit-place.ts';

export interface FittingListing extends ComponentListing {
  /** The files that were left out, by unit. */
  elsewhere?: ReadonlyMap<string, Manifest>;
}

export interface FittingTransport extends ComponentTransport {
  list(): Promise<FittingListing>;
}

export function fittingHere(transport: ComponentTransport): FittingTransport {
  // Every name fits there.
  if (fitsHere('?')) return transport;
  /** By unit, as its head has them. */
  let elsewhere: Map<string, Manifest> | undefined;
  const fitting = (manifest: Manifest) => pick(manifest, (key) => fitsHere(key));
  const remember = (name: string, manifest: Manifest) => {
    const files = pick(manifest, (key) => !fitsHere(key));
    if (Object.keys(files).length > 0) elsewhere?.set(name, files);
    else elsewhere?.delete(name);
    return fitting(manifest);
  };
  const list = async () => {
    const listing = await transport.list();
    elsewhere = new Map();
    const components = listing.components.map((head) => ({ ...head, manifest: remember(head.name, head.manifest) }));
    return { ...listing, components, elsewhere: new Map(elsewhere) };
  };
  return {
    ...transport,
    list,
    detail: async (name) => {
      const detail = await transport.detail(name);
      return { ...detail, manifest: fitting(detail.manifest) };
    },
    version: async (name, version) => {
      const found = await transport.version(name, version);
      return { ...found, manifest: fitting(found.manifest) };
    },
    pushVersion: async (name, push) => {
      if (!elsewhere) await list();
      const files = elsewhere?.get(name) ?? {};
      const blobs = [...push.blobs];
      for (const sha of new Set(Object.values(files))) {
        if (blobs.some((blob) => blob.sha === sha)) continue;
        blobs.push({ sha, size: Buffer.byteLength(await transport.download(sha)) });
      }
      const outcome = await transport.pushVersion(name, { ...push, manifest: { ...push.manifest, ...files }, blobs });
      if (outcome.ok) return outcome;
      const { conflict } = outcome;
      return { ok: false, conflict: { ...conflict, currentManifest: remember(name, conflict.currentManifest) } };
    },
  };
}

/** A folder that is renamed in capital letters only would be a second one to everybody else, which most disks can't have. */
export function requireTeamsSpelling(name: string, here: ReadonlySet<string>, sent: Iterable<string>): void {
  const teams = [...sent].find((other) => spelling(other) === spelling(name) && !here.has(other));
  if (teams === undefined || isInfrastructureSyncName(name)) return;
  throw new LeftOutError(`${name} isn’t sent: your team has it as "${teams}". Give its folder that name again.`);
}

function pick(manifest: Manifest, isMeant: (key: string) => boolean): Manifest {
  return Object.fromEntries(Object.entries(manifest).filter(([key]) => isMeant(key)));
}
