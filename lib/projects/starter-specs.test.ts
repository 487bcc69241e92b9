/** Engineers and their agents know the starter components from their specs. */
import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import react from '@vitejs/plugin-react';
import { parseSync } from 'oxc-parser';
import { chromium } from 'playwright-core';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { parse } from 'yaml';
import type { ComponentSpec, SpecProp } from '../../common/components/component-spec.ts';
import { STARTER_COMPONENT_PACKS } from '../../common/project/project-scaffold.ts';
import { browserOrExplain } from '../../desktop/find-browser.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import { packageProgram, root } from '../../scripts/prepare.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';

/**
 * `example` is JSX source that has to declare a component called after the spec, such as
 * `ButtonExample`, because the page renders it by that name.
 */
interface StarterSpec extends ComponentSpec {
  example: string;
}

const starters = [...new Set(Object.values(STARTER_COMPONENT_PACKS).flat())];
const read = (name: string, file: string) => readFileSync(resolveTemplatePath('components/react', name, file), 'utf8');
const specOf = (name: string): StarterSpec => parse(read(name, `${name.toLowerCase()}.spec.yaml`));
/**
 * Turns `select` into `onSelect`.
 */
const handlerOf = (event: string) => `on${event.charAt(0).toUpperCase()}${event.slice(1)}`;

/** The props that a component declares itself, as its interface and its defaults have them. */
function declaredProps(name: string) {
  // Types are read from the syntax tree, defaults from the text. Only the members written in the
  // exported interface count, so props that it inherits are left out.
  const source = read(name, `${name}.tsx`);
  const { program } = parseSync(`${name}.tsx`, source);
  // The slice runs from the component's declaration to the first `ref,` in the file, which
  // therefore has to be the one after the destructured props.
  const defaults = source.slice(source.indexOf(`const ${name} = forwardRef`), source.indexOf('ref,'));
  const found = program.body.flatMap((statement) => {
    const declaration = statement.type === 'ExportNamedDeclaration' ? statement.declaration : null;
    if (declaration?.type !== 'TSInterfaceDeclaration' || declaration.id.name !== `${name}Props`) return [];
    return declaration.body.body.flatMap((member) => {
      if (member.type !== 'TSPropertySignature' || member.key.type !== 'Identifier' || !member.typeAnnotation)
        return [];
      const { start, end } = member.typeAnnotation.typeAnnotation;
      // A trailing `| undefined` says nothing about the values, and specs don't list it: `string |
      // undefined` counts as `string`.
      const type = source.slice(start, end).replace(/ \| undefined$/, '');
      const prop = member.key.name;
      // From `size = 'md',` this takes `'md'`, quotes included. It stops at the first comma or
      // brace, so it suits simple defaults only; without a default it gives undefined.
      const value = new RegExp(`\\b${prop} = ([^,}]+)`).exec(defaults)?.[1]?.trim();
      return [{ prop, type, required: !member.optional, default: value }];
    });
  });
  return found;
}

/**
 * A union `'sm' | 'md'` becomes `sm | md`, which is how the test joins a spec's enum, so both have
 * to list the values in the same order.
 */
const kindOf = (type: string) =>
  type.startsWith("'") ? type.replaceAll("'", '') : /^(string|number|boolean)$/.test(type) ? type : 'else';

test.each(starters)('the spec of %s has what the source declares', (name) => {
  const { api } = specOf(name);
  const events = api?.events?.map((event) => handlerOf(event.name)) ?? [];
  const declared = declaredProps(name);
  // Without this, a component whose interface wasn't found would pass, as the loop would have
  // nothing to check.
  expect(declared.length).toBeGreaterThan(2);
  for (const { prop, type, required, default: value } of declared) {
    // Handlers are told as events in a spec, not as props, and only their names are compared.
    if (/^on[A-Z]/.test(prop)) {
      expect(events).toContain(prop);
      continue;
    }
    const told = api?.props?.find((one) => one.name === prop) as SpecProp;
    expect(told, prop).toBeDefined();
    expect({ prop, required: told.required ?? false }).toEqual({ prop, required });
    // Reading the source's default as YAML gives `'md'` and `false` the same values as in the
    // parsed spec.
    if (value !== undefined) expect(told.default).toEqual(parse(value));
    const kind = told.enum ? told.enum.join(' | ') : told.type;
    // A type with a name of its own says nothing here; the page below uses each value.
    if (kindOf(type) !== 'else') expect({ prop, kind }).toEqual({ prop, kind: kindOf(type) });
  }
});

/**
 * Every value that a spec allows, as the text of an attribute; none for records, which the example shows. A text is "b",
 * which is an element's name as well.
 */
