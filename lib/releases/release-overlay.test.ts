/*
 * Runs the release overlay against a project laid out on disk and compares the files that it
 * leaves. Contents are pinned by digest into a map, from which the download handed to the overlay
 * answers, so no cloud is needed. Each test starts from a fresh project, while the map lasts for
 * the whole run. The last test needs no files, since it only asks which units a platform takes.
 */
import { createHash } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import type { ReleaseManifest } from '../../common/releases/releases.ts';
import { freshProject, type Project } from '../../e2e/harness/project.ts';
import { getPlatformContext } from '../layout/platform-context.ts';
import { applyReleaseOverlay, renderingForPlatform } from './release-overlay.ts';

const COMPONENTS = 'platforms/react/ds-lib/src/components';
const size = ($value: string) => ({ $type: 'dimension', $value });

/**
 * Filled by pinned and read by download. The rows of test.each pin their texts while the file
 * loads, so emptying this map in beforeEach would lose them.
 */
const blobs = new Map<string, string>();
/** A unit as a release names it. */
const pinned = (files: Record<string, string>) => {
  // The digest has to be a real SHA-256, because the overlay refuses a manifest value that isn't
  // one before it downloads anything.
  const shas = Object.entries(files).map(([key, text]) => {
    const sha = createHash('sha256').update(text).digest('hex');
    blobs.set(sha, text);
    return [key, sha];
  });
  return { manifest: Object.fromEntries(shas) };
};
const download = async (sha: string) => blobs.get(sha) as string;

let project: Project;
beforeEach(async () => {
  project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    [`${COMPONENTS}/Button/Button.tsx`]: 'now',
    [`${COMPONENTS}/Button/index.tsx`]: 'came later',
    [`${COMPONENTS}/Card/Card.tsx`]: 'now',
  });
});

async function overlay(content: { components?: Record<string, object>; tokens?: Record<string, object> }) {
  // What the test gives replaces the empty defaults, so a test about tokens releases no
  // components, and the other way round.
  const manifest = { tokens: {}, components: {}, blobs: [], cursor: 0, ...content } as ReleaseManifest;
  await applyReleaseOverlay(project.root, await getPlatformContext(project.root, 'react'), manifest, '1.0.0', download);
}

test('released units take the place of what is there now, but for pictures that only the project has whole', async () => {
  // The byte 0x89 alone isn't valid UTF-8, so String(icon) turns it into a replacement character.
  // The released text therefore differs from the picture, and the project's own bytes have to
  // survive.
  const icon = Buffer.from([0x89, 0]);
  await writeFile(project.at(`${COMPONENTS}/Button/icon.png`), icon);
  await overlay({
    components: {
      Button: pinned({ 'Button.tsx': 'then', 'parts/Icon.tsx': 'then', 'icon.png': String(icon) }),
      'recipe:Home': pinned({ 'Home.tsx': 'then' }),
      'library:package.json': pinned({ 'package.json': 'then' }),
      'project:CLAUDE.md': pinned({ 'CLAUDE.md': 'then' }),
    },
  });
  const library = 'platforms/react/ds-lib/src';
  // Button mirrors its release: index.tsx is gone because the manifest doesn't name it. Card stays
  // since the release doesn't hold it at all, and the recipe lands in a folder of its own.
  expect(await project.files(library)).toEqual([
    'components/Button/Button.tsx',
    'components/Button/icon.png',
    'components/Button/parts/Icon.tsx',
    'components/Card/Card.tsx',
    'recipes/Home/Home.tsx',
  ]);
  expect(await project.text(`${COMPONENTS}/Button/Button.tsx`)).toBe('then');
  expect(await readFile(project.at(`${COMPONENTS}/Button/icon.png`))).toEqual(icon);
  expect(await project.files()).not.toContain('CLAUDE.md');
});

