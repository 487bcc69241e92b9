/*
 * Checks that a change from the intake works on the subject's kind as well as its name.
 */
import { expect, test } from 'vitest';
import { reset, restoreSession } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { artifact } from '../../workspace/artifact.ts';
import { startFromIntake } from './intake-requests.ts';

test('a recipe that is changed isn’t taken for the open component of its name', async () => {
  const texts = { name: 'Card', css: '', stories: '', spec: 'name: Card' };
  standInDesktop({ readRecipe: () => ({ ...texts, tsx: 'recipe' }) });
  const component = { tsx: 'component', css: '', stories: '' };
  restoreSession({ artifactKind: 'component', componentName: 'Card', component, spec: '', chatMessages: [] });
  // The open Card is a component, so isSameDoc doesn't match it with the recipe. The recipe is
  // read instead, and its texts must end up in hand.
  startFromIntake({ text: 'Change the Card recipe.', words: 'Calmer' }, 'change', [], { name: 'Card', kind: 'recipe' });
  await expect.poll(artifact.get).toMatchObject({ artifactKind: 'recipe', component: { tsx: 'recipe' } });
  reset();
});
