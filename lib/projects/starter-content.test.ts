/*
 * Seeds fresh projects and then inspects the files left on disk: their names, what they import,
 * the properties they refer to and the merged tokens. The component test runs once for each mix of
 * styling and prefix, since both change the text that is written. The Sass and the empty token
 * pack tests each cover one function by itself.
 */
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { STARTER_COMPONENT_PACKS, type Styling } from '../../common/project/project-scaffold.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { publicComponentExports } from '../components/public-component-exports.ts';
import { barrelSource } from '../platforms/library-package.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { configurePlatformStyling, seedStarterComponents, seedStarterTokens } from './starter-content.ts';

const COMPONENTS = 'platforms/react/ds-lib/src/components';
/**
 * Packs may share a component, and the set keeps each name once, in the order that the barrel is
 * expected to have.
 */
const starterComponents = [...new Set(Object.values(STARTER_COMPONENT_PACKS).flat())];

test.each<[Styling, string]>([
  ['css', ''],
  ['css', 'acme'],
  ['scss', 'acme'],
])('starter components in %s with the prefix "%s" find their files and properties', async (styling, cssPrefix) => {
  // The project already has a token of its own for `button`, which has to survive the merge with
  // the template's tokens.
  const project = await freshProject({
    'tokens/default/component.tokens.json': { button: { own: { $value: 1 } } },
    'platforms/react/ds-lib/src/index.ts': barrelSource([]),
  });
  await seedStarterComponents(project.root, { platform: 'react', styling, starterComponents, cssPrefix });

  const files = await project.files(COMPONENTS);
  // The pattern takes both endings, so a `.css` file left over in a Sass project fails the
  // comparison.
  expect(files.filter((path) => /\.s?css$/.test(path))).toEqual(
    starterComponents.map((name) => `${name}/${name}.${styling}`).sort(),
  );
  const texts = await Promise.all(files.map((path) => project.text(`${COMPONENTS}/${path}`)));
  // Resolves each relative stylesheet path against the folder of the file that names it:
  // './Button.scss' in a file of `Button` becomes `Button/Button.scss`.
  const imported = files.flatMap((path, index) =>
    [...(texts[index] as string).matchAll(/['"](\.[^'"]+\.s?css)['"]/g)].map(([, to = '']) => join(dirname(path), to)),
  );
  // Proves that the pattern finds imports at all; with an empty list the next check would pass
  // without having looked at anything.
  expect(imported).toContain(`Button/Button.${styling}`);
  expect(imported.filter((path) => !existsSync(project.at(`${COMPONENTS}/${path}`)))).toEqual([]);

  const index = 'platforms/react/ds-lib/src/index.ts';
  expect([...(await project.text(index)).matchAll(/components\/(\w+)/g)].map(([, name]) => name)).toEqual(
    starterComponents,
  );
  const exported = await publicComponentExports(project.at(index));
  expect(exported.map((one) => one.name)).toEqual(expect.arrayContaining(starterComponents));

  const references = texts.join('\n').match(/var\(--[\w-]+/g) ?? [];
  // Without a prefix this stays empty, and the check below asks for no more than `var(--`. With
  // one, `acme-acme` would show that it was put in twice.
  const prefix = cssPrefix && `${cssPrefix}-`;
  expect(references.filter((text) => !text.startsWith(`var(--${prefix}`) || text.includes('acme-acme'))).toEqual([]);
  const tokens = await project.json('tokens/default/component.tokens.json');
  // The stored file has no `$schema`, so its top-level keys are exactly the components' names in
  // lower case.
  expect(Object.keys(tokens).sort()).toEqual(starterComponents.map((name) => name.toLowerCase()).sort());
  expect(tokens.button).toMatchObject({ own: { $value: 1 }, size: {} });
});

test('a platform for Sass keeps the notes of its template', async () => {
  const before = readFileSync(resolveTemplatePath('platforms/react/platform.yml'), 'utf8');
  const project = await freshProject({ 'platforms/react/platform.yml': before });
  await configurePlatformStyling(project.root, 'react', 'scss');
  const after = await project.text('platforms/react/platform.yml');
  const { output, styling, ...others } = parse(before);
  expect(parse(after)).toEqual({
    ...others,
    output: { ...output, stylePattern: '{ComponentName}.scss' },
    styling: { ...styling, approach: 'scss-variables', preprocessor: 'sass' },
  });
  // Parsing drops YAML comments, so they are compared in the raw text.
  const notes = (text: string) => text.match(/#.*/g);
  expect(notes(after)).toEqual(notes(before));
});

test('an empty token pack has every document that a brand needs', async () => {
  const project = await freshProject();
  await seedStarterTokens(project.root, 'none');
  expect(await project.files('tokens/default')).toEqual([
    'component.tokens.json',
    'fonts.json',
    'primitive.tokens.json',
    'semantic.tokens.json',
  ]);
});
