/*
 * Holds the validators of generated code to their exact answers. Sources are short strings, mostly
 * made by altering one valid component, so that a single change explains the issue that is
 * expected. The validators only search text, which is why a fixture needn't compile. One test
 * reads the starter components from disk instead and runs them through the same composition check.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { validateComposition } from './composition.ts';
import { validateCustomElements } from './custom-elements.ts';
import { listExportedComponents } from './exported-components.ts';
import { validateCss } from './stylesheet.ts';

/**
 * Keeps the composition rules: exported props with attributes, forwardRef, spread rest props,
 * displayName and a named export.
 */
const BUTTON = `import React from 'react';
export interface ButtonProps extends React.ButtonHTMLAttributes<HTMLButtonElement> {}
export const Button = React.forwardRef<HTMLButtonElement, ButtonProps>(({ ...rest }, ref) => <button ref={ref} {...rest} />);
Button.displayName = 'Button';
`;
/**
 * The replacements build on each other: `React.ButtonHTMLAttributes` becomes
 * `React.CardHTMLAttributes`, then `React.HTMLAttributes`. The lower-case `<button` survives the
 * first one and becomes `<article`, which is no raw tag with a substitute.
 */
const CARD = BUTTON.replaceAll('Button', 'Card').replace('React.Card', 'React.').replace('<button', '<article');

/**
 * Drops the "Found …" line. The answer "valid" has no further line and gives an empty list.
 */
const issuesOf = (answer: string) => answer.split('\n').slice(1);
/**
 * Puts the tag behind the first self-closing element and the imports in front of everything.
 */
const inCard = (tag: string, imports = '') => CARD.replace('/>', `/>{${tag}}`).replace(/^/, imports);

test('a component that keeps all rules is valid, even where its own tag is the one it stands in for', () => {
  // The source has a raw `<button` and Button exists, but it exports Button itself, so it can't be
  // asked to use it.
  expect(validateComposition(BUTTON, ['Button', 'Card'])).toBe('valid');
});

test('a component that keeps none of them hears of each', () => {
  const answer = validateComposition('export default () => <p />;', ['Card']);
  expect(answer).toMatch(/^Found 5 composition issue\(s\):\n- Missing forwardRef — /);
  // Skips the "- " and compares the 20 characters after it, which leaves the wording of the advice
  // free.
  expect(issuesOf(answer).map((issue) => issue.slice(2, 22))).toEqual([
    'Missing forwardRef —',
    'Missing displayName ',
    'No exported Props in',
    'Missing rest-props s',
    'Uses default export ',
  ]);
});

// The type that goes on in an indented line is read to its semicolon. `BoxProps` counts because
// another component's props bring attributes along. An interface that isn't exported, directly or
// in a list, isn't seen at all, hence the other message in the last row.
test.for([
  ['export interface CardProps extends Base {}', 'Props interface does not extend'],
  ["export interface CardProps extends Omit<React.HTMLAttributes<HTMLElement>, 'title'> {}", 'valid'],
  ['export interface CardProps extends HTMLAttributes<HTMLElement> {}', 'valid'],
  ['export type CardProps = React.HTMLAttributes<HTMLElement> & { tone: string };', 'valid'],
  ['export type CardProps = { tone: string } &\n  React.HTMLAttributes<HTMLElement>;', 'valid'],
  ["export interface CardProps extends VariantProps<typeof card>, ComponentPropsWithoutRef<'div'> {}", 'valid'],
  ['export interface CardProps extends BoxProps {}', 'valid'],
  ['interface CardProps extends React.HTMLAttributes<HTMLElement> {}\nexport type { CardProps };', 'valid'],
  ['interface CardProps extends React.HTMLAttributes<HTMLElement> {}', 'No exported Props'],
] as const)('the attributes of its element: %s', ([declaration, expected]) => {
  // The dot stops at the end of the line, so just the declaration is swapped, even for one of
  // several lines.
  expect(validateComposition(CARD.replace(/export interface.*/, declaration), [])).toContain(expected);
});

