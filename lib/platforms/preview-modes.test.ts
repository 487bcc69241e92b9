/*
 * Checks that a preview written by the studio follows the project's token modes, and that one
 * edited by hand is left alone. The texts come from `previewBody` itself, so that the tests hold
 * whatever its wording is. The last test takes the same path through the files of a project.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { followTokenModes, previewBody, withModes } from './preview-modes.ts';

const modes = (...contexts: string[]) => ({
  contexts,
  defaultContext: contexts[0] ?? '',
  css: { selector: "[data-theme='{mode}']" },
});
const byClass = { ...modes('light', 'dark'), css: { selector: '.is-{mode}' } };
const IMPORTS = "import './own.css';\n\n";

test.each([
  ['nothing to choose', null, modes('light', 'dark')],
  ['another mode', modes('light', 'dark'), modes('light', 'dark', 'high-contrast')],
  ['another selector', modes('light', 'dark'), byClass],
  ['modes that are gone', byClass, null],
])('a preview of the studio’s own follows the project from %s', (_, before, after) => {
  // Windows line ends and the imports in front must both come through, as just the part behind the
  // imports is replaced.
  const text = (IMPORTS + previewBody(before)).replaceAll('\n', '\r\n');
  const followed = withModes(text, after);
  expect(followed).toBe((IMPORTS + previewBody(after)).replaceAll('\n', '\r\n'));
  // A second pass finds its own text up to date and answers null, so nothing is written again.
  expect(withModes(followed ?? '', after)).toBeNull();
});

test.each([
  ['a decorator more', (text: string) => text.replace('decorators: [', 'decorators: [withRouter, ')],
  ['another title', (text: string) => text.replace("title: 'Dark'", "title: 'Night'")],
  ['a mode less', (text: string) => text.replace(/.*value: 'dark'.*\n/, '')],
  ['nothing of the studio', () => 'export default {};'],
])('leaves a preview with %s alone', (_, change) => {
  // Starts with one mode more than it is asked to follow. An untouched text would thus be
  // rewritten, and null can't come from there being nothing to change.
  const text = change(previewBody(modes('light', 'dark', 'sepia')));
  expect(withModes(text, modes('light', 'dark'))).toBeNull();
});

test('the previews of a project offer the modes that its settings name', async () => {
  const storybook = 'platforms/react/ds-lib/.storybook';
  const preview = `${storybook}/preview.ts`;
  // Vue is in the manifest without any files, which must not keep React's preview from being
  // updated.
  const project = await freshProject({
    'corvalen.yml': { tokens: { modes: { contexts: ['light', 'dark'] } } },
    'platforms/platforms.json': { active: 'react', platforms: ['react', 'vue'] },
    'platforms/react/platform.yml': {},
    [preview]: previewBody(null),
  });
  await followTokenModes(project.root);
  expect(await project.text(preview)).toContain("{ value: 'dark', title: 'Dark' }");
  // A package that isn't there would fail the preview.
  expect(await project.text(preview)).not.toContain('addon-docs');
  // The modes stay the same here. The installed addon alone makes the expected text differ, and
  // the mark from the first pass still fits, so the preview is rewritten.
  await project.lay({ [`${storybook}/main.ts`]: "export default { addons: ['@storybook/addon-docs'] };" });
  await followTokenModes(project.root);
  expect(await project.text(preview)).toContain("import('@storybook/addon-docs')");
});
