/*
 * Checks which components of several platforms end up in one matrix row, and the note on differing
 * names. Cases are written as short texts: one helper expands them into platform listings, another
 * flattens the resulting rows into "label platform:name" for comparison.
 */
import { expect, test } from 'vitest';
import type { ConformanceSummary } from '../../../common/components/components.ts';
import { groupComponentsAcrossPlatforms, namedPerPlatformNote, type PlatformListings } from './matrix-rows.ts';

/**
 * A platform that is missing here, such as svelte, goes by its id.
 */
const NAMES: Record<string, string> = { react: 'React', vue: 'Vue', lit: 'Lit' };

/** `names` are a platform's components, each with the id it was recorded under, if any: "VButton=button". */
function listings(names: Record<string, string[]>): PlatformListings {
  const platforms = Object.entries(names).map(([id, entries]) => {
    // "VButton=button" gives a name and an id, "Card" a name alone.
    const pairs = entries.map((entry) => entry.split('='));
    // A name without an id gets no status entry at all, as if it had never been recorded.
    const recorded = pairs.flatMap(([name, componentId]) => (componentId ? [[name, { componentId }]] : []));
    const listing = {
      name: NAMES[id] ?? id,
      framework: id,
      initialized: true,
      awaitingSetup: false,
      components: pairs.map(([name]) => name as string),
      componentStatus: Object.fromEntries(recorded) as Record<string, ConformanceSummary>,
    };
    return [id, listing];
  });
  return Object.fromEntries(platforms);
}

const group = (names: Record<string, string[]>) =>
  groupComponentsAcrossPlatforms(listings(names), Object.keys(names)).map(({ label, spellings }) =>
    [label, ...[...spellings].map(([id, name]) => `${id}:${name}`)].join(' '),
  );

// In the last case Chip and Tag share id a, tag and Pill share id b, and Tag and tag share their
// words, which links all four. In the case before it one platform has three spellings, and since a
// row holds one name per platform, each gets a row of its own.
test.each([
  [
    'spellings of one name',
    { react: ['DatePicker'], lit: ['date-picker'] },
    ['DatePicker react:DatePicker lit:date-picker'],
  ],
  ['names joined by an id', { react: ['Button=button'], vue: ['VButton=button'] }, ['Button react:Button vue:VButton']],
  ['names that nothing joins', { react: ['Button'], vue: ['VButton'] }, ['Button react:Button', 'VButton vue:VButton']],
  [
    'one platform’s three spellings',
    { react: ['Card', 'card', 'CARD'] },
    ['Card react:Card', 'card react:card', 'CARD react:CARD'],
  ],
  [
    'names joined by a third platform',
    { react: ['Chip=a'], vue: ['Tag=a'], lit: ['tag=b'], svelte: ['Pill=b'] },
    ['Chip react:Chip vue:Tag lit:tag svelte:Pill'],
  ],
])('rows of %s', (_, names, rows) => {
  expect(group(names as unknown as Record<string, string[]>)).toEqual(rows);
});

test('a row says how its platforms name it, where they differ', () => {
  // Card has the same name on both platforms, hence the empty second note.
  const data = listings({ react: ['Button=button', 'Card'], vue: ['VButton=button', 'Card'] });
  const notes = groupComponentsAcrossPlatforms(data, ['react', 'vue']).map((row) => namedPerPlatformNote(row, data));
  expect(notes).toEqual(['Named per platform: React — Button, Vue — VButton', '']);
});