function attributesOf(prop: SpecProp): string[] {
  // An enum comes before the type, so a string with fixed values is tried with those and not with
  // "b". Other types find nothing in the table and go on to the cases below.
  const values = prop.enum ?? { boolean: [true, false], number: [2], string: ['b'] }[prop.type as string];
  if (values) return values.map((value) => `${prop.name}={${JSON.stringify(value)}}`);
  if (prop.format === 'element') return [`${prop.name}={<b>element</b>}`];
  const fields = Object.keys((prop.items?.properties as object | undefined) ?? {});
  if (fields.length === 0) return [];
  // For an array of records, one entry with every field: `value` and `disabled` give `{ value:
  // "text", disabled: true }`, since the comparison itself yields the `true`.
  return [`${prop.name}={[{ ${fields.map((field) => `${field}: ${field === 'disabled' || '"text"'}`).join(', ')} }]}`];
}

/**
 * The least that an element needs to compile: the first value of each required prop and a handler
 * for each event. A required prop for which there is no attribute adds nothing, so the type check
 * would report it.
 */
function requiredBy({ api }: StarterSpec): string {
  const required = api?.props?.filter((prop) => prop.required).map((prop) => attributesOf(prop)[0]) ?? [];
  const handlers = (api?.events ?? []).map((event) => `${handlerOf(event.name)}={() => undefined}`);
  return [...required, ...handlers].join(' ');
}

function uses(spec: StarterSpec): string[] {
  const { name, api } = spec;
  const always = requiredBy(spec);
  // Each optional value gets an element of its own. Required props turn into an empty text because
  // `always` has them already, and JSX refuses the same attribute twice.
  return (api?.props ?? [])
    .flatMap((prop) => attributesOf(prop).map((one) => (prop.required ? '' : one)))
    .map((attribute) => `<${name} ${always} ${attribute} />`);
}

test('a page written from the specs alone has no mistake and shows every component', async () => {
  const specs = starters.map(specOf);
  const page = [
    "import { useState } from 'react';",
    "import { createRoot } from 'react-dom/client';",
    ...starters.map((name) => `import * as ${name}Module from '${resolveTemplatePath('components/react', name)}';`),
    // Only what a spec names can be used.
    ...specs.flatMap(({ name, example }) =>
      [...new Set(example.match(/(?<=<)[A-Z]\w+/g))].map((part) => `const { ${part} } = ${name}Module;`),
    ),
    ...specs.map(({ example }) => example),
    // What a component would drop, or fail on, it doesn't take.
    ...specs
      .filter(({ structure }) => !structure?.regions?.some(({ slot }) => slot))
      .map(
        (spec) =>
          `// @ts-expect-error\nexport const ${spec.name}Around = <${spec.name} ${requiredBy(spec)}>b</${spec.name}>;`,
      ),
    'const page = (<>',
    ...specs.map(({ name }) => `<section id="${name}"><${name}Example /></section>`),
    ...specs.flatMap(uses).map((use, index) => `<div key={${index}}>${use}</div>`),
    '</>);',
    'createRoot(document.body.appendChild(document.createElement("main"))).render(page);',
  ].join('\n');
  const project = await freshProject({ 'page.tsx': page });
  // Lets the page find React and the Vite types from a folder outside the repository's own tree.
  await symlink(join(root, 'node_modules'), project.at('node_modules'));
  const strict =
    '--noEmit --strict --exactOptionalPropertyTypes --jsx react-jsx --module esnext --moduleResolution bundler --skipLibCheck';
  // The compiler exits with an error code when it finds mistakes, which rejects the promise.
  // Catching it keeps the printed messages, so the expectation below shows them.
  const checked = promisify(execFile)(
    process.execPath,
    [packageProgram('typescript/bin/tsc'), ...strict.split(' '), '--types', 'vite/client', 'page.tsx'],
    { cwd: project.root },
  ).catch(({ stdout }) => ({ stdout }));
  expect((await checked).stdout).toBe('');

  await build({
    configFile: false,
    logLevel: 'error',
    root: project.root,
    plugins: [react()],
    // React tells of attributes that end up in the page by mistake only while developing.
    define: { 'process.env.NODE_ENV': '"development"' },
    build: {
      lib: { entry: 'page.tsx', formats: ['iife'], name: 'page', fileName: () => 'page.js', cssFileName: 'page' },
    },
  });
  // The bundle is a single self-running script, so an empty tab can load it without a server.
  const browser = await chromium.launch({ executablePath: browserOrExplain() });
  // Registered right after the launch, so the browser closes even if a later expectation fails.
  onTestFinished(() => browser.close());
  const tab = await browser.newPage();
  const complaints: string[] = [];
  // Both listeners have to be there before the script is added, or errors of the first render
  // would be missed.
  tab.on('pageerror', (error) => complaints.push(error.message));
  tab.on('console', (message) => message.type() === 'error' && complaints.push(message.text()));
  await tab.addScriptTag({ path: project.at('dist/page.js') });
  // `isVisible` answers at once without waiting. All sections belong to one render, so waiting for
  // one of them is enough for the rest.
  await tab.locator('#Typography').waitFor();
  // Looks inside the component's own section for its class, the name in lower case; an example may
  // show several, so the first one counts.
  const shown = specs.map(({ name }) => tab.locator(`#${name} .${name.toLowerCase()}`).first().isVisible());
  expect(await Promise.all(shown)).toEqual(specs.map(() => true));
  expect(complaints).toEqual([]);
});
