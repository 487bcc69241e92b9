/*
 * Lays a small Svelte library on disk and checks that, of all that Card imports, just the one path
 * without a file behind it is named, in a sentence.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { formerPlaceText } from './former-places.ts';
import { missingImports } from './missing-imports.ts';

test('a component is named whose source imports a file that isn’t there', async () => {
  const components = 'platforms/svelte/ds-lib/src/components';
  const { root } = await freshProject({
    'platforms/platforms.json': { active: 'svelte', platforms: ['svelte'] },
    'platforms/svelte/platform.yml': 'framework: svelte\noutput:\n  filePattern: "{ComponentName}.svelte"\n',
    [`${components}/atoms/Badge/Badge.svelte`]: '<b>1</b>',
    [`${components}/Badge/Badge.svelte.ts`]: formerPlaceText('../atoms/Badge', []),
    [`${components}/Card/Card.svelte`]: `<script lang="ts">
      // import Old from '../Old.svelte';
      import Badge from '../Badge/Badge.svelte';
      import Icon from '../Icon/Icon.svelte';
      import './card.css';
      import logo from './logo.svg?raw';
      import { theme } from './theme';
      import type { Size } from './types';
    </script>`,
    [`${components}/Card/card.css`]: '',
    [`${components}/Card/logo.svg`]: '',
    [`${components}/Card/theme.js`]: '',
    [`${components}/Card/types.d.ts`]: '',
  });
  // "../Badge/Badge.svelte" passes because the former place still has a Badge.svelte.ts.
  // "./logo.svg?raw" loses its query before it is looked up, "./types" is found as types.d.ts, and
  // the import in a comment never gets past the parser.
  expect(await missingImports(root)).toEqual(['Card imports “../Icon/Icon.svelte”, and there is no such file.']);
});
