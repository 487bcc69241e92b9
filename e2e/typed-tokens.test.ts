import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';
import { writeStyleDictionaryConfig } from '../lib/tokens/library-configuration.ts';
import { startForTest } from './harness/application.ts';
import { freshProject } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

/** Kind of token, the property that shows it, and what is typed over its value. A null stands for "marked and left out". */
const KINDS: Record<string, { before: string; property: string; typed: Record<string, string | null> }> = {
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
    },
  },
  number: { before: '1.5', property: 'line-height', typed: { '1.4': '1.4', '1,4': null, '5 %': null } },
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
const ADDED: Record<string, Record<string, string | null>> = {
  color: { FF8801: '#FF8801', 'rgba({color.v4}, 0.5)': 'rgb(from #abc r g b / 0.5)' },
  dimension: { '13': '13px', '1,5rem': null },
  number: { '0,5': '0.5' },
};

/** Where the library finds the Style Dictionary of the shared one. */
let workshop: string;
beforeAll(async () => {
  const { project } = await sharedProject();
  workshop = await mkdtemp(join(tmpdir(), 'corvalen-typed-'));
  await symlink(project.at('platforms/react/ds-lib/node_modules'), join(workshop, 'node_modules'));
}, 180_000);
afterAll(() => rm(workshop, { recursive: true, force: true }));

async function type(page: Page, path: string, text: string): Promise<void> {
  await page.getByRole('button', { name: `${path}: ` }).click();
  await page.keyboard.press('Control+a');
  await page.keyboard.insertText(text);
  await page.keyboard.press('Enter');
}

test('what is typed into a token is what a browser reads in every mode, or it is marked and left out', async () => {
  const values = Object.entries(KINDS).flatMap(([$type, { before, property, typed }]) =>
    Object.entries(typed).map(([text, shown], index) => ({
      $type,
      before,
      property,
      text,
      shown,
      path: `${$type}.v${index}`,
    })),
  );
  const layer: Record<string, Record<string, object>> = {};
  for (const { path, $type, before } of values) {
    const [group = '', key = ''] = path.split('.');
    layer[group] = { ...layer[group], [key]: { $type, $value: before } };
  }
  const library = 'platforms/react/ds-lib';
  const project = await freshProject(
    {
      'corvalen.yml': 'tokens: { modes: { contexts: [light, dark] } }',
      'platforms/platforms.json': { active: 'react', platforms: ['react'] },
      [`${library}/package.json`]: { type: 'module' },
      'tokens/default/primitive.tokens.json': {},
      'tokens/default/semantic.tokens.json': { ...layer, last: { $value: '1px' } },
      'tokens/default/semantic.dark.tokens.json': { last: { $value: '2px' } },
    },
    workshop,
  );
  await writeStyleDictionaryConfig(project.at(library), '');
  const { page } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test', projectRoot: project.root });
  await page.getByRole('tab', { name: 'Tokens' }).click();
  await page.getByRole('tab', { name: /^Semantic/ }).click();

  for (const { path, $type, text, shown } of values) {
    await page.getByRole('link', { name: new RegExp(`^${$type}`) }).click();
    await type(page, path, text);
    const row = page.locator(`[data-path="${path}"]`);
    await row.getByRole('button', { name: `${path}: ${shown ?? text}`, exact: true }).waitFor();
    const marks = await row.locator('.token-row__mark [aria-label*="“"]').count();
    expect(marks, `${path}: ${text}`).toBe(shown === null ? 1 : 0);
  }
  for (const [category, added] of Object.entries(ADDED)) {
    const { before, property } = KINDS[category] as (typeof KINDS)[string];
    await page.getByRole('link', { name: new RegExp(`^${category}`) }).click();
    for (const [index, [text, shown]] of Object.entries(added).entries()) {
      await page.getByRole('button', { name: 'Add token' }).click();
      const dialog = page.getByRole('dialog');
      await dialog.getByLabel('Name').fill(`new${index}`);
      await dialog.getByLabel('Value').fill(text);
      const add = dialog.getByRole('button', { name: 'Add token' });
      expect(await add.isEnabled(), text).toBe(shown !== null);
      if (shown === null) await dialog.getByRole('button', { name: 'Cancel' }).click();
      else await add.click();
      values.push({ $type: category, before, property, text, shown, path: `${category}.new${index}` });
    }
  }
  await page.getByRole('button', { name: 'Build', exact: true }).click();
  await page.getByText(/unsaved change/).waitFor({ state: 'detached' });
  await expect.poll(() => project.text(`${library}/src/tokens/variables.css`).catch(() => '')).toContain('--last: 2px');

  const browser = await chromium.connect(inject('browserEndpoint'));
  const reader = await browser.newPage();
  await reader.setContent(
    `<!doctype html><style>${await project.text(`${library}/src/tokens/variables.css`)}</style><body><p>`,
  );
  for (const theme of ['light', 'dark']) {
    const read = await reader.evaluate(
      ([theme, values]) => {
        document.documentElement.dataset.theme = theme;
        const probe = document.querySelector('p') as HTMLElement;
        const computed = (property: string, value: string) => {
          probe.style.cssText = `transition: none; ${property}: ${value}`;
          return getComputedStyle(probe).getPropertyValue(property);
        };
        const root = getComputedStyle(document.documentElement);
        return {
          faults: values.filter(({ path, property, shown }) => {
            const name = `--${path.replace('.', '-').replace('fontFamily', 'font-family')}`;
            if (shown === null) return root.getPropertyValue(name) !== '';
            return computed(property, `var(${name})`) !== computed(property, shown);
          }),
          body: getComputedStyle(document.body).display,
          scheme: root.colorScheme,
          last: root.getPropertyValue('--last'),
        };
      },
      [theme, values] as const,
    );
    expect(read).toEqual({ faults: [], body: 'block', scheme: theme, last: theme === 'light' ? '1px' : '2px' });
  }
  await browser.close();
});
