import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { normalizePendingInspiration, writeDesignMd } from './inspiration-store.ts';

test('a design brief is limited by its bytes', async () => {
  const project = await freshProject();
  await writeDesignMd(project.root, 'é'.repeat(262_144));
  await expect(writeDesignMd(project.root, `${'é'.repeat(262_144)}a`)).rejects.toThrow('DESIGN.md is too large.');
  expect(await project.text('DESIGN.md')).toHaveLength(262_144);
});

test('a first run takes eight images of the types that models read', () => {
  const image = { media_type: 'image/png', data: 'AA==' };
  const images = [{ ...image, media_type: 'image/svg+xml' }, { media_type: 'image/png' }, ...Array(10).fill(image)];
  expect(normalizePendingInspiration({ prompt: ' Calm', images, model: 'x' })).toEqual({
    prompt: ' Calm',
    images: Array(8).fill(image),
  });
  expect(normalizePendingInspiration({ prompt: ' ', images })).toBeNull();
});
