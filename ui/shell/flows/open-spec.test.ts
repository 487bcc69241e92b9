import { beforeEach, expect, test, vi } from 'vitest';
import { artifact } from '../../workspace/artifact.ts';
import { selectArtifact } from './documents.ts';
import { changeSpec, refreshSpec, reloadSpec } from './open-spec.ts';

let file: string;
let isRefused: boolean;

beforeEach(async () => {
  file = 'name: Tabs';
  isRefused = false;
  const services: Record<string, (argument: { name: string; yaml: string }) => unknown> = {
    readComponent: ({ name }) => ({ name, tsx: 'code', css: '', stories: '', spec: file }),
    writeSpec: ({ yaml }) => {
      if (isRefused) throw new Error('Not valid YAML');
      file = yaml;
    },
  };
  const invoke = async (name: string, argument: never) => services[name]?.(argument);
  vi.stubGlobal('window', { loomDesk: { isDesktop: true, invoke } });
  await selectArtifact({ name: 'Tabs', kind: 'component', view: 'spec' });
  return () => vi.unstubAllGlobals();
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
