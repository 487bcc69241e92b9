/*
 * Types many texts into the token editor, builds the tokens and asks a browser what it makes of
 * the CSS. The input comes from three tables: texts typed over existing values, tokens added to
 * groups that exist, and first tokens of new groups. Each entry goes through the page and joins
 * one list, values, with its path, property and expected outcome. After a single build, a separate
 * page compares that list with variables.css, once per theme. All typing has to come before the
 * build, since nothing is built again later.
 */
import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';
import { isSum } from '../common/tokens/css-sum.ts';
import { tokenPathToCssVar } from '../common/tokens/token-names.ts';
import { writeStyleDictionaryConfig } from '../lib/tokens/library-configuration.ts';
import { startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

/** What a browser gets: null for a value that is marked and left out. Others are marked and written as they stand. */
type Outcome = string | null | { marked: string };

/** Kind of token, the property that shows it, and what is typed over its value. */
const KINDS: Record<string, { before: string | number; property: string; typed: Record<string, Outcome> }> = {
  color: {
    before: '#808080',
    property: 'background-color',
    typed: {
      'rgb(0 0 0 / 40%)': 'rgb(0 0 0 / 40%)',
      'hsl(210deg 50% 40% / .5)': 'hsl(210deg 50% 40% / .5)',
      'color(display-p3 1 0 0 / 50%)': 'color(display-p3 1 0 0 / 50%)',
      FF8800: '#FF8800',
      '#abc;': '#abc',
      'red; } body { display: none': null,
      '#12345': null,
      // For "rgb(var(--color) / 50%)".
      '233 247 223': { marked: '233 247 223' },
      '0 1px 2px rgb(0 0 0 / 20%)': { marked: '0 1px 2px rgb(0 0 0 / 20%)' },
      tomatoe: null,
    },
  },
  dimension: {
    before: '16px',
    property: 'width',
    typed: {
      '12': '12px',
      'calc(100% - (2 * 8px))': 'calc(100% - (2 * 8px))',
      'calc(100% - (2 * 8px)': null,
      'calc(100%-8px)': null,
      '12 px': null,
      '1,5rem': null,
      abc: null,
      '({spacing.4} + 2px) * 2': 'calc((16px + 2px) * 2)',
      '16px + 4': null,
    },
  },
  borderRadius: { before: '4px', property: 'border-radius', typed: { '10px / 5px': '10px / 5px' } },
  number: { before: 1.5, property: 'line-height', typed: { '1.4': '1.4', '1,4': null, '5 %': null } },
  duration: { before: '200ms', property: 'transition-duration', typed: { '300': '300ms', '1,5s': null } },
  fontFamily: {
    before: 'serif',
    property: 'font-family',
    typed: {
      'Open Sans, serif': 'Open Sans, serif',
      'In"ter': null,
      'Inter,': null,
    },
  },
};

/** Added without a type, beside the tokens above. A null stands for "can't be added". */
const ADDED: Record<string, Record<string, Outcome>> = {
  color: { FF8801: '#FF8801', 'rgba({color.v4}, 0.5)': 'rgb(from #abc r g b / 0.5)' },
  dimension: { '13': '13px', '1,5rem': null },
  number: { '0,5': '0.5' },
};

/** The first tokens of their groups, added without a type: where they stand, what is typed, and what has to show it. */
const FIRST: [path: string, text: string, property: string, shown: Outcome][] = [
  ['brand.color', 'tomato', 'background-color', 'tomato'],
  ['gap.wide', '{spacing.4} * 2', 'width', 'calc(16px * 2)'],
  ['corner.inner', '{borderRadius.8} - 2px', 'border-radius', '6px'],
  ['face.text', 'Source Sans 3, sans-serif', 'font-family', "'Source Sans 3', sans-serif"],
  ['face.head', 'Exo 2', 'font-family', "'Exo 2'"],
  ['font.weight.head', 'Semi Bold', 'font-weight', '600'],
  ['font.size.head', '20', 'font-size', '20px'],
  ['layer.top', '3', 'z-index', '3'],
  ['picture.wide', '16 / 9', 'aspect-ratio', '16 / 9'],
  ['pace.slow', '{speed} * 2', 'transition-duration', '400ms'],
  ['lift.low', '0 1px 2px rgb(0 0 0 / 20%)', 'box-shadow', '0 1px 2px rgb(0 0 0 / 20%)'],
  ['prose.lead', '600 16px/1.5 Inter, sans-serif', 'font', '600 16px/1.5 Inter, sans-serif'],
  ['lift.bare', '0 4 8 0 #000', 'box-shadow', { marked: '0 4 8 0 #000' }],
  ['curve.bare', '0.4, 0, 0.2, 1', 'transition-timing-function', { marked: '0.4, 0, 0.2, 1' }],
  ['odd.before', '-{spacing.4}', 'margin-left', { marked: '-var(--spacing-4)' }],
  ['odd.sum', '{word} * 2', 'width', null],
];

/** Where the library finds the Style Dictionary of the shared one. */
let workshop: string;
// Node.js also looks for packages in the node_modules of parent folders, so one link up here
// serves a library that lies deeper inside. That spares the test an installation of its own.
beforeAll(async () => {
  const { project } = await sharedProject();
  workshop = await mkdtemp(join(tmpdir(), 'corvalen-typed-'));
  await symlink(project.at('platforms/react/ds-lib/node_modules'), join(workshop, 'node_modules'));
}, 180_000);
// Removes the link itself, not the shared packages it points to.
afterAll(() => rm(workshop, { recursive: true, force: true }));

/**
 * False for both outcomes that get a mark: the null and the object.
 */
const isText = (shown: Outcome) => typeof shown === 'string';

/**
 * The colon and the space after the path end the name, so that "v1" would not match "v10" as well.
 * Selecting everything first makes the text replace the old value instead of adding to it.
 */
async function type(page: Page, path: string, text: string): Promise<void> {
  await page.getByRole('button', { name: `${path}: ` }).click();
  await page.keyboard.press('Control+a');
  await page.keyboard.insertText(text);
  await page.keyboard.press('Enter');
}

test('what is typed into a token is what a browser reads in every mode, or it is marked and left out', async () => {
  // The index becomes part of the path, so the order of the entries matters. In color, "#abc;" is
  // the fifth and becomes color.v4, which ADDED refers to: a new entry placed before it would
  // shift that reference to another colour.
  const values = Object.entries(KINDS).flatMap(([$type, { property, typed }]) =>
    Object.entries(typed).map(([text, shown], index) => ({ property, text, shown, path: `${$type}.v${index}` })),
  );
  // The same tokens as they stand before any typing, numbered by the same order of keys as the
  // paths above. Both sides have to go on counting alike, or a text would be typed into a token
  // that isn't there.
  const layer = Object.fromEntries(
    Object.entries(KINDS).map(([$type, { before, typed }]) => [
      $type,
      Object.fromEntries(Object.keys(typed).map((_, index) => [`v${index}`, { $type, $value: before }])),
    ]),
  );
  const library = 'platforms/react/ds-lib';
  const project = await freshProject(
    {
      'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }',
      'platforms/platforms.json': { active: 'react', platforms: ['react'] },
      [`${library}/package.json`]: { type: 'module' },
      'tokens/default/primitive.tokens.json': {
        spacing: { 4: { $value: '16px' } },
        borderRadius: { 8: { $value: '8px' } },
        speed: { $value: '200ms' },
        word: { $value: 'narrow' },
      },
      'tokens/default/semantic.tokens.json': { ...layer, last: { $value: '1px' } },
      'tokens/default/semantic.dark.tokens.json': { last: { $value: '2px' } },
    },
    workshop,
  );
  await writeStyleDictionaryConfig(project.at(library), '');
  const { page } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test', projectRoot: project.root });
  await page.getByRole('tab', { name: 'Tokens' }).click();
  await page.getByRole('tab', { name: /^Semantic/ }).click();

  for (const { path, text, shown } of values) {
    // The link of a group starts with its name: "color.v0" leads to the one that begins with
    // "color".
    await page.getByRole('link', { name: new RegExp(`^${path.split('.', 1)[0]}`) }).click();
    await type(page, path, text);
    const row = page.locator(`[data-path="${path}"]`);
    // An accepted text is shown in its corrected form, FF8800 as #FF8800. A sum stays as it was
    // typed, so "({spacing.4} + 2px) * 2" keeps its reference here, although the browser gets
    // calc((16px + 2px) * 2). Marked texts stay as typed too.
    await row
      .getByRole('button', { name: `${path}: ${isText(shown) && !isSum(text) ? shown : text}`, exact: true })
      .waitFor();
    // count() doesn't wait, so this relies on the row having shown its new value just before.
    const marks = await row.locator('.token-row__mark [aria-label*="“"]').count();
    expect(marks, `${path}: ${text}`).toBe(isText(shown) ? 0 : 1);
  }
  // Adds a token through the dialog and checks what the dialog thinks of it. A null outcome blocks
  // the button and raises an alert, and the dialog is cancelled to clear the way for the next one.
  // A marked outcome raises the alert too, but can still be added.
  const addToken = async (button: string, name: string, text: string, shown: Outcome) => {
    await page.getByRole('button', { name: button }).click();
    const dialog = page.getByRole('dialog');
    await dialog.getByLabel('Name').fill(name);
    await dialog.getByLabel('Value').fill(text);
    const add = dialog.getByRole('button', { name: 'Add token' });
    expect(await add.isEnabled(), text).toBe(shown !== null);
    if (!isText(shown)) await dialog.getByRole('alert').waitFor();
    if (shown === null) await dialog.getByRole('button', { name: 'Cancel' }).click();
    else await add.click();
  };
  for (const [category, added] of Object.entries(ADDED)) {
    const { property } = KINDS[category] as (typeof KINDS)[string];
    await page.getByRole('link', { name: new RegExp(`^${category}`) }).click();
    for (const [index, [text, shown]] of Object.entries(added).entries()) {
      await addToken('Add token', `new${index}`, text, shown);
      // Entries that could not be added are listed as well: their null then demands that the CSS
      // has no variable of that name.
      values.push({ property, text, shown, path: `${category}.new${index}` });
    }
  }
  for (const [path, text, property, shown] of FIRST) {
    await addToken('New category', path, text, shown);
    values.push({ property, text, shown, path });
  }
  await page.getByRole('button', { name: 'Build', exact: true }).click();
  await page.getByText(/unsaved change/).waitFor({ state: 'detached' });
  // Only the dark file gives last the value 2px, so this text shows that the dark mode has been
  // written. Until the file exists, the catch supplies an empty text and the polling goes on.
  await expect.poll(() => project.text(`${library}/src/tokens/variables.css`).catch(() => '')).toContain('--last: 2px');

  const browser = await chromium.connect(inject('browserEndpoint'));
  const reader = await browser.newPage();
  // A bare page with nothing but the built CSS, so that no style of the application can influence
  // what is measured.
  await reader.setContent(
    `<!doctype html><style>${await project.text(`${library}/src/tokens/variables.css`)}</style><body><p>`,
  );
  for (const theme of ['light', 'dark']) {
    // The function runs inside the browser and can't reach anything of this file. The theme, the
    // list and the names of the variables are therefore handed over as its argument.
    const read = await reader.evaluate(
      ([theme, values]) => {
        document.documentElement.dataset.theme = theme;
        const probe = document.querySelector('p') as HTMLElement;
        // Lets the browser work a value out on a probe element. Transitions are switched off so
        // that the value is not read halfway from the one before. That has to stand first: when
        // the property is transition-duration itself, the later declaration wins.
        const computed = (property: string, value: string) => {
          probe.style.cssText = `transition: none; ${property}: ${value}`;
          return getComputedStyle(probe).getPropertyValue(property);
        };
        const root = getComputedStyle(document.documentElement);
        return {
          faults: values.filter(({ name, property, shown }) => {
            // A variable that isn't declared reads as an empty text, which is what a null expects.
            // A marked value is compared as raw text, because the property might not accept it at
            // all.
            if (typeof shown !== 'string') return root.getPropertyValue(name) !== (shown?.marked ?? '');
            // Both sides pass through the same property, so only the meaning counts and not the
            // spelling: calc(8px - 2px) equals 6px.
            return computed(property, `var(${name})`) !== computed(property, shown);
          }),
          body: getComputedStyle(document.body).display,
          scheme: root.colorScheme,
          last: root.getPropertyValue('--last'),
        };
      },
      [theme, values.map((value) => ({ ...value, name: tokenPathToCssVar(value.path) }))] as const,
    );
    // The body would vanish if "red; } body { display: none" had got out of its declaration. The
    // value of last shows that the theme really switched.
    expect(read).toEqual({ faults: [], body: 'block', scheme: theme, last: theme === 'light' ? '1px' : '2px' });
  }
  await browser.close();
});
