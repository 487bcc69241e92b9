/**
 * A release holds what the cloud has. What text studios have damaged there is sent whole ahead of it, and never by a pass:
 * they answer each time.
 */
import { compareHlc, localTick, receiveTick } from '../../common/sync/clock.ts';
import type { ScopedTokenOp } from '../../common/sync/token-operations.ts';
import { isPushRefusal } from '../cloud/project-requests.ts';
import { pullTokenOps, pushTokenOps } from '../cloud/token-operations.ts';
import { holds, isSentAs } from '../library/unit-content.ts';
import { LeftOutError } from '../library/unit-place.ts';
import type { Copy } from './copy.ts';
import { type PlatformCopy, withPlatforms } from './units/platform-copy.ts';
import { foreignPlatform } from './units/single-unit.ts';
import { sendVersion, toVersion } from './units/unit-version.ts';

/** Belongs to the branch that is released, whichever one the files on the disk are of. */
export async function sendWholeAgain(copy: Copy): Promise<void> {
  try {
    await sendGroupTokens(copy);
    await withPlatforms(copy, async (open) => sendPictures(await open()));
  } catch (error) {
    // Nobody else could damage anything there either.
    if (!isPushRefusal(error)) throw error;
  }
}

/** Groups' own tokens that only such a studio has deleted. */
async function sendGroupTokens({ config, index, onProject, now }: Copy): Promise<void> {
  const { ops, unmeant, projectId } = await pullTokenOps(config, '');
  onProject(projectId);
  const nameOf = ({ brand, layer, op }: ScopedTokenOp) => JSON.stringify([brand, layer, op.path]);
  const latest = (some: ScopedTokenOp[]) =>
    new Map(some.toSorted((one, other) => compareHlc(one.op.hlc, other.op.hlc)).map((op) => [nameOf(op), op]));
  const meant = latest(ops);
  let clock = index.load().hlc;
  const again = [...latest(unmeant)].flatMap(([name, { op: deletion }]) => {
    const known = meant.get(name);
    if (!known?.op.value || compareHlc(known.op.hlc, deletion.hlc) > 0) return [];
    clock = localTick(receiveTick(clock, deletion.hlc, now()), now());
    return [{ ...known, op: { ...known.op, hlc: clock } }];
  });
  await pushTokenOps(config, again);
}

/** What is whole here, and in the cloud only a remainder. All else of the version stays. */
async function sendPictures({ platform, isNamed, index, library, transport }: PlatformCopy): Promise<void> {
  if (foreignPlatform(index.load(), platform, isNamed) !== null) return;
  const { components } = await transport.list();
  for (const { name, version, manifest, specSha } of components) {
    try {
      const damaged = [...library.files.look(name)].filter(([key, reading]) => {
        return !holds(reading, manifest[key]) && isSentAs(reading, manifest[key]);
      });
      if (damaged.length === 0) continue;
      const contents = library.files.read(name);
      const whole = Object.fromEntries(damaged.map(([key]) => [key, contents[key] ?? '']));
      const others = Object.entries(manifest).filter(([key]) => !Object.hasOwn(whole, key));
      const yaml = specSha && String(await transport.download(specSha));
      const next = toVersion(whole, yaml, Object.fromEntries(others));
      await sendVersion(transport, name, next, { parentVersion: version });
    } catch (error) {
      if (!(error instanceof LeftOutError)) throw error;
    }
  }
}