// The first two rows fail by the unit's name and the third by a file's path, although its digest
// is valid. The last has a harmless path, but "x" is no digest.
test.each([
  [{ '..': {} }, 'Refusing component name outside its directory: ..'],
  [{ 'recipe:../components': {} }, 'Refusing component name outside its directory: recipe:../components'],
  [{ Card: pinned({ '../../x.ts': '' }) }, 'Refusing component file outside its directory: Card/../../x.ts'],
  [{ Card: { manifest: { 'a.ts': 'x' } } }, 'Refusing component file without a valid digest: Card/a.ts'],
])('the components %j are refused', async (components, refusal) => {
  // The list holds paths, not contents: it shows that a refusal neither adds nor removes a file.
  const before = await project.files();
  await expect(overlay({ components })).rejects.toThrow(refusal);
  expect(await project.files()).toEqual(before);
});

test('released tokens lie where the project has its documents, in the form that those have', async () => {
  await project.lay({
    'corvalen.yml': `tokens:
  layers: [{ id: base, file: core.json, shared: true }, { id: theme, file: "{brand}-theme.json" }]
  modes: { contexts: [light, dark], layers: [theme] }
`,
    'tokens/default/core.json': { $schema: 'ours', size: { s: { value: '1px' }, old: { value: '9px' } } },
    'tokens/sea/sea-theme.json': { $description: 'Sea', gap: { $type: 'dimension', m: { $value: '9px' } } },
    'tokens/sea/theme.dark.tokens.json': { gap: { m: { $value: '8px' } } },
  });
  // The base layer is shared, so the default brand's 2px is written and sea's older copy of 3px is
  // passed over. The layer "given" isn't declared any more and gets a document under the default
  // file pattern.
  await overlay({
    tokens: {
      default: { base: { 'size.s': size('2px') } },
      // From before the layer was shared.
      sea: { base: { 'size.s': size('3px') }, theme: { 'gap.m': size('{size.s}') }, given: { 'gap.x': size('4px') } },
    },
  });
  // size.old is dropped because the release lacks it, while $schema stays. The token keeps the
  // document's spelling, value and type without the dollar sign.
  expect(await project.json('tokens/default/core.json')).toEqual({
    $schema: 'ours',
    size: { s: { value: '2px', type: 'dimension' } },
  });
  // The group's own $type and the description outlive the overlay, as only tokens are deleted or
  // set.
  expect(await project.json('tokens/sea/sea-theme.json')).toEqual({
    $description: 'Sea',
    gap: { $type: 'dimension', m: size('{size.s}') },
  });
  // The mode had no values of its own yet.
  expect(await project.json('tokens/sea/theme.dark.tokens.json')).toEqual({ gap: {} });
  // The project has given this layer up, and components may still refer to it.
  expect(await project.json('tokens/sea/given.tokens.json')).toEqual({
    gap: { x: { value: '4px', type: 'dimension' } },
  });
});

// One row leaves the tokens directory by the brand, the other by the layer. Neither holds a token,
// so the names alone bring the refusal.
test.each([
  ['../../platforms', 'base'],
  ['default', '../../x'],
])('tokens of the brand %s in the layer %s are refused', async (brand, layer) => {
  const refusal = `Refusing token layer outside the tokens directory: ${brand}/${layer}`;
  await expect(overlay({ tokens: { [brand]: { [layer]: {} } } })).rejects.toThrow(refusal);
});

test('a build takes the units of its own platform', () => {
  const [own, other] = [pinned({ a: 'a' }), pinned({ b: 'b' })];
  // Without an argument the manifest has no renderings member at all, which is a different case
  // from an empty one.
  const pick = (renderings?: object, platform = 'lit') =>
    renderingForPlatform(
      { tokens: {}, components: { Old: own }, blobs: [], cursor: 0, ...(renderings && { renderings }) } as never,
      platform,
      '2.0.0',
    );
  expect(pick()).toEqual({ Old: own });
  // The platform's own rendering wins over the one under the empty key, which serves only when no
  // platform is named.
  expect(pick({ '': { A: other }, lit: { A: own } })).toEqual({ A: own });
  expect(pick({ '': { A: other } })).toEqual({ A: other });
  // Once renderings exist, even empty ones, the plain components are no longer looked at.
  expect(pick({})).toEqual({});
  // With other platforms named there is no falling back to the empty key, and the message leaves
  // that key out.
  expect(() => pick({ '': {}, vue: {}, react: {} })).toThrow(
    'Release 2.0.0 has no lit rendering; it was cut with vue, react. Sync the lit library to the cloud and cut a new release to distribute it.',
  );
});
