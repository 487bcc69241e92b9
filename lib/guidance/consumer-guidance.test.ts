/*
 * Runs the refresh against real project folders on disk and checks what lands in the files that
 * agents read. A shared helper lays out a small React library with one exported component, one
 * unexported and one spec without a component, and a test overrides the files that matter to it.
 * The usual path is a first refresh, which creates the managed sections, then an edit, a move or
 * some damage, then a second refresh whose result is compared. That first call is a precondition:
 * without a section in AGENTS.md the project has not opted in. Warnings, the list of updated files
 * and refusals are checked along with the text.
 */
import { appendFile, mkdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { freshProject, Project } from '../../e2e/harness/project.ts';
import { libraryManifest } from '../platforms/library-package.ts';
import { refreshConsumerGuidance, refreshConsumerGuidanceIfEnabled } from './consumer-guidance.ts';

/**
 * The tests both look for these markers and plant them by hand to damage a section, so they have
 * to equal, to the character, what the refresh writes.
 */
const START = '<!-- corvalen:consumer-guidance:start -->';
const END = '<!-- corvalen:consumer-guidance:end -->';
/**
 * The documents with a fixed place at the project's root. The skill is not among them, since its
 * path depends on the project's name and it isn't written where the user has one of their own.
 */
const OWN = ['AGENTS.md', 'CLAUDE.md', 'llms.txt'];

/** Button is exported, Draft isn't, and Ghost has only a spec. */
async function library(files: Record<string, string | object> = {}): Promise<Project> {
  const parent = await freshProject();
  // The project lies one level below the fresh folder, so that its folder name can be chosen. The
  // curly apostrophe, the two spaces and the exclamation mark must all collapse for the slug to
  // become `ada-s-kit`.
  const project = new Project(parent.at('Ada’s  Kit!'));
  const lib = 'platforms/react/ds-lib';
  // Lit is listed but has no package.json, so the index leaves it out without a warning. The entry
  // throws when it is run, which means that exports have to be found by reading the source and not
  // by importing it. `files` is spread last and replaces a default of the same path.
  await project.lay({
    'platforms/platforms.json': { active: 'react', platforms: ['react', 'lit'] },
    'platforms/react/platform.yml': 'name: React\nframework: react\n',
    [`${lib}/package.json`]: { name: '@ada/kit', exports: { '.': './dist/index.js', './all.css': './dist/all.css' } },
    [`${lib}/src/index.ts`]: "throw new Error('run');\nexport { Button } from './components/Button/Button';\n",
    [`${lib}/src/components/Button/Button.tsx`]: 'export const Button = () => <button />;\n',
    [`${lib}/src/components/Draft/Draft.tsx`]: 'export const Draft = () => <i />;\n',
    'specs/button.spec.yaml': 'name: Button\n',
    'specs/ghost.spec.yaml': 'name: Ghost\n',
    ...files,
  });
  return project;
}

/**
 * The slug of the helper's folder name with `-ui` behind it.
 */
const skillPath = '.agents/skills/ada-s-kit-ui/SKILL.md';

test('the files name what the package exports, and a second refresh has nothing to do', async () => {
  const project = await library({ 'CLAUDE.md': '# Notes' });
  // The order is that in which the refresh hands its documents to the writer, which puts the skill
  // before llms.txt.
  expect(await refreshConsumerGuidance(project.root)).toEqual({
    updated: ['AGENTS.md', 'CLAUDE.md', skillPath, 'llms.txt'],
    warnings: [],
    skillPath,
  });
  // The note had no line break at its end, and the section still starts after one blank line.
  expect(await project.text('CLAUDE.md')).toMatch(`# Notes\n\n${START}\n## Consumer guidance\n`);
  // The front matter has to be the very first thing in the file, so it stands before the start
  // marker and not inside the section.
  expect(await project.text(skillPath)).toMatch(/^---\nname: ada-s-kit-ui\ndescription: "Build .*"\n---\n\n<!--/);
  const agents = await project.text('AGENTS.md');
  expect(agents).toContain('Package: `@ada/kit`. Platform: react. Registry publication has not been verified');
  expect(agents).toContain('```js\nimport "@ada/kit/all.css";\n```');
  const index = await project.text('llms.txt');
  // Compared whole from the first platform heading to the end of the file. Draft has neither
  // export nor spec and lands in the second list, Ghost's spec has no component and lands in the
  // last, and Lit gets no heading.
  expect(index.slice(index.indexOf('## React'))).toBe(`## React public components

- [Button](<platforms/react/ds-lib/src/components/Button/Button.tsx>): [canonical YAML](<specs/button.spec.yaml>).

### React source components without verified public exports

- [Draft](<platforms/react/ds-lib/src/components/Draft/Draft.tsx>): public export not verified; missing canonical YAML spec.

## Specs without a verified public implementation

- [ghost](<specs/ghost.spec.yaml>)
${END}
`);
  expect((await refreshConsumerGuidance(project.root)).updated).toEqual([]);
});

test('a library that can be packed has its road, with the shortest example that it can keep, and the owner’s guidance', async () => {
  // Builds a spec whose example is a whole `Page` function, so that only the returned element
  // differs between the two specs.
  const example = (body: string) => `name: Button\nexample: |\n  function Page() {\n    return ${body};\n  }\n`;
  // The library root holds an apostrophe and a space, which the shell commands must quote. Card's
  // example is the shorter one, but it uses Draft, which this package doesn't export, so Button's
  // has to be chosen.
  const project = await library({
    'platforms/react/platform.yml': "name: React\npaths: { libraryRoot: packages/ada's ui }\n",
    "packages/ada's ui/package.json": {
      ...{ name: '@ada/kit', version: '1.2.0', scripts: { 'build:lib': 'x' } },
      exports: { '.': './dist/index.js', './all.css': './dist/all.css' },
    },
    "packages/ada's ui/src/index.ts":
      "export * from './components/Button/Button';\nexport * from './components/Card/Card';\n",
    "packages/ada's ui/src/components/Button/Button.tsx": 'export const Button = () => <button />;\n',
    "packages/ada's ui/src/components/Card/Card.tsx": 'export const Card = () => <i />;\n',
    'specs/card.spec.yaml': example('<Draft />'),
    'specs/button.spec.yaml': example('<Button onClick={useState(0)[1]} />'),
    'system-guidance.yaml': 'intent: Calm\n',
  });
  await refreshConsumerGuidance(project.root);
  const agents = await project.text('AGENTS.md');
  expect(agents).toContain('read the [system guidance](<system-guidance.yaml>)');
  // A single-quoted shell string can't hold an apostrophe: the quote is closed, `\'` is added, and
  // a new quote is opened.
  expect(agents).toContain(`\ncd 'packages/ada'\\''s ui'\nnpm install\nnpm run build:lib\n`);
  expect(agents).toContain(`npm pack "$DESIGN_SYSTEM"/'packages/ada'\\''s ui'\nnpm install ./ada-kit-1.2.0.tgz\n`);
  // The example calls `useState` without importing it, so the finished page has to add that import
  // beside those of the package.
  expect(agents).toContain(`\`\`\`tsx
import { useState } from 'react';
import { Button } from '@ada/kit';
import '@ada/kit/all.css';

export default function Page() {
  return <Button onClick={useState(0)[1]} />;
}
\`\`\``);
});

// The last column is an excerpt that AGENTS.md must contain, so other lines may stand before it.
// The vanilla row expects the backticks of its markup escaped, since the markup ends up inside a
// template literal.
test.each<[framework: string, file: string, source: string, entry: string, page: string]>([
  [
    'vue',
    'Button.vue',
    '<template><button><slot /></button></template>',
    "export { default as Button } from './components/Button/Button.vue';",
    `\`src/App.vue\` of a new Vite application:

\`\`\`vue
<script setup lang="ts">
import { Button } from '@ada/kit';
import '@ada/kit/tokens.css';
import '@ada/kit/style.css';
</script>

<template><Button>Save changes</Button></template>
\`\`\``,
  ],
  [
    'react',
    'Button.tsx',
    'export const Button = (props) => <button {...props} />;',
    "export * from './components/Button/Button';",
    `import { Button } from '@ada/kit';
import '@ada/kit/tokens.css';
import '@ada/kit/style.css';

export default function Page() {
  return <Button>Save changes</Button>;
}`,
  ],
  [
    'lit',
    'Button.ts',
    "import { html, LitElement } from 'lit';\n@customElement('kit-button')\nexport class Button extends LitElement { render() { return html`<button><slot></slot></button>`; } }",
    "export * from './components/Button/Button';",
    `import '@ada/kit/style.css';

@customElement('my-element')
export class MyElement extends LitElement {
  render() {
    return html\`<kit-button>Save changes</kit-button>\`;
  }
}`,
  ],
  [
    'vanilla',
    'Button.ts',
    'export const createButton = () => document.createElement("button");',
    "export * from './components/Button/Button';",
    `import '@ada/kit/tokens.css';
import '@ada/kit/style.css';

document.body.innerHTML = \`<button class="kit-button">Save \\\`all\\\`</button>\`;`,
  ],
])(
  'engineers with %s get a first page of theirs, each stylesheet once, and the modes',
  async (framework, file, source, entry, page) => {
    const lib = `platforms/${framework}/ds-lib`;
    const manifest = { name: '@ada/kit', version: '1.0.0', scripts: { 'build:lib': 'x' } };
    // The file pattern comes from the row: `Button.vue` turns into `{ComponentName}.vue`. The HTML
    // template is laid for every framework, though of these excerpts only the vanilla one shows
    // its markup.
    const project = await freshProject({
      'corvalen.yml': 'tokens:\n  modes: { contexts: [light, dark, dim] }\n',
      'platforms/platforms.json': { platforms: [framework] },
      [`platforms/${framework}/platform.yml`]: `framework: ${framework}\noutput: { filePattern: "${file.replace('Button', '{ComponentName}')}", templatePattern: "{ComponentName}.html" }\n`,
      [`${lib}/package.json`]: libraryManifest(manifest, { version: '1.0.0' }),
      [`${lib}/src/index.ts`]: entry,
      [`${lib}/src/components/Button/${file}`]: source,
      'specs/button.spec.yaml': 'name: Button\nstructure: { regions: [{ name: content, slot: true }] }\n',
      [`${lib}/src/components/Button/Button.html`]: '<!-- Main -->\n<button class="kit-button">Save `all`</button>\n',
    });
    await refreshConsumerGuidance(project.root);
    const agents = await project.text('AGENTS.md');
    expect(agents).toContain(page);
    // The closing quote limits this to an import of the source stylesheet. A link to that file
    // ends in `>)` and doesn't count.
    expect(agents).not.toContain('variables.css"');
    // The first of the configured contexts is the one marked as the default.
    expect(agents).toContain(`
- light (the default): \`<html data-theme="light">\`
- dark: \`<html data-theme="dark">\`
- dim: \`<html data-theme="dim">\`
`);
  },
);

test('a released package stands beside the way from the checkout, until the cloud names another', async () => {
  // `exports` is a plain string here, which declares the main entry and no stylesheet subpath.
  const files = {
    'platforms/react/ds-lib/package.json': {
      name: 'harbor',
      version: '1.0.0',
      scripts: { 'build:lib': 'x' },
      exports: './dist/index.js',
    },
  };
  const project = await library(files);
  // Opts the project in. Without a section in AGENTS.md the next call would return before it asks
  // for releases.
  await refreshConsumerGuidance(project.root);
  // Stands in for the question to the cloud: gives a function that answers with one package, keyed
  // by the platform's id.
  const release = (packageName: string) => async () => ({
    react: { packageName, registryUrl: 'https://npm.harbor.test' },
  });
  await refreshConsumerGuidanceIfEnabled(project.root, release('@harbor/react'));
  const agents = await project.text('AGENTS.md');
  expect(agents).toContain('npm install @harbor/react --@harbor:registry=https://npm.harbor.test\n');
  expect(agents).toContain("import { Button } from '@harbor/react';\nimport '@harbor/react/tokens.css';\n");
  expect(agents).toContain('npm install ./harbor-1.0.0.tgz\n');
  expect(agents).toContain("import { Button } from 'harbor';\n");
  await project.lay({ 'specs/other.spec.yaml': 'name: Other\n' });
  // With no function to ask, the refresh runs and takes the released packages from AGENTS.md
  // itself. With one that answers undefined, there is no news and no refresh. The text has to be
  // the same both ways.
  for (const nobodyCanSay of [undefined, async () => undefined]) {
    await refreshConsumerGuidanceIfEnabled(project.root, nobodyCanSay);
    expect(await project.text('AGENTS.md')).toBe(agents);
  }
  await refreshConsumerGuidanceIfEnabled(project.root, release('@harbor/web'));
  expect(await project.text('AGENTS.md')).not.toContain('@harbor/react');
});

test('what the user wrote survives to the byte', async () => {
  const project = await library();
  // In Latin-1 the é is the single byte E9, which is invalid UTF-8 before a space and would be
  // lost if the file were decoded and written back. `$&` and `$1` would be expanded if the text
  // went through `String.replace` as a replacement.
  const latin1 = Buffer.from('# Caf\u00e9 $& $1\r\n', 'latin1');
  await writeFile(project.at('CLAUDE.md'), latin1);
  await refreshConsumerGuidance(project.root);
  // Now there is text of the user's on both sides of the section.
  await appendFile(project.at('CLAUDE.md'), latin1);
  const before = await readFile(project.at('CLAUDE.md'), 'latin1');
  // Damages a heading inside the section, so that the refresh has to rewrite the file. Latin-1
  // maps each byte to one character, which makes this round trip lossless.
  await writeFile(project.at('CLAUDE.md'), before.replace('## Consumer guidance', 'Old'), 'latin1');
  expect((await refreshConsumerGuidance(project.root)).updated).toEqual(['CLAUDE.md']);
  expect(await readFile(project.at('CLAUDE.md'), 'latin1')).toBe(before);
});

test('a project that has opted in stays current, another stays as it is', async () => {
  const project = await library();
  await refreshConsumerGuidanceIfEnabled(project.root);
  // AGENTS.md has no section yet, so the call above must not create the skill either.
  expect(await project.files('.agents')).toEqual([]);
  await refreshConsumerGuidance(project.root);
  await project.lay({ 'platforms/react/ds-lib/src/index.ts': "export * from './components/Draft/Draft';\n" });
  // Two at once have to queue up behind each other and still leave a whole file.
  await Promise.all([refreshConsumerGuidanceIfEnabled(project.root), refreshConsumerGuidanceIfEnabled(project.root)]);
  // With a capital M this is the wording for an exported component, so Draft has moved from the
  // unverified list to the public one.
  expect(await project.text('llms.txt')).toContain('Missing canonical YAML spec.');
});

// Each row damages a project that has been refreshed once and names the error that the next
// refresh must end with. The Lit row fails although Lit has no package, because conventions are
// read before the package is looked for.
test.each<[what: string, damage: (project: Project) => Promise<unknown>, reason: RegExp]>([
  [
    'a marker without its other half',
    (project) => project.lay({ 'AGENTS.md': `Mine\n${START}\n` }),
    /ownership markers/,
  ],
  ['a section that is there twice', (project) => appendFile(project.at('llms.txt'), `${START}\n${END}\n`), /duplicate/],
  [
    'two skills of ours',
    async (project) => project.lay({ '.agents/skills/copy/SKILL.md': await project.text(skillPath) }),
    /Multiple managed consumer skills found/,
  ],
  [
    'a link on the way',
    async (project) => {
      // The skill can still be reached through the link, so the refusal is about the link itself
      // and not about a missing file.
      await rename(project.at('.agents'), project.at('elsewhere'));
      await symlink('elsewhere', project.at('.agents'));
    },
    /through a symlink: \.agents$/,
  ],
  ['a broken manifest', (project) => project.lay({ 'platforms/react/ds-lib/package.json': '{' }), /not valid JSON/],
  ['a broken platform.yml', (project) => project.lay({ 'platforms/lit/platform.yml': 'a: [' }), /has a mistake/],
])('%s leaves all files as they are', async (_, damage, reason) => {
  const project = await library({ 'CLAUDE.md': 'Notes' });
  await refreshConsumerGuidance(project.root);
  // There is something to write.
  await project.lay({ 'CLAUDE.md': 'Notes' });
  // Comes after the first refresh, since some of the damage builds on files that it wrote, such as
  // the copied skill.
  await damage(project);
  const texts = () => Promise.all(OWN.map((path) => project.text(path)));
  const before = await texts();
  await expect(refreshConsumerGuidance(project.root)).rejects.toThrow(reason);
  // CLAUDE.md still lacks its section, which shows that the refusal came before the first write.
  expect(await texts()).toEqual(before);
});

test('a skill of the user’s own stays, and a platform that can’t be read is named', async () => {
  const project = await library({
    [skillPath]: 'Mine',
    'platforms/lit/platform.yml': 'name: Lit\npaths: { libraryRoot: ../../elsewhere }\n',
    'platforms/react/ds-lib/package.json': { private: true, exports: './index.js' },
  });
  // Without an entry no component counts as exported, so no warning about a missing spec follows
  // either.
  await rm(project.at('platforms/react/ds-lib/src/index.ts'));
  const { updated, warnings } = await refreshConsumerGuidance(project.root);
  expect(updated).toEqual(OWN);
  // Platforms go by id, so Lit comes before React, and the skill is looked at after them.
  expect(warnings).toEqual([
    expect.stringMatching(/^Lit: .* points outside the project/),
    'React: no public source entry found.',
    `Preserved user-authored skill at ${skillPath}; no generated skill was written.`,
  ]);
  expect(await project.text(skillPath)).toBe('Mine');
  // llms.txt must not point agents to a skill that the refresh did not write.
  expect(await project.text('llms.txt')).not.toContain('Consumer skill');
  const agents = await project.text('AGENTS.md');
  expect(agents).toContain('Read the package manifest for the package name. Platform: react. This checkout marks');
  expect(agents).toContain('No CSS subpath exports are declared.');
});

test('a checkout under another name has nothing to change; one without letters has a name too', async () => {
  const project = await library();
  await refreshConsumerGuidance(project.root);
  const moved = join(project.root, '..', '!!!');
  await rename(project.root, moved);
  // The folder is now called `!!!`, but the name is read from AGENTS.md and the skill is found
  // where it was, so nothing changes.
  expect(await refreshConsumerGuidance(moved)).toMatchObject({ updated: [], skillPath });
  // Takes away both places that remember the old name. What remains is the folder's name, whose
  // slug is empty, so the fallback `design-system` is used.
  await rm(join(moved, 'AGENTS.md'));
  await rm(join(moved, '.agents'), { recursive: true });
  await mkdir(join(moved, '.agents'));
  expect((await refreshConsumerGuidance(moved)).skillPath).toBe('.agents/skills/design-system-ui/SKILL.md');
});
