/*
 * Checks in a real browser what screens may count on in the kit's styles: the values of tokens,
 * how a screen's own rules win, and where text takes its colour. The tests read computed styles,
 * so they cover the stylesheets and not just the class names.
 */
import { expect, test } from 'vitest';
import { mount } from './foundation/mount.ts';
import { Button, TextInput } from './kit.ts';

test('the semantic tokens have the lengths, durations and tiers that screens count on', () => {
  const root = getComputedStyle(document.documentElement);
  const names = ['--spacing-md', '--spacing-4xl', '--duration-fast', '--duration-slower', '--z-index-modal'];
  // Custom properties come back as text, so the units are compared too.
  expect(names.map((name) => root.getPropertyValue(name))).toEqual(['16px', '96px', '120ms', '500ms', '1300']);
});

test('a rule of a screen wins over the kit without a higher specificity', () => {
  const { host } = mount(
    <>
      <style>{'.mine { min-height: 20px } :root { --button-background-primary: rgb(1, 2, 3) }'}</style>
      <Button className="mine" size="small">
        Save
      </Button>
    </>,
  );
  const button = host.querySelector('button') as HTMLElement;
  expect(button.className).toBe('button button--primary button--small mine');
  // The height comes from the screen's single class, the background from a token redefined at the
  // root: two separate ways to change a button.
  expect(getComputedStyle(button)).toMatchObject({ minHeight: '20px', backgroundColor: 'rgb(1, 2, 3)' });
});

test('members take the text colour of the screen they stand on, and the dark one when inverted', () => {
  const { host } = mount(
    <div style={{ '--color-text': 'rgb(4, 5, 6)' } as React.CSSProperties}>
      <TextInput aria-label="plain" />
      <TextInput aria-label="inverted" inverted />
    </div>,
  );
  const [plain, inverted] = [...host.querySelectorAll('input')].map((input) => getComputedStyle(input).color);
  expect(plain).toBe('rgb(4, 5, 6)');
  // The wrapper's `--color-text` doesn't reach the inverted field.
  expect(inverted).toBe('rgb(238, 242, 249)');
});