test('what the conventions do without is no fault, nor is a ref that React hands on as a property', () => {
  const plain = `import type { ComponentProps } from 'react';
export interface CardProps extends ComponentProps<'div'> {}
export function Card({ ref, children, ...divProps }: CardProps) {
  return <div ref={ref} {...divProps}>{children}</div>;
}`;
  // Without a declared version, `ref` among the destructured props is enough, and an unwrapped
  // function needs no displayName.
  expect(validateComposition(plain, [])).toBe('valid');
  // On React 18 the same `ref` no longer counts, which brings back both the forwardRef and the
  // displayName issue. Of the two imports only `use` is new in 19; `useId` passes, renamed or not.
  const on18 = validateComposition(`import { use, useId as id } from 'react';\n${plain}`, [], { version: '18.x' });
  expect(issuesOf(on18).map((issue) => issue.slice(2, 20))).toEqual([
    'Missing forwardRef',
    'Missing displayNam',
    'Uses "use" of Reac',
  ]);
  // Now there is no ref in any form, and the export is a default one.
  const bare = plain
    .replace('ref, ', '')
    .replace('ref={ref} ', '')
    .replace('export function', 'export default function');
  const componentPattern = { exportStyle: 'default', forwardRef: false, displayName: false };
  expect(validateComposition(bare, [], { componentPattern })).toBe('valid');
  // The three are forwardRef, displayName and the default export, just what `componentPattern`
  // waived above.
  expect(issuesOf(validateComposition(bare, []))).toHaveLength(3);
  // Importing Button shows that the component is composed from it already, so a raw button beside
  // it is accepted.
  const composed = `import Button from '../Button/Button';\n${bare.replace('{children}', '<button />')}`;
  expect(validateComposition(composed, ['Button'], { componentPattern })).toBe('valid');
});

// Names are compared without regard to case: "TextArea" alone brings up both Textarea and
// TextArea. With no existing substitute nothing is asked. Importing one substitute is enough, but
// ButtonGroup isn't Button, as whole words are compared.
test.for([
  ['<a href="#x">x</a>', '', ['button', 'Link'], 'the existing Button or Link component'],
  ['<textarea />', '', ['TextArea'], 'the existing Textarea or TextArea component'],
  ['<a href="#x">x</a>', '', [], 'valid'],
  ['<a href="#x">x</a>', "import { Icon, Link } from '../Link/Link';\n", ['Button', 'Link'], 'valid'],
  ['<button />', "import { ButtonGroup } from '../ButtonGroup/ButtonGroup';\n", ['Button'], 'Raw HTML "<button" found'],
] as const)('raw %s with %j and %j', ([tag, imports, existing, expected]) => {
  expect(validateComposition(inCard(tag, imports), existing)).toContain(expected);
});

test('the starter components keep the rules that the agent is held to', () => {
  // The path is relative to the directory that the tests are started from, and a folder has to
  // hold a file of its own name.
  const names = readdirSync('templates/components/react');
  const answers = names.map((name) => {
    const source = readFileSync(`templates/components/react/${name}/${name}.tsx`, 'utf8');
    return [name, validateComposition(source, names)];
  });
  // The name stays beside its answer, so that a failure shows which component broke a rule.
  expect(answers).toEqual(names.map((name) => [name, 'valid']));
});

test('custom elements are named for the one registry that they share', () => {
  // Covers all three quotes and a call that is broken over two lines. Decorators are found first,
  // so the tags come as ds-card, ds-card, button, and the duplicate is reported before "button".
  const source = `@customElement('ds-card') class A {}\ncustomElements.define(\n  "button", B)\n@customElement(\`ds-card\`) class C {}`;
  // The prefix is trimmed and its hyphens reduced to one: "ds-". "button" yields two issues, one
  // for the missing hyphen and one for the prefix.
  const answer = validateCustomElements(source, ' ds-- ');
  expect(answer).toMatch(/^Found 3 custom element issue\(s\):/);
  expect(issuesOf(answer)).toEqual([
    expect.stringContaining('Duplicate registration of "ds-card"'),
    expect.stringContaining('Invalid custom element name "button"'),
    expect.stringContaining('prefix "ds-" — rename it to "ds-button"'),
  ]);
  // What stands before the first hyphen is replaced, not kept: "my-card" becomes "ds-card", not
  // "ds-my-card".
  expect(validateCustomElements("@customElement('my-card')", 'ds')).toContain('rename it to "ds-card"');
  expect(validateCustomElements("@customElement('my-card')")).toBe('valid');
  expect(validateCustomElements('class A {}', 'ds')).toContain('No custom element registration found');
});

