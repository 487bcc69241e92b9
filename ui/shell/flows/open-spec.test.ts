import { beforeEach, expect, test } from 'vitest';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { artifact } from '../../workspace/artifact.ts';
import { selectArtifact } from './documents.ts';
import { changeSpec, refreshSpec, reloadSpec } from './open-spec.ts';

let file: string;
let isRefused: boolean;

beforeEach(async () => {
  file = 'name: Tabs';
  isRefused = false;
  standInDesktop({
    readComponent: ({ name }: { name: string }) => ({ name, tsx: 'code', css: '', stories: '', spec: file }),
    writeSpec: ({ yaml }: { yaml: string }) => {
      if (isRefused) throw new Error('Not valid YAML');
      file = yaml;
    },
  });
  await selectArtifact({ name: 'Tabs', kind: 'component', view: 'spec' });
});

const shown = () => artifact.get().spec;

test('what was written elsewhere is taken over, and never undoes an edit', async () => {
  file = 'name: Tabs\nowner: forms';
  await refreshSpec();
  expect(shown()).toBe(file);

  changeSpec('Tabs', 'name: Tab list');
  const refreshed = refreshSpec();
  changeSpec('Tabs', 'name: Tab strip');
  await refreshed;
  expect([shown(), file]).toEqual(['name: Tab strip', 'name: Tab strip']);
});

test('an edit that can’t be saved stays until it is dropped', async () => {
  isRefused = true;
  changeSpec('Tabs', 'name: Tab list');
  await refreshSpec();
  expect(shown()).toBe('name: Tab list');
  await reloadSpec();
  expect(shown()).toBe('name: Tabs');
});
