/*
 * Runs the component, recipe and spec stores against real folders on disk and checks what they
 * leave there. Before each test a new project with two platforms, react active and vue beside it,
 * replaces the shared `project`. A test lays files down, calls the stores with project.root, and
 * then compares the returned values with the files that remain. Settings come from the
 * platform.yml in that project, so it has to be laid before the write that should obey it. Several
 * tests lay files again midway, to change the settings or to stand for somebody else's edit.
 */
import { mkdir, readdir, symlink } from 'node:fs/promises';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { forgetRefusals } from '../permissions/approved-commands.ts';
import { askUserWith } from '../permissions/permission.ts';
import { writeProjectFile } from '../project-files/project-files.ts';
import { deleteComponent } from './component-deletion.ts';
import { hashSpec, summarizeConformance } from './component-metadata.ts';
import { listComponents, readComponent, writeComponentFiles } from './component-store.ts';
import { formerPlaceText } from './former-places.ts';
import {
  listAllPlatformComponents,
  readComponentFrom,
  recordComponentConformanceForPlatform,
} from './platform-renderings.ts';
import { listRecipes, readRecipeFiles, writeRecipeFiles } from './recipe-store.ts';
import { resolveSpecPath } from './spec-files.ts';
import { writeSpec } from './spec-store.ts';

/**
 * Paths count from the project root. These are the places a platform's library has while its
 * platform.yml sets no other; tests with their own componentsDir or libraryRoot must spell out
 * their paths.
 */
const REACT = 'platforms/react/ds-lib';
const VUE = 'platforms/vue/ds-lib';
const COMPONENTS = `${REACT}/src/components`;

/**
 * Assigned anew before each test, so the helpers below read it when they are called and must not
 * keep its root or paths from an earlier moment.
 */
let project: Project;

// React is the active platform, which is why calls that name no platform write below
// platforms/react. The vue platform is registered without any files, and tests that need it lay
// them.
beforeEach(async () => {
  await freshHome();
  project = await freshProject({ 'platforms/platforms.json': { active: 'react', platforms: ['react', 'vue'] } });
});

/** YAML reads JSON. */
const lay = (react: object, files: Record<string, string | object> = {}) =>
  project.lay({ 'platforms/react/platform.yml': react, ...files });
/**
 * The given texts are spread last and so win over the defaults, even an explicit undefined: with
 * tsx: undefined no source is handed over. The empty css and stories create no files. The result
 * is the folder that the component was written to.
 */
const write = async (name: string, texts = {}) => {
  const files = { name, tsx: `export const ${name} = 1;`, css: '', stories: '', ...texts };
  return (await writeComponentFiles(project.root, files)).path;
};
/**
 * Holds for layouts where a component has its own folder. In a flat layout the record lies in
 * .corvalen/<name>.json instead, as the first test on deleting shows.
 */
const record = (name: string) => project.json(`${COMPONENTS}/${name}/.corvalen.json`);

