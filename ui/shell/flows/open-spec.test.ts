/*
 * Follows edits of a spec between the studio and its file, through changes made elsewhere,
 * conflicts, a file that refuses the edit and a window that closed too early. The tests lay text
 * into the project, change the shown text with `edit`, and compare `texts()`, the shown text and
 * the file's text in that order. The artifact store and unsaved edits can outlast a test, so the
 * setup opens Tabs again and then drops its edits.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import type { Project } from '../../../e2e/harness/project.ts';
import { keepSpecEdit, keptSpecEdit } from '../../components/kept-spec-edits.ts';
import { artifact } from '../../workspace/artifact.ts';
import { selectArtifact } from './documents.ts';
import { changeSpec, dropSpecEdits, refreshSpec, saveSpecAgain } from './open-spec.ts';

const FILE = 'specs/tabs.spec.yaml';
const SPEC = 'name: Tabs\nowner: forms\n';

let project: Project;

beforeEach(async () => {
  project = await openInPage({
    [FILE]: SPEC,
    'platforms/react/ds-lib/src/components/Tabs/Tabs.tsx': 'code',
    'platforms/react/ds-lib/src/components/Card/Card.tsx': 'code',
  });
  await open('Tabs');
  await dropSpecEdits('Tabs');
});

const open = (name: string) => selectArtifact({ name, kind: 'component', view: 'spec' });
const shown = () => artifact.get().spec;
const edit = (before: string, after: string, text = shown()) => changeSpec('Tabs', text.replace(before, after), text);
const texts = async () => [shown(), await project.text(FILE)];
const both = (text: string) => [text, text];

test('what was written elsewhere is taken over, and an edit joins it', async () => {
  await project.lay({ [FILE]: `${SPEC}note: a\n` });
  await refreshSpec();
  expect(shown()).toBe(`${SPEC}note: a\n`);

  await project.lay({ [FILE]: `${SPEC}note: b\n` });
  // `changeSpec` sets the shown text before it first waits. The second `edit` therefore starts
  // from "Tab list" although the first save is still under way, and neither edit undoes the other.
  const first = edit('Tabs', 'Tab list');
  const refreshed = refreshSpec();
  await Promise.all([first, refreshed, edit('forms', 'navigation')]);
  expect(await texts()).toEqual(both('name: Tab list\nowner: navigation\nnote: b\n'));
});

test('where others have changed the same, both texts stay until somebody decides', async () => {
  await project.lay({ [FILE]: 'name: Tab strip\nowner: forms\nnote: a\n' });
  // The edit was made in "name: Tabs", but the file already says "Tab strip". Both sides changed
  // the name, so the file stays as it is, while the shown text keeps "Tab list" and still takes
  // over the note.
  await edit('Tabs', 'Tab list');
  const mine = 'name: Tab list\nowner: forms\nnote: a\n';
  expect(await texts()).toEqual([mine, 'name: Tab strip\nowner: forms\nnote: a\n']);
  await open('Card');
  await open('Tabs');
  await refreshSpec();
  expect(shown()).toBe(mine);
  await saveSpecAgain('Tabs');
  expect(await texts()).toEqual(both(mine));

  await project.lay({ [FILE]: SPEC });
  await edit('Tab list', 'Tab row');
  await dropSpecEdits('Tabs');
  expect(await texts()).toEqual(both(SPEC));
});

test('an edit that somebody’s fault kept from its file is saved once that is mended', async () => {
  // The unquoted value keeps edits from being saved: the file is unchanged after both, and they
  // wait together until it is quoted.
  const faulty = `${SPEC}since: 2024-01-31\n`;
  await project.lay({ [FILE]: faulty });
  await refreshSpec();
  await edit('Tabs', 'Tab list');
  await edit('forms', 'navigation');
  expect(await project.text(FILE)).toBe(faulty);
  await project.lay({ [FILE]: `${SPEC}since: "2024-01-31"\n` });
  await saveSpecAgain('Tabs');
  expect(await texts()).toEqual(both('name: Tab list\nowner: navigation\nsince: "2024-01-31"\n'));
});

test('an edit that its window didn’t live to see saved is there in the next one', async () => {
  const entries = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => entries.set(key, value),
    removeItem: (key: string) => entries.delete(key),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  // `base` is the text that the edit was made in, which tells a later window what the edit itself
  // changed.
  const left = { base: SPEC, text: SPEC.replace('Tabs', 'Tab list') };
  keepSpecEdit('Tabs', left);
  await refreshSpec();
  expect(await texts()).toEqual([left.text, SPEC]);
  await saveSpecAgain('Tabs');
  expect([...(await texts()), keptSpecEdit('Tabs')]).toEqual([...both(left.text), null]);

  // It was saved, only nobody heard of it.
  keepSpecEdit('Tabs', left);
  // The file already holds the edit's text, so refreshing forgets the kept edit instead of
  // offering it again.
  await refreshSpec();
  expect([shown(), keptSpecEdit('Tabs')]).toEqual([left.text, null]);
});
