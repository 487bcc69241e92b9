/*
 * A path that the library's build can't take is refused before anything is written.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { scaffoldProject } from './project-scaffold.ts';

// In the first, the character sits in a parent folder: the whole path counts.
test.each(['50% off/kit', 'kit #2', '[kit]'])(
  'no project is begun in "%s", where its library would be broken',
  async (path) => {
    const folder = await freshProject({});
    const begin = scaffoldProject(folder.at(path), {}, { send: () => {} }, async () => {});
    await expect(begin).rejects.toThrow('choose a folder whose path is free of #, %, [ and ]');
    expect(await folder.files()).toEqual([]);
  },
);