describe('writing', () => {
  test('a component is listed and read under the spelling of its layout', async () => {
    // The pattern turns datePicker into the folder date-picker, and that spelling is also what the
    // list returns.
    await lay({ paths: { componentDir: '{component-name}' } });
    expect(await write('datePicker', { css: 'a' })).toBe(project.at(`${COMPONENTS}/date-picker`));
    expect((await listComponents(project.root)).components).toEqual(['date-picker']);
    // Both spellings lead to the same folder, while the returned name is the one that was asked
    // for.
    for (const name of ['date-picker', 'DatePicker']) {
      expect(await readComponent(project.root, name)).toMatchObject({
        name,
        tsx: 'export const datePicker = 1;',
        css: 'a',
      });
    }
    // The deletion is asked for as date-picker and still has to find DatePicker in the library's
    // index. Only that name leaves the braces; Card stays exported by the same statement.
    await project.lay({ [`${REACT}/src/index.ts`]: "export { Card, DatePicker } from './components';\n" });
    await deleteComponent(project.root, 'date-picker');
    expect(await project.text(`${REACT}/src/index.ts`)).toBe("export { Card } from './components';\n");
  });

  test('a text joins what others have written beside it, and never replaces what they have made of the same', async () => {
    await write('Card', { tsx: 'a', css: 'a' });
    // What this editor believes to be on disk: a for both texts. It is handed to both saves
    // unchanged, so the second one works from an outdated state.
    const base = await readComponent(project.root, 'Card');
    await project.lay({ [`${COMPONENTS}/Card/Card.css`]: 'theirs' });
    const save = async (texts: object) =>
      (await writeComponentFiles(project.root, { name: 'Card', ...texts, base })).saved;
    const both = { tsx: 'mine', css: 'theirs' };
    // The css equals the base, so this editor has not touched it and the text of the others stays.
    // The tsx differs from the base while the file still has a, so it is written. The result is
    // mine and theirs.
    expect(await save({ tsx: 'mine', css: 'a' })).toMatchObject({ ok: true, now: both });
    // Both texts now differ from the base and from what the file holds, mine and theirs. That is a
    // clash for each, and a save with a clash writes nothing, as the reading after it proves.
    expect(await save({ tsx: 'newer', css: 'mine' })).toMatchObject({ ok: false, clashes: ['tsx', 'css'], now: both });
    expect(await readComponent(project.root, 'Card')).toMatchObject(both);
  });

  // The pattern asks for date-picker, but the folder DatePicker and its datePicker.tsx were there
  // first. Writing by the pattern would leave two copies of one component.
  test('a component from before the pattern is read, written and deleted as it is spelled', async () => {
    await lay(
      { paths: { componentDir: '{component-name}' }, output: { indexExport: true } },
      { [`${COMPONENTS}/DatePicker/datePicker.tsx`]: 'old', [`${COMPONENTS}/Card/Card.tsx`]: '' },
    );
    expect((await readComponent(project.root, 'DatePicker')).tsx).toBe('old');
    await write('DatePicker');
    // The source keeps its odd spelling: no DatePicker.tsx appears beside datePicker.tsx. Only the
    // record and the folder's index are new.
    expect(await project.files(`${COMPONENTS}/DatePicker`)).toEqual(['.corvalen.json', 'datePicker.tsx', 'index.ts']);
    expect(await project.text(`${REACT}/src/index.ts`)).toBe("export * from './components/DatePicker';\n");
    await deleteComponent(project.root, 'DatePicker');
    // Reading the folder itself also shows that no date-picker was made along the way. Card was
    // never written by the store, so it had no export line, and it stays.
    expect(await readdir(project.at(COMPONENTS))).toEqual(['Card']);
  });

  test('components that lie together in a folder are listed, written and deleted as their stories name them', async () => {
    const list = `${COMPONENTS}/list`;
    // A stories file is what makes a source in a shared folder a component of its own. ListItem
    // has none and counts as a part of the folder, and useList in hooks is not listed either. One
    // component is laid as jsx to show that the extension is kept.
    await project.lay({
      [`${list}/OrderedList.tsx`]: 'ordered',
      [`${list}/OrderedList.module.css`]: 'styles',
      [`${list}/OrderedList.stories.tsx`]: 'stories',
      [`${list}/UnorderedList.jsx`]: 'unordered',
      [`${list}/UnorderedList.stories.jsx`]: '',
      [`${list}/ListItem.tsx`]: 'a part of both',
      [`${COMPONENTS}/hooks/useList.ts`]: '',
      [`${REACT}/src/index.ts`]: "export * from './components/Card';\nexport * from './components/list';\n",
      'specs/unorderedlist.spec.yaml': 'name: UnorderedList\n',
    });
    await write('Card');
    expect((await listComponents(project.root)).components).toEqual(['Card', 'OrderedList', 'UnorderedList']);
    const ordered = await readComponent(project.root, 'OrderedList');
    expect(ordered).toMatchObject({ tsx: 'ordered', css: 'styles', stories: 'stories' });
    // The path is the shared folder, not one named after the component, and the new text goes into
    // the existing UnorderedList.jsx rather than into a tsx beside it.
    expect(await write('UnorderedList', { tsx: 'new' })).toBe(project.at(list));
    expect(await project.text(`${list}/UnorderedList.jsx`)).toBe('new');

    // Asking for one component removes the whole folder, so UnorderedList and its spec go too,
    // along with the index line for the folder. The result names the place of
    // orderedlist.spec.yaml although no such spec was laid: a returned path is no proof that a
    // file was there.
    expect(await deleteComponent(project.root, 'OrderedList')).toEqual([
      project.at(list),
      project.at('specs/orderedlist.spec.yaml'),
      project.at('specs/unorderedlist.spec.yaml'),
    ]);
    expect((await listComponents(project.root)).components).toEqual(['Card']);
    expect(await project.text(`${REACT}/src/index.ts`)).toBe("export * from './components/Card';\n");
  });

  test('components in folders that only sort them stay where they are, and are deleted alone', async () => {
    const atoms = `${COMPONENTS}/atoms`;
    // Here atoms only groups folders that each hold one component. The stories in Icon/paths lie
    // inside a component and make no further one, and shared has no stories, so the list gives
    // just Button and Icon from here.
    await project.lay({
      [`${atoms}/Button/Button.tsx`]: 'old',
      [`${atoms}/Button/Button.stories.tsx`]: '',
      [`${atoms}/Icon/Icon.tsx`]: '',
      [`${atoms}/Icon/Icon.stories.tsx`]: '',
      [`${atoms}/Icon/paths/paths.stories.tsx`]: '',
      [`${atoms}/shared/shared.tsx`]: 'a part of both',
      [`${atoms}/index.ts`]: "export * from './Button';\nexport * from './Icon';\n",
    });
    await write('Card');
    expect((await listComponents(project.root)).components).toEqual(['Button', 'Card', 'Icon']);
    // The existing place wins over the default one. Without that, the write would create a second
    // Button directly below the components folder.
    expect(await write('Button', { tsx: 'new' })).toBe(project.at(`${atoms}/Button`));
    expect((await readComponent(project.root, 'Button')).tsx).toBe('new');
    // Unlike the shared list folder above, only the component's own folder goes. Its line in
    // atoms/index.ts goes with it, while Icon and its line stay.
    expect(await deleteComponent(project.root, 'Button')).toEqual([
      project.at(`${atoms}/Button`),
      project.at('specs/button.spec.yaml'),
    ]);
    expect((await listComponents(project.root)).components).toEqual(['Card', 'Icon']);
    expect(await project.text(`${atoms}/index.ts`)).toBe("export * from './Icon';\n");
  });

  test('of two components of one name, each is deleted with the exports that lead to it', async () => {
    const barrel = `${REACT}/src/index.ts`;
    const line = (folder: string) => `export * from './components/${folder}';\n`;
    // Lines that no deletion may touch. The one for models/Badge ends in the same name but leads
    // to another place, so exports have to be matched by where they lead and not by their last
    // part.
    const others = `${line('Card')}export * from './models/Badge';\n`;
    const badge = (folder: string) => ({
      [`${COMPONENTS}/${folder}/Badge.tsx`]: '',
      [`${COMPONENTS}/${folder}/Badge.stories.tsx`]: '',
    });
    // Two real components named Badge, and two former places that only pass on to another folder.
    // They form a chain: older/badge leads to old/Badge, and that leads to atoms/Badge.
    await project.lay({
      ...badge('Badge'),
      ...badge('atoms/Badge'),
      [`${COMPONENTS}/old/Badge/index.ts`]: formerPlaceText('../../atoms/Badge', [
        "export * from '../../atoms/Badge';",
      ]),
      [`${COMPONENTS}/old/Badge/Badge.ts`]: formerPlaceText('../../atoms/Badge', [
        "export * from '../../atoms/Badge/Badge';",
      ]),
      [`${COMPONENTS}/older/badge/index.ts`]: formerPlaceText('../../old/Badge', ["export * from '../../old/Badge';"]),
      // The system's file browser was here.
      [`${COMPONENTS}/old/Badge/.DS_Store`]: '',
      [barrel]: line('Badge') + line('atoms/Badge') + line('old/Badge') + others,
    });
    // Only the two folders with a source and stories count as doubles; the former places are not
    // reported.
    expect((await listComponents(project.root)).twice).toEqual([{ name: 'Badge', folders: ['Badge', 'atoms/Badge'] }]);
    // With the folder given, the line for atoms/Badge goes and so does the one for old/Badge,
    // because that place passes on to the deleted component. The line for the other Badge has to
    // survive.
    await deleteComponent(project.root, 'Badge', { folder: 'atoms/Badge' });
    expect(await project.text(barrel)).toBe(line('Badge') + others);
    // One Badge is left, so the name alone is enough now.
    await deleteComponent(project.root, 'Badge');
    // The components folder ends up without a single file, so the former places are gone as well,
    // and the .DS_Store has not kept old/Badge alive.
    expect([await project.text(barrel), await project.files(COMPONENTS)]).toEqual([others, []]);
  });

  test('the library exports what was written', async () => {
    await lay({ output: { indexExport: true } }, { [`${REACT}/src/index.ts`]: '// Ours\nexport {};\n' });
    await write('Button');
    await write('Badge');
    // The comment stays and the empty export statement gives way to real ones. Badge is written
    // after Button and yet stands before it, so new lines are not simply added at the end.
    expect(await project.text(`${REACT}/src/index.ts`)).toBe(
      "// Ours\nexport * from './components/Badge';\nexport * from './components/Button';\n",
    );
    expect(await project.text(`${COMPONENTS}/Button/index.ts`)).toBe("export * from './Button';\n");
  });

  test('whoever changes only the styles makes nothing public that was kept back', async () => {
    const source = 'export const Button = 1;\r\n';
    await lay({ output: { indexExport: true } }, { [`${COMPONENTS}/Button/Button.tsx`]: source });
    // Three ways of leaving the source alone: not sending it, sending it as it is, and sending it
    // with LF in place of CRLF. If a mere change of line ends counted as an edit, saving the
    // styles would publish the component.
    for (const tsx of [undefined, source, source.replace('\r', '')]) await write('Button', { tsx, css: 'a' });
    expect(await project.files(`${COMPONENTS}/Button`)).toEqual(['.corvalen.json', 'Button.css', 'Button.tsx']);
    expect(await project.files(`${REACT}/src`)).not.toContain('index.ts');
    // The default source lacks the line end that the file has, so this is a change of the source,
    // and now the export is added.
    await write('Button');
    expect(await project.text(`${REACT}/src/index.ts`)).toBe("export * from './components/Button';\n");
  });

  // The component can be public through its file, under another name, by an import that is
  // exported later, or through the index of the components folder. In each case a further line
  // would export the same thing twice.
  test.each([
    "export { Button } from './components/Button/Button';\n",
    "export { Button as Knob } from './components/Button';\n",
    "import { Button } from './components/Button/Button';\nexport { Button };\n",
    "export * from './components';\n",
  ])('an index that exports the component already stays as it is: %j', async (index) => {
    const own = "export { Button } from './Button';\n";
    await lay(
      { output: { indexExport: true } },
      {
        [`${REACT}/src/index.ts`]: index,
        [`${COMPONENTS}/index.ts`]: "export { Button } from './Button';\n",
        [`${COMPONENTS}/Button/index.ts`]: own,
      },
    );
    await write('Button', { tsx: 'export const Button = () => <button />;' });
    expect(await project.text(`${REACT}/src/index.ts`)).toBe(index);
    expect(await project.text(`${COMPONENTS}/Button/index.ts`)).toBe(own);
  });

  test('a component that is the default of its file is exported by its name', async () => {
    await lay({ output: { indexExport: true }, componentPattern: { exportStyle: 'default' } });
    // The text differs each time, so the second write is a real change as well and meets the index
    // that the first one made. The lines must not be doubled. A star export does not carry a
    // default, which is why the index needs the line with the name.
    for (const _ of ['first', 'second']) await write('Button', { tsx: `export default () => <a>${_}</a>;` });
    expect(await project.text(`${COMPONENTS}/Button/index.ts`)).toBe(
      "export { default as Button } from './Button';\nexport * from './Button';\n",
    );
  });

  test('an index keeps what people have added to it, and none is hidden by a second one', async () => {
    const own = `${COMPONENTS}/Button/index.ts`;
    // The library's index is a tsx here. An index.ts beside it would be found first by the usual
    // resolution and hide what people export there.
    const library = { [`${REACT}/src/index.tsx`]: "export * from './components/Card';\n" };
    await lay({ output: { indexExport: true } }, { [own]: "export * from './use-button';\n", ...library });
    // The first write adds its line below the one that was there; the second finds it and adds
    // nothing.
    for (const _ of ['first', 'second']) await write('Button');
    expect(await project.text(own)).toBe("export * from './use-button';\nexport * from './Button';\n");
    expect(await project.files(`${REACT}/src`)).not.toContain('index.ts');

    // This line already exports the default of the vue file under the component's name. It has to
    // stay to the letter, with its double quotes and without a semicolon.
    const vue = `export { default as Button, type ButtonProps } from "./Button.vue"\n`;
    await lay({ framework: 'vue', output: { indexExport: true, filePattern: '{ComponentName}.vue' } }, { [own]: vue });
    await write('Button');
    expect(await project.text(own)).toBe(vue);
  });

  test('while git has left its marks in platform.yml, nothing is changed on a guess', async () => {
    const conflict = 'paths: { libraryRoot: ui }\n<<<<<<< HEAD\n';
    // The first line of the settings would still parse and name ui as the library, and the record
    // there ties VButton to button.spec.yaml. Working from half-read settings could put files in a
    // wrong place or give VButton a second spec, so each call below has to refuse.
    await project.lay({
      'platforms/react/platform.yml': conflict,
      'ui/src/components/VButton/.corvalen.json': { componentId: 'button' },
      'specs/button.spec.yaml': 'a: 1\n',
    });
    // Taken before the calls and compared after them, this list shows that no file was added or
    // removed before a refusal.
    const before = await project.files();
    const mistake = 'platforms/react/platform.yml has a mistake in line 2.';
    await expect(listComponents(project.root)).rejects.toThrow(mistake);
    await expect(write('VButton')).rejects.toThrow(mistake);
    await expect(writeRecipeFiles(project.root, { name: 'Page', tsx: 'x' })).rejects.toThrow(mistake);
    await expect(writeSpec(project.root, 'VButton', 'a: 2\n', 'a: 1\n')).rejects.toThrow(mistake);
    await expect(deleteComponent(project.root, 'Button')).rejects.toThrow(mistake);
    await expect(writeProjectFile(project.root, 'src/index.ts', '')).rejects.toThrow(mistake);
    expect(await project.files()).toEqual(before);
  });

  test('a stylesheet that all components share is not replaced by that of one', async () => {
    const shared = { [`${COMPONENTS}/styles.css`]: 'all' };
    // With an empty componentDir and a stylePattern without the component's name, the styles of
    // each component would go to the same styles.css.
    await lay({ paths: { componentDir: '' }, output: { stylePattern: 'styles.css' } }, shared);
    await expect(write('Button', { css: 'a' })).rejects.toThrow('put {ComponentName} into output.stylePattern');
    // The same text as in the file changes nothing for the other components, so it is let through.
    // Only a differing one is refused.
    await write('Button', { css: 'all' });
    expect(await project.text(`${COMPONENTS}/styles.css`)).toBe('all');
  });

  test('a source that is the index of its folder is not replaced by one', async () => {
    // With this pattern the source itself is Button/index.ts, the very place where the folder's
    // index would go. Writing that index would replace the component with an export line. The
    // library's index is another file and still gets its line.
    await lay({ output: { indexExport: true, filePattern: 'index.ts' } });
    await write('Button');
    expect(await project.text(`${COMPONENTS}/Button/index.ts`)).toBe('export const Button = 1;');
    expect(await project.text(`${REACT}/src/index.ts`)).toBe("export * from './components/Button';\n");
  });

  test('an empty text leaves a component file as it is and empties that of a recipe', async () => {
    await write('Button', { css: 'a' });
    // A component's empty css means that there is nothing to write, not that the styles should be
    // emptied, so a stays.
    await write('Button', { css: '' });
    expect((await readComponent(project.root, 'Button')).css).toBe('a');
    const recipe = { name: 'Settings', tsx: 'x', css: 'a', spec: 'name: Settings' };
    const { specPath } = await writeRecipeFiles(project.root, recipe);
    expect(specPath).toBe(project.at('specs/recipes/settings.recipe.yaml'));
    // For a recipe the empty css does replace a. The spec is left out of this call altogether, and
    // it is kept: absent and empty are different things here.
    await writeRecipeFiles(project.root, { name: 'Settings', tsx: 'x', css: '' });
    expect(await readRecipeFiles(project.root, 'Settings')).toEqual({ ...recipe, css: '', stories: '' });
    expect(await listRecipes(project.root)).toEqual(['Settings']);
  });

  // The componentsDir counts from platforms/react/ds-lib, so four steps up lead out of the project
  // and three only to its root. In the last row the path therefore looks fine, and only following
  // the link shows that it leaves. The stylePattern counts from the component's folder, six levels
  // deep, so its seven steps lead out too.
  test.each([
    [{ paths: { componentsDir: '../../../../elsewhere' } }, 'points outside the project'],
    [{ paths: { componentDir: '../../{ComponentName}' } }, 'Component directory escapes the components dir: "Button"'],
    [{ output: { stylePattern: '../../../../../../../{ComponentName}.css' } }, "leads out of the component's folder"],
    [{ paths: { componentsDir: '../../../linked' } }, 'through a link'],
  ])('%j writes and deletes nothing elsewhere', async (conventions, sentence) => {
    const outside = await freshProject({ 'Button/Button.tsx': 'theirs' });
    await symlink(outside.root, project.at('linked'));
    await lay(conventions);
    await expect(write('Button', { css: 'a' })).rejects.toThrow(sentence);
    // Whether the deletion refuses or finds nothing to do is left open here, so a rejection is
    // swallowed. What counts is that the other project's file is still there afterwards.
    await deleteComponent(project.root, 'Button').catch(() => {});
    expect(await outside.text('Button/Button.tsx')).toBe('theirs');
    // Not even a specs folder may have been made before the refusal.
    expect((await readdir(project.root)).sort()).toEqual(['linked', 'platforms']);
  });

  test('what a link out of the project leads to is not read as a part of it', async () => {
    const outside = await freshProject({ key: 'secret' });
    await lay({}, { [`${COMPONENTS}/Button/Button.css`]: 'a' });
    await symlink(outside.at('key'), project.at(`${COMPONENTS}/Button/Button.tsx`));
    const refusal = 'Button.tsx is a link to a place outside of the project';
    await expect(readComponent(project.root, 'Button')).rejects.toThrow(refusal);
    // Reading through a named platform is a second way to the same file and has to refuse as well.
    await expect(readComponentFrom(project.root, 'react', 'Button')).rejects.toThrow(refusal);
    // Laid only so that the specs folder exists; the link on the next line needs it.
    await project.lay({ 'specs/other.json': '' });
    await symlink(outside.at('key'), project.at('specs/card.spec.yaml'));
    // A spec that is a link out of the project reads as no spec at all, whereas a linked source
    // makes the reading fail.
    expect(await readComponent(project.root, 'Card')).toMatchObject({ spec: '' });
  });

  test('a components folder beside the library is a place like any other, and an absolute one lies in the library', async () => {
    await lay({ paths: { componentsDir: '../../../packages/ui' }, output: { indexExport: true } });
    expect(await write('Button')).toBe(project.at('packages/ui/Button'));
    // Export paths count from src/index.ts, componentsDir from the library. The way to packages/ui
    // is therefore four steps up here and three in the setting.
    expect(await project.text(`${REACT}/src/index.ts`)).toBe("export * from './../../../../packages/ui/Button';\n");
    await lay({ paths: { componentsDir: '/srv/ui' } });
    // The leading slash is taken as the library's root and not as that of the machine, so nothing
    // lands in /srv.
    expect(await write('Button')).toBe(project.at(`${REACT}/srv/ui/Button`));
  });
});

