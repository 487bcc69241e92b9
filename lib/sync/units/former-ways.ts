/** Where components were moved to, as the files say that have stayed in their former places, here and in the cloud. */
import {
  type ComponentPlace,
  componentPlaces,
  isSamePlace,
  pathOf,
  placeBeyond,
  possibleFormerPlaces,
  type UnitSides,
  type Ways,
  wayIn,
} from '../../library/moved-components.ts';
import type { PlatformCopy } from './platform-copy.ts';

type Side = keyof Ways;

/** Of the components that both sides knew, by where they were. */
export async function findWays({ library, transport }: PlatformCopy, units: readonly UnitSides[]): Promise<Ways> {
  const wayFrom = async (place: ComponentPlace, side: Side): Promise<ComponentPlace | undefined> => {
    const files = units.find(({ name }) => name === place.unit)?.[side] ?? {};
    const [key] = possibleFormerPlaces(Object.keys(files)).get(place.prefix) ?? [];
    if (key === undefined) return undefined;
    const here = () => library.files.read(place.unit)[key];
    const way = wayIn(side === 'ours' ? here() : String(await transport.download(files[key] as string)));
    return way === null ? undefined : placeBeyond(place, way);
  };
  /** The place itself, where no component was moved from it. */
  const lastPlace = async (place: ComponentPlace, side: Side, steps = [place]): Promise<ComponentPlace> => {
    const next = await wayFrom(place, side);
    const isNew = next && !steps.some((step) => isSamePlace(step, next));
    return isNew ? lastPlace(next, side, [...steps, next]) : place;
  };
  const waysOn = async (side: Side) => {
    const ways = new Map<string, ComponentPlace>();
    for (const { name: unit, known, [side]: files } of units) {
      if (Object.keys(known).every((key) => Object.hasOwn(files, key))) continue;
      const now = componentPlaces(library.conventions, unit, Object.keys(files));
      for (const prefix of componentPlaces(library.conventions, unit, Object.keys(known))) {
        const from = { unit, prefix };
        const last = now.includes(prefix) ? from : await lastPlace(from, side);
        if (last !== from) ways.set(pathOf(from), last);
      }
    }
    return ways;
  };
  return { ours: await waysOn('ours'), theirs: await waysOn('theirs') };
}
