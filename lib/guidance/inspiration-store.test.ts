/*
 * Tests the stored design brief and the pending first run, mostly on real files in fresh projects.
 * The run is written, taken repeatedly and dropped, to show that taking it doesn't use it up.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import {
  dropPendingInspiration,
  normalizePendingInspiration,
  readDesignMd,
  takePendingInspiration,
  writeDesignMd,
  writePendingInspiration,
} from './inspiration-store.ts';

test('a design brief is limited by its bytes', async () => {
  const project = await freshProject();
  // Each "é" is two bytes in UTF-8, so this is exactly the limit of 524,288 bytes, and one "a"
  // more exceeds it.
  await writeDesignMd(project.root, 'é'.repeat(262_144));
  await expect(writeDesignMd(project.root, `${'é'.repeat(262_144)}a`)).rejects.toThrow('DESIGN.md is too large.');
  expect(await readDesignMd(project.root)).toHaveLength(262_144);
  // Laid directly, past the check on writing, so that reading has to refuse it.
  await project.lay({ 'DESIGN.md': 'a'.repeat(524_289) });
  expect(await readDesignMd(project.root)).toBeNull();
});

test('a first run takes eight images of the types that models read', () => {
  const image = { media_type: 'image/png', data: 'AA==' };
  // The first two are filtered out before the cut, so they take none of the eight places.
  const images = [{ ...image, media_type: 'image/svg+xml' }, { media_type: 'image/png' }, ...Array(10).fill(image)];
  expect(normalizePendingInspiration({ prompt: ' Calm', images, model: 'x' })).toEqual({
    prompt: ' Calm',
    images: Array(8).fill(image),
  });
  expect(normalizePendingInspiration({ prompt: ' ', images })).toBeNull();
});

test('a first run begins once, and is offered again until it has succeeded', async () => {
  const { root } = await freshProject();
  const inspiration = { prompt: 'Calm', images: [] };
  await writePendingInspiration(root, inspiration);
  expect(await takePendingInspiration(root)).toEqual(inspiration);
  // The first take answered what it had read before marking the file, so the mark shows only from
  // here on.
  for (let time = 0; time < 2; time += 1) {
    expect(await takePendingInspiration(root)).toEqual({ ...inspiration, hasBegun: true });
  }
  await dropPendingInspiration(root);
  expect(await takePendingInspiration(root)).toBeNull();
});

test('a damaged first run is gone for good', async () => {
  const project = await freshProject();
  const { root } = project;
  await project.lay({ '.corvalen/pending-inspiration.json': '{"prompt' });
  expect(await takePendingInspiration(root)).toBeNull();
  await expect(readdir(join(root, '.corvalen'))).resolves.toEqual([]);
});