describe('the conformance record', () => {
  test('changes only when something other than the time does', async () => {
    // These imports try out how packages are gathered. The relative one is left out,
    // date-fns/locale becomes date-fns, and a scoped name keeps two parts. The Storybook import in
    // the stories is left out as well. The names come out sorted.
    const texts = {
      tsx: `import x from './a.css';\nimport d from 'date-fns/locale';`,
      stories: `import '@storybook/react';\nimport { P } from "@acme/popover/dist";`,
    };
    await write('Button', texts);
    const before = await project.text(`${COMPONENTS}/Button/.corvalen.json`);
    expect(JSON.parse(before)).toEqual({
      component: 'Button',
      componentId: 'button',
      specHash: null,
      status: 'conformant',
      implementation: { libraries: ['@acme/popover', 'date-fns'] },
      deviations: [],
      updatedAt: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/),
    });
    // The same texts again must leave the record equal to the letter, its time included. Otherwise
    // each save without a change would show up as one in git.
    await write('Button', texts);
    expect(await project.text(`${COMPONENTS}/Button/.corvalen.json`)).toBe(before);
  });

  test('keeps what people decided', async () => {
    const stored = {
      note: 'ours',
      status: 'failing',
      deviations: [{ reason: 'native picker', approved: true }],
      implementation: { adaptations: [{ reason: 'popover' }] },
      componentId: 'date-chooser',
    };
    await lay({}, { [`${COMPONENTS}/DatePicker/.corvalen.json`]: stored });
    await write('DatePicker');
    // The id calendar does not replace date-chooser, which was in the record already. The status
    // does change: with its one deviation approved, failing becomes deviated.
    await recordComponentConformanceForPlatform(project.root, 'react', 'DatePicker', 'calendar');
    const kept = await record('DatePicker');
    expect(kept).toMatchObject({ ...stored, status: 'deviated' });
    // The known keys stay in their order and new ones follow, so a rewritten record differs from
    // the stored one only where something changed.
    expect(Object.keys(kept).slice(0, 5)).toEqual(Object.keys(stored));
    await write('Button');
    // The id button was merely derived from the name during the write, so an explicit one may
    // replace it, unlike date-chooser above.
    await recordComponentConformanceForPlatform(project.root, 'react', 'Button', 'action');
    expect((await record('Button')).componentId).toBe('action');
  });

  test('lets only the designer approve a deviation, and only one that they have seen', async () => {
    await lay({}, { 'specs/card.spec.yaml': 'name: Card\n' });
    await write('Card');
    const path = 'src/components/Card/.corvalen.json';
    const stored = await record('Card');
    const [seen, other] = ['slots', 'portals'].map((reason) => ({ reason, approved: false }));
    // Writes the record as a plain project file, the way that must not be able to approve
    // anything. The path counts from the library, not from the project root.
    const propose = (...deviations: object[]) =>
      writeProjectFile(project.root, path, JSON.stringify({ ...stored, deviations }));
    await expect(propose({ ...seen, approved: true })).rejects.toThrow('Only the designer approves a deviation');
    const standing = async () => (await listAllPlatformComponents(project.root)).react?.componentStatus.Card?.status;
    await propose(seen as object, other as object);
    expect(await standing()).toBe('unknown');
    // The way an approval is given: it names the deviations that were seen, and only those are
    // marked.
    const approve = (...deviations: object[]) =>
      recordComponentConformanceForPlatform(project.root, 'react', 'Card', undefined, { approved: deviations });
    // One of two is approved, and the open one keeps the component at unknown. It becomes deviated
    // once the other is approved as well.
    await approve(seen as object);
    expect(await standing()).toBe('unknown');
    await approve(other as object);
    expect(await standing()).toBe('deviated');
    // What is approved already may stay.
    await propose(...(await record('Card')).deviations);
  });

  test('keeps what both sides decided where git could not merge it', async () => {
    const native = { reason: 'native picker', approved: true };
    // One side has date-picker and no deviations, the other date-chooser, an approved deviation
    // and a later time. As JSON this can't be parsed, and starting over with a new record would
    // lose both the id and the approval.
    const lines = [
      '{',
      '  "component": "DatePicker",',
      '<<<<<<< HEAD',
      '  "componentId": "date-picker",',
      '  "deviations": [],',
      '  "updatedAt": "2026-01-01T00:00:00.000Z"',
      '=======',
      '  "componentId": "date-chooser",',
      `  "deviations": [${JSON.stringify(native)}],`,
      '  "updatedAt": "2026-01-02T00:00:00.000Z"',
      '>>>>>>> feature',
      '}',
    ];
    await lay({}, { [`${COMPONENTS}/DatePicker/.corvalen.json`]: lines.join('\n') });
    await write('DatePicker');
    expect(await record('DatePicker')).toMatchObject({ componentId: 'date-chooser', deviations: [native] });
  });

  // The hash that summarizeConformance finds for the spec text foo, which is passed in below. A
  // record with this value was made for the present spec.
  const current = 'sha256:2c26b46b68ffc68ff99b453c1d30413413422d706483bfa0f98a5e886266e7ae';

  // The rows show which finding goes first. An outdated hash outranks failing, failing is kept as
  // it is, and an approved deviation makes deviated. Fields of the wrong type are ignored rather
  // than thrown on, so the broken ones read as synced. Without a stored hash nothing is known.
  test.each([
    [{ specHash: 'old', status: 'failing' }, 'stale'],
    // A text studio has renewed the hash with its last write.
    [{ specHash: current, followedSpec: { specHash: 'old', contract: { name: 'A' } } }, 'stale'],
    [{ specHash: current, status: 'failing' }, 'failing'],
    [{ specHash: current, deviations: [{ approved: true }] }, 'deviated'],
    [{ specHash: current, deviations: 'broken', implementation: { adaptations: 'broken' } }, 'synced'],
    [{}, 'unknown'],
    [null, 'unknown'],
  ])('%j reads as %s', (stored, status) => {
    const summary = summarizeConformance('A', stored, 'foo');
    // The hash is that of the present spec and not the stored one, even for a null record, and
    // deviations is an array even where the stored value is a string.
    expect(summary).toMatchObject({ status, specHash: current, componentId: 'a', deviations: expect.any(Array) });
    expect(summary.implementation?.adaptations ?? []).toEqual([]);
  });
});

