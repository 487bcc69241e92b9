import { expect, test } from 'vitest';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { componentImporters, importsComponent } from './component-importers.ts';

// The name must be a whole path segment after a slash, so “ButtonGroup” and a bare package called
// “Button” don't count.
test.each([
  ["import { Button } from '../Button/Button';", true],
  ["import { Button } from '../Button';", true],
  ["import Button from './Button.vue';", true],
  ["import '../Button/Button.css';", true],
  ["const Button = lazy(() => import('../Button/Button'));", true],
  ["import { ButtonGroup } from '../ButtonGroup/ButtonGroup';", false],
  ["import { IconButton } from '../IconButton';", false],
  ["import { Button } from 'Button';", false],
  ['// the Button from "Material"', false],
])('%s', (source, expected) => {
  expect(importsComponent(source, 'Button')).toBe(expected);
});

test('a recipe breaks with the components that it shows, as a component does', async () => {
  const tsx = "import { Button } from '../../components/Button';";
  standInDesktop({
    listComponents: () => ({ components: ['Button', 'Card', 'Dialog'] }),
    listRecipes: () => ({ recipes: ['LoginForm'] }),
    readComponent: ({ name }: { name: string }) => ({ tsx: name === 'Card' ? '' : tsx }),
    readRecipe: () => ({ tsx }),
  });
  // Card's source is empty, and Button is left out although its own source would match, which
  // leaves Dialog and the recipe.
  expect(await componentImporters('Button')).toEqual(['Dialog', 'LoginForm']);
});
