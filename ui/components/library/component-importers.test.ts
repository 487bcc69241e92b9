import { expect, test } from 'vitest';
import { importsComponent } from './component-importers.ts';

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