describe('specs', () => {
  test('one that the server would read otherwise is refused, and the file stays', async () => {
    await writeSpec(project.root, 'X', 'name: X');
    // The column is that of the value: the key, its colon and the space take up six characters, so
    // the date begins at 7.
    await expect(writeSpec(project.root, 'X', 'date: 2024-01-05')).rejects.toThrow(
      'The spec for "X" is not valid YAML:\n- line 1, column 7: The unquoted value "2024-01-05" reads as a date on the server; wrap it in quotes.',
    );
    await expect(writeSpec(project.root, '../X', 'name: X')).rejects.toThrow('Invalid component name: "../X"');
    expect(await project.text('specs/x.spec.yaml')).toBe('name: X');
  });

  test('a platform is behind a spec until somebody has compared the two, whatever else is written', async () => {
    const spec = 'name: AlertDialog\napi: { props: [{ name: size }] }\n';
    // Vue spells the folder in its own way, so its component is listed as alert-dialog and React's
    // as AlertDialog. Both follow the one alertdialog.spec.yaml.
    const inVue = `${VUE}/src/components/alert-dialog`;
    await lay(
      {},
      {
        'platforms/vue/platform.yml': { name: 'Vue 3', output: { filePattern: '{ComponentName}.vue' } },
        'specs/alertdialog.spec.yaml': spec,
        [`${inVue}/AlertDialog.vue`]: 'v',
        // As it was written before records had more than the hash.
        [`${inVue}/.corvalen.json`]: { component: 'alert-dialog', specHash: hashSpec(spec) },
        [`${COMPONENTS}/Legacy/Legacy.tsx`]: 'old',
        'specs/legacy.spec.yaml': spec,
      },
    );
    const standing = async () => {
      const { react, vue } = await listAllPlatformComponents(project.root);
      return [react?.componentStatus.AlertDialog, vue?.componentStatus['alert-dialog']].map(
        (summary) => summary?.status,
      );
    };
    await write('AlertDialog');
    expect(await standing()).toEqual(['synced', 'synced']);
    // Adds a comment, an intent and an example, and changes quotes and layout, but name and props
    // stay the same. Such an edit asks nothing of the renderings, so both remain synced.
    const reworded =
      '# Ours\nintent: To group.\nname: "AlertDialog"\napi:\n  props:\n    - name: size\nexample: <AlertDialog />\n';
    expect(await writeSpec(project.root, 'AlertDialog', reworded)).toMatchObject({ followedOn: 'react' });
    expect(await standing()).toEqual(['synced', 'synced']);

    // A renamed prop, size to width, is a change that the renderings have to follow.
    const wider = reworded.replace('name: size', 'name: width');
    // The answer names react because it was in step with the spec until this edit.
    expect(await writeSpec(project.root, 'AlertDialog', wider)).toMatchObject({ followedOn: 'react' });
    // New styles don't prove that anybody has looked at the new prop. If a write renewed the
    // standing, react would read as synced here.
    await write('AlertDialog', { css: 'p { letter-spacing: 1px }' });
    // React is behind already, so there is no platform to name as having followed.
    expect(await writeSpec(project.root, 'AlertDialog', wider.replace('group', 'frame'))).not.toHaveProperty(
      'followedOn',
    );
    expect(await standing()).toEqual(['stale', 'stale']);
    // Recording the conformance is what counts as the comparison, and it counts for the named
    // platform only: react stays stale.
    await recordComponentConformanceForPlatform(project.root, 'vue', 'alert-dialog');
    expect(await standing()).toEqual(['stale', 'synced']);

    // Legacy had a source but no record. Writing it creates one, yet nobody has compared the old
    // source with its spec, so the status must not claim a match.
    await write('Legacy');
    const { react } = await listAllPlatformComponents(project.root);
    expect(react?.componentStatus.Legacy?.status).toBe('unknown');
  });

  test('an edit joins what others have written since it began', async () => {
    const base = '# Ours\nname: X\nnote: old\n';
    // Each edit starts from the same base, however far the file has moved on by then. That makes
    // the later calls edits from an outdated state.
    const edit = (change: string) => writeSpec(project.root, 'X', base.replace('name: X', change), base);
    const now = () => project.text('specs/x.spec.yaml');
    expect(await edit('name: Y')).toMatchObject({ ok: true, now: await now() });
    await project.lay({ 'specs/x.spec.yaml': '# Ours\nname: X\nnote: new\n' });
    const joined = '# Ours\nname: Z\nnote: new\n';
    // Against the base this edit changes the name and the others changed the note, so both changes
    // fit into one text.
    expect(await edit('name: Z')).toEqual({ ok: true, now: joined });
    // The base says X, the file Z by now, and this edit wants A. Two different changes of one key
    // can't be joined, so the file stays and the answer gives its present text.
    expect(await edit('name: A')).toEqual({
      ok: false,
      clashes: ['The name was changed in the file too. There it says: "Z"'],
      now: joined,
    });
    expect(await now()).toBe(joined);
    await project.lay({ 'specs/x.spec.yaml': 'name: X\r\nnote: old\r\n' });
    // Base and edit come with LF while the file has CRLF. The line ends must not count as a
    // difference, and the file keeps its own.
    await writeSpec(project.root, 'X', 'name: Y\nnote: old\n', 'name: X\nnote: old\n');
    expect(await now()).toBe('name: Y\r\nnote: old\r\n');

    await project.lay({ 'specs/x.spec.yaml': '<<<<<<< HEAD\nname: X' });
    await expect(edit('name: Z')).rejects.toThrow('The spec for "X" is not valid YAML:\n- line 1');
    // A fault that others have put right keeps nobody from saving.
    await project.lay({ 'specs/x.spec.yaml': 'name: X\ndate: "2024-01-05"\n' });
    const faulty = 'name: X\ndate: 2024-01-05\n';
    // The text sent still has the unquoted date and would be refused by itself. Compared with its
    // base it only adds the note, so the joined text takes the quoted date from the file and is
    // valid.
    await writeSpec(project.root, 'X', `${faulty}note: new\n`, faulty);
    expect(await now()).toBe('name: X\ndate: "2024-01-05"\nnote: new\n');
  });

  test('a component has one spec, however its file is spelled', async () => {
    // A new spec for DatePicker would be named datepicker.spec.yaml. The file with the hyphen has
    // to be found as the same spec, or the write below would make a second one.
    await lay({}, { 'specs/date-picker.spec.yaml': 'a: 1', 'specs/button.spec.yaml': 'b: 1' });
    await write('DatePicker');
    await write('VButton');
    // Nothing in the name VButton leads to button.spec.yaml without a guess; the recorded id does.
    // It has to be there before the spec is written.
    await recordComponentConformanceForPlatform(project.root, 'react', 'VButton', 'button');
    await writeSpec(project.root, 'DatePicker', 'a: 2');
    await writeSpec(project.root, 'VButton', 'b: 2');
    expect(await project.files('specs')).toEqual(['button.spec.yaml', 'date-picker.spec.yaml']);
    expect((await readComponent(project.root, 'VButton')).spec).toBe('b: 2');
    expect((await listAllPlatformComponents(project.root)).react?.componentStatus.VButton?.specFile).toBe(
      'button.spec.yaml',
    );

    // Button follows the same spec, so deleting VButton must leave button.spec.yaml in place. The
    // spec of DatePicker has no other follower and goes.
    await write('Button');
    await deleteComponent(project.root, 'VButton');
    expect(await deleteComponent(project.root, 'DatePicker')).toContain(project.at('specs/date-picker.spec.yaml'));
    expect(await project.files('specs')).toEqual(['button.spec.yaml']);
  });

  test('a spec with a typing error names its place, and leaves nobody behind', async () => {
    await lay({}, { 'specs/card.spec.yaml': 'name: Card\nstatus: draft\n' });
    await write('Card');
    await project.lay({ 'specs/card.spec.yaml': 'name: Card\nstatus: "draft\n' });
    const card = async () => (await listAllPlatformComponents(project.root)).react?.componentStatus.Card;
    // The problem is reported with the component it belongs to, and listing the components still
    // works.
    expect((await card())?.specProblem).toMatch(/^specs\/card\.spec\.yaml has a mistake in line 2\. A/);
    await project.lay({ 'specs/card.spec.yaml': 'name: Card\nstatus: stable\n' });
    // Putting the file right is enough: no write to the component is needed to clear the problem.
    expect(await card()).not.toHaveProperty('specProblem');
  });

  test('a rendering follows its spec on Windows too, where git gives it other line ends', async () => {
    await lay({}, { 'specs/card.spec.yaml': 'name: Card\nnote: a\n' });
    await write('Card');
    // The same words as before, only with the line ends of a Windows checkout. A hash over the raw
    // text would differ and make the component stale.
    await project.lay({ 'specs/card.spec.yaml': 'name: Card\r\nnote: a\r\n' });
    const { react } = await listAllPlatformComponents(project.root);
    expect(react?.componentStatus.Card?.status).toBe('synced');
  });

  test('a port under another name makes no copy of the spec', async () => {
    await lay({}, { 'specs/button.spec.yaml': 'name: Button\n' });
    // No record ties VButton to the id button yet. The text says the same as button.spec.yaml
    // apart from a comment and quotes, so no vbutton.spec.yaml is made and the existing wording
    // stays.
    await writeSpec(project.root, 'VButton', '# Handed on\nname: "Button"');
    await write('VButton');
    await recordComponentConformanceForPlatform(project.root, 'react', 'VButton', 'button');
    expect(await project.files('specs')).toEqual(['button.spec.yaml']);
    expect((await readComponent(project.root, 'VButton')).spec).toBe('name: Button\n');
  });

  test('an exact name goes before a similar one, and a bad id counts for nothing', async () => {
    await project.lay({ 'specs/alert-dialog.spec.yaml': '' });
    const find = (name: string, id?: string) => resolveSpecPath(project.at('specs'), name, id);
    // The id would lead out of the specs folder and is ignored, after which the similar name is
    // found. A usable id, as for Popup, finds a spec whose name has nothing in common with the
    // component's.
    expect(await find('AlertDialog', '../x')).toBe(project.at('specs/alert-dialog.spec.yaml'));
    expect(await find('Popup', 'alert-dialog')).toBe(project.at('specs/alert-dialog.spec.yaml'));
    await project.lay({ 'specs/alertdialog.spec.yaml': '' });
    // Once a file with the name in lower case exists, it goes before the one with the hyphen.
    expect(await find('AlertDialog')).toBe(project.at('specs/alertdialog.spec.yaml'));
    // A part of a name is not a similar name: Dialog must not end up with the spec of AlertDialog.
    expect(await find('Dialog')).toBeNull();
  });

  test('a port learns which packages work with one framework only', async () => {
    // A required peer ties motion to react. For state the same peer is optional, so it works
    // without react and is tied to nothing, as is date-fns, which has no peers.
    const manifests = {
      motion: { peerDependencies: { react: '^19' } },
      state: { peerDependencies: { react: '^19' }, peerDependenciesMeta: { react: { optional: true } } },
      'date-fns': {},
    };
    const installed = Object.entries(manifests).map(([name, manifest]) => [
      `${REACT}/node_modules/${name}/package.json`,
      { name, ...manifest },
    ]);
    await lay({}, Object.fromEntries(installed));
    // The last one isn't installed.
    const names = [...Object.keys(manifests), '@radix-ui/react-icons'];
    await write('Card', { tsx: names.map((name) => `import '${name}';\nimport x from '${name}';`).join('\n') });
    // There is no manifest to ask for the icons package, so only its name can tell that it belongs
    // to react.
    expect((await readComponentFrom(project.root, 'react', 'Card')).packages).toEqual({
      motion: ['react'],
      state: [],
      'date-fns': [],
      '@radix-ui/react-icons': ['react'],
    });
  });

  test('an unusable library hides only itself, and no id leads out', async () => {
    // The libraryRoot counts from the project root, so this one lies outside. React then lists no
    // components, but the listing as a whole must not fail, and vue still shows A.
    await lay({ paths: { libraryRoot: '../other' } }, { [`${VUE}/src/components/A/A.tsx`]: '' });
    const { react, vue } = await listAllPlatformComponents(project.root);
    expect([react?.components, vue?.components]).toEqual([[], ['A']]);
    await project.lay({ 'platforms/vue/platform.yml': 'name: Vue\npaths: {\n' });
    // What it has can't be known, so it lacks nothing.
    expect((await listAllPlatformComponents(project.root)).vue).toMatchObject({
      components: [],
      problem: expect.stringContaining('platforms/vue/platform.yml has a mistake in line'),
    });
    // Listing tolerates the bad setting, but reading one component from that platform has to fail
    // with the reason.
    await expect(readComponentFrom(project.root, 'react', 'A')).rejects.toThrow('points outside the project');
    await expect(readComponentFrom(project.root, '../x', 'A')).rejects.toThrow('Invalid platform id');
  });
});