test('a stylesheet takes its values from the design system', () => {
  // Full of near misses: `#add` in the selector looks like a hex color, 1px, 8px and 1.5px lack
  // two digits before the unit, and the 16px in `--space-16px` belongs to a name.
  const css = `#add-button { --own: 1px; color: var( --own); margin: var(--gap) var(--gone) var(--gone); }
a { color: #fff; background: #FFFFFF80; fill: #fff; border: 8px 1.5px 16px; padding: var(--space-16px); stroke: rgba(0, 0, 0, .5) }`;
  const fixed = [
    'hex color "#fff"',
    'hex color "#FFFFFF80"',
    'hex color "#fff"',
    'color "rgba(0, 0, 0, .5)"',
    'size "16px"',
  ];
  const containing = (texts: string[]) => texts.map((text) => expect.stringContaining(`Hardcoded ${text}`));
  // Without known properties no token is missed. Hard-coded values are listed for each use, so
  // `#fff` comes twice.
  expect(issuesOf(validateCss(css))).toEqual(containing(fixed));
  // `--own` is defined in the stylesheet itself, and `--gone` is reported once though it is used
  // twice.
  expect(issuesOf(validateCss(css, new Set(['--gap', '--space-16px'])))).toEqual([
    expect.stringContaining('Unknown token "var(--gone)"'),
    ...containing(fixed),
  ]);
  expect(validateCss('a { gap: var(--gap) }')).toBe('valid');
});

// The empty rows are the exceptions: comments, conditions of queries, colors made from a token,
// names that happen to be colors (`tan`, `Red Hat`, `red.png`) and a reference with a fallback.
// `transparent` is no hard-coded color either.
test.for([
  [
    'a { color: tomato; fill: hsl(9 100% 64%); stroke: oklch(70% 0.2 30) }',
    ['tomato', 'hsl(9 100% 64%)', 'oklch(70% 0.2 30)'],
  ],
  ['a { background: linear-gradient(to right, Red, transparent) }', ['Red']],
  ['/* was #fff, 16px */ a { /* tomato */ top: 0 } // rgb(0 0 0)', []],
  ['@media (min-width: 768px) { a { top: 0 } }\n@container side (width > 400px) { a { left: 0 } }', []],
  ['a { color: oklch(from var(--x) l c h / 50%); fill: color-mix(in srgb, var(--x), white 20%) }', []],
  ['a { transition: color 1s; animation: tan 1s; font-family: "Red Hat"; background: url(red.png#fff) }', []],
  ['a { width: var(--own-width, 5px); color: var(--x) }', []],
] as const)('%s has %o hard-coded', ([css, found]) => {
  // The first quoted part of an issue is the value it complains about.
  const named = issuesOf(validateCss(css, new Set(['--x']))).map((issue) => issue.split('"')[1]);
  expect(named).toEqual(found);
});

test('the components beside the main one are listed once', () => {
  // `size` is no component, being in lower case, and Tab is exported in both spellings of
  // forwardRef. TabPanel comes first here but last in the answer, as functions are searched for
  // after the constants.
  const source = `export function TabPanel (props) {}
export const Tabs = React.forwardRef(f);
export const Tab=forwardRef(f); export const size = forwardRef(f);
export const Tab = React.forwardRef(f);`;
  expect(listExportedComponents(source, 'Tabs')).toEqual(['Tab', 'TabPanel']);
});
