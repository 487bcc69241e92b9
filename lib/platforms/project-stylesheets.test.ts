/*
 * Checks how a new library gets its tokens when the project builds them itself: by an import in
 * the Storybook preview, by a warning alone, or not at all because its own `variables.css` already
 * defines some.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { connectProjectStylesheets } from './project-stylesheets.ts';

const PREVIEW = 'export default {};\n';
/**
 * Four levels up lead from `platforms/react/ds-lib/.storybook` to the project's root.
 */
const IMPORTED = `import.meta.glob(["../../../../dist/tokens.css"], { eager: true });\n${PREVIEW}`;

test.each([
  [
    'named stylesheets',
    'dist/tokens.css',
    ':root {}',
    /package will hold no tokens.* from dist\/tokens\.css\.$/,
    IMPORTED,
  ],
  [
    'unknown stylesheets',
    '',
    ':root {}',
    /have no tokens\. Import .* platforms\/react\/ds-lib\/\.storybook\/preview\.ts/,
    PREVIEW,
  ],
  ['a build that knows the library', 'dist/tokens.css', ':root { --ink: #111; }', null, PREVIEW],
])("a new library and the project's own token build: %s", async (_, builtCss, variables, gap, preview) => {
  const library = 'platforms/react/ds-lib';
  const project = await freshProject({
    'corvalen.yml': `tokens: { builtCss: [${builtCss}], build: { command: make } }`,
    [`${library}/src/tokens/variables.css`]: variables,
    [`${library}/.storybook/preview.ts`]: PREVIEW,
  });
  const connect = () => connectProjectStylesheets(resolveTokenLayout(project.root), project.at(library));
  // Connects twice: the import must not be added a second time, while the warning has to come
  // again.
  await connect();
  // A null `gap` passes through `&&` and so expects null itself.
  expect(await connect()).toEqual(gap && expect.stringMatching(gap));
  expect(await project.text(`${library}/.storybook/preview.ts`)).toBe(preview);
});