describe('deleting', () => {
  test('on a flat layout, the files of others and shared ones stay', async () => {
    // All of these lie in one folder. ButtonGroup.tsx begins with the name of the deleted
    // component, so a match by prefix would take it along, and tokens.ts belongs to no single
    // component.
    const files = ['Button.tsx', 'Button.css', 'ButtonGroup.tsx', 'tokens.ts'];
    await lay({ paths: { componentDir: '' } }, Object.fromEntries(files.map((file) => [`${COMPONENTS}/${file}`, ''])));
    await write('Button');
    await project.lay({
      [`${COMPONENTS}/index.ts`]: "export { Button } from './Button';\nexport * from './ButtonGroup';\n",
    });
    const removed = await deleteComponent(project.root, 'Button');
    // Without folders of their own, components are removed file by file, including the record in
    // .corvalen. Five steps up lead from src/components to the project root, where specs lies.
    expect(removed).toEqual(
      ['Button.css', 'Button.tsx', '.corvalen/Button.json', '../../../../../specs/button.spec.yaml'].map((path) =>
        project.at(`${COMPONENTS}/${path}`),
      ),
    );
    expect(await project.files(COMPONENTS)).toEqual(['ButtonGroup.tsx', 'index.ts', 'tokens.ts']);
    expect(await project.text(`${COMPONENTS}/index.ts`)).toBe("export * from './ButtonGroup';\n");
  });

  test('the spec goes with the last platform that follows it', async () => {
    await write('DatePicker');
    await writeSpec(project.root, 'DatePicker', 'a: 1');
    // Vue has the component under another name, and only the id in its record ties Calendar to the
    // spec of DatePicker.
    await project.lay({
      'platforms/vue/platform.yml': {},
      [`${VUE}/src/components/Calendar/Calendar.tsx`]: '',
      [`${VUE}/src/components/Calendar/.corvalen.json`]: { componentId: 'date-picker' },
    });
    // The folder goes, the spec doesn't: it is not among the returned paths, because Calendar
    // still follows it.
    expect(await deleteComponent(project.root, 'DatePicker')).toEqual([project.at(`${COMPONENTS}/DatePicker`)]);
    expect(await project.files('specs')).toEqual(['datepicker.spec.yaml']);
    // Nobody knows what a platform follows whose settings can't be read.
    await project.lay({
      [`${VUE}/src/components/Calendar/.corvalen.json`]: {},
      'platforms/vue/platform.yml': '<<<\na: b',
    });
    // The id is gone from vue's record, but with settings that can't be read this proves nothing,
    // so the spec is kept once more.
    expect(await deleteComponent(project.root, 'DatePicker')).toEqual([project.at(`${COMPONENTS}/DatePicker`)]);
    // Vue is no longer registered, so its folder has no say any more, although its files still lie
    // there, and the spec can go.
    await project.lay({ 'platforms/platforms.json': { active: 'react', platforms: ['react'] } });
    expect(await deleteComponent(project.root, 'DatePicker')).toContain(project.at('specs/datepicker.spec.yaml'));
    expect(await project.files('specs')).toEqual([]);
  });

  test('of two components that differ in case only, the other one stays', async () => {
    // Flat files put both components side by side, so the names have to match in case as well.
    // Ignoring it would take card.tsx along.
    await lay({ paths: { componentDir: '' } }, { [`${COMPONENTS}/Card.tsx`]: '', [`${COMPONENTS}/card.tsx`]: '' });
    await deleteComponent(project.root, 'Card');
    expect(await project.files(COMPONENTS)).toEqual(['card.tsx']);
  });

  test('a platform that became the active one meanwhile keeps its component', async () => {
    await write('Button');
    // The caller expects vue to be active while react is. Going on would delete the Button of a
    // platform that was not meant, so the call refuses before it changes anything.
    await expect(deleteComponent(project.root, 'Button', { platform: 'vue' })).rejects.toThrow('Nothing was changed.');
    expect((await listComponents(project.root)).components).toEqual(['Button']);
  });

  test('a folder that all components share stays, and a link is only unlinked', async () => {
    // The componentDir has no name in it, so the folder of Button is the folder of them all.
    // Removing it as a component's folder would take Card with it.
    await lay({ paths: { componentDir: 'all' } }, { [`${COMPONENTS}/all/Card.tsx`]: '' });
    await deleteComponent(project.root, 'Button');
    expect(await project.files(COMPONENTS)).toEqual(['all/Card.tsx']);
    // Back to the default layout, where Button has its own folder, so that the link below stands
    // exactly where that folder would be.
    await lay({});
    const outside = await freshProject({ 'Button.tsx': '' });
    await symlink(outside.root, project.at(`${COMPONENTS}/Button`));
    await deleteComponent(project.root, 'Button');
    // The link is gone from the components folder, and the file it led to is still there: the
    // deletion must not walk through a link.
    expect([await readdir(project.at(COMPONENTS)), await outside.files()]).toEqual([['all'], ['Button.tsx']]);
  });
});

