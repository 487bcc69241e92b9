/*
 * Lays small libraries with built files on disk and checks what `withNeededPackages` makes of
 * their manifests. The imports in `dist` decide which dependencies stay, which are added and which
 * React is asked for.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../../e2e/harness/project.ts';
import { withNeededPackages } from './needed-packages.ts';

/**
 * Has to equal `REACT_RANGE`, as only that very range is narrowed to React 19.
 */
const REACT = { peerDependencies: { react: '^18.0.0 || ^19.0.0' } };

test('a package brings what its files name, with the peers of that, and nothing that was built into it', async () => {
  const library = await freshProject({
    'package.json': {},
    'dist/packages/icons/check.js': '',
    'dist/Check.js': "import '../packages/icons/check.js';",
    'dist/Badge.svelte': "<script>import { Root } from '@ark/ui/root';</script>",
    'dist/Badge.d.ts': "import type { Point } from 'geojson';\nimport './Card.js';\n",
    'dist/Card.js': 'const text = "import icons";\nimport { useId as i } from "react";',
    'node_modules/@ark/ui/package.json': { peerDependencies: { motion: '1' } },
  });
  const dependencies = { icons: '^1.0.0', motion: '^3.0.0', '@types/geojson': '^4.0.0' };
  const manifest = {
    ...REACT,
    dependencies,
    devDependencies: { '@ark/ui': '^5.0.0', vite: '^7.0.0', react: '^19.0.0' },
  };
  expect(await withNeededPackages(library.root, manifest)).toEqual({
    ...manifest,
    dependencies: { '@ark/ui': '^5.0.0', '@types/geojson': '^4.0.0', motion: '^3.0.0' },
  });
});

test('a package that uses what only React 19 has doesn’t offer itself to React 18', async () => {
  const library = await freshProject({ 'dist/Card.js': 'import { use as a, memo as b } from "react";' });
  expect((await withNeededPackages(library.root, REACT)).peerDependencies).toEqual({ react: '^19.0.0' });
});