test('commands after a write run only as the user of this machine approved them', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The commands run in the folder that storybook.cwd names, so the log ends up in run. That
  // folder is made by hand on the next line, as laying the settings doesn't create it.
  const hooks = (...postWrite: string[]) => lay({ hooks: { postWrite }, storybook: { cwd: 'run' } });
  await mkdir(project.at(`${REACT}/run`), { recursive: true });
  // The first command writes its line and then fails on purpose. The second has to run
  // nevertheless, and the failure shows up only as a warning.
  await hooks('echo one >> log && false', 'echo "two" >> log');
  askUserWith(async () => false);
  await write('A');
  expect(await project.files(`${REACT}/run`)).toEqual([]);
  // A refusal is remembered. Without this the next write would skip the commands without asking,
  // and the new answer would never be used.
  forgetRefusals(project.root);
  askUserWith(async () => true);
  await write('A');
  // The answer is no from here on, yet the write of B runs both commands again, because they are
  // approved and nobody is asked. Two writes with two lines each give the four lines in the log.
  askUserWith(async () => false);
  await write('B');
  expect(await project.text(`${REACT}/run/log`)).toBe('one\ntwo\none\ntwo\n');
  expect(warn).toHaveBeenCalledWith('postWrite hook failed: echo one >> log && false', expect.any(String));
  // An approval holds for the commands as they were shown. A changed one is a new question, the
  // answer is no, and so three never reaches the log.
  await hooks('echo three >> log');
  await write('B');
  expect(await project.text(`${REACT}/run/log`)).not.toContain('three');
});
