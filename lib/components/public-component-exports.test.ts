/*
 * Checks which components are found among a package's exports, and in which file each is defined.
 * Every test hands a small set of files to one helper, which puts them in a project of their own,
 * starts at index.ts and answers one line for each export. The expected lists are compared whole
 * and in order, so an export too many fails a test just as a missing one does.
 */
import { relative } from 'node:path';
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { publicComponentExports } from './public-component-exports.ts';

/** Each export with its file, as in "Card card.tsx". */
async function exportsOf(files: Record<string, string>): Promise<string[]> {
  const project = await freshProject(files);
  const found = await publicComponentExports(project.at('index.ts'));
  // Paths are made relative to the project's root, so that expectations don't depend on where the
  // project lies.
  return found.map(({ name, source }) => `${name} ${relative(project.root, source)}`);
}

// The entry begins with process.exit(1), which would end the run if the module were executed
// rather than parsed.
test('components are told from everything else, and no code runs', async () => {
  const found = await exportsOf({
    'index.ts': `
      process.exit(1);
      export * from './card.js';
      export * from './kinds';
      export * from './loop';
      export * from 'some-package';
      export type { Props } from './card.tsx';
      export { Card as Panel, default as Sheet } from './card.tsx';
      export { default as Tag } from './Tag.vue';
      import Local from './Tag.vue';
      export { Local as "Quoted" };
      export const later = 1;`,
    // An earlier "index.ts" is only half read when this one asks for it.
    'loop.ts': `export * from './index.ts'; export * from './loop.ts'; export { Card as Looped } from './card';`,
    'card.tsx': `
      import { Body as X } from './parts';
      import { Card as Theirs } from 'some-package';
      export interface Props {}
      const Root = () => <div />;
      function Header() { return <><h1 /></>; }
      export const Card = Object.assign(Root as any, { Header, Body: X, version: 1 });
      Card.Footer = (Header);
      Card.size = 4;
      export { Theirs };
      export default Card;`,
    'parts.jsx': 'export const Body = (p) => React.createElement("p", p);',
    'Tag.vue': '<template><b /></template>',
    'kinds.tsx': `
      export const CardContext = createContext(null);
      export const useCard = () => <i />;
      export const Sizes = { small: 1 };
      export const Store = create(() => <i />);
      export const Memo = React.memo(forwardRef<A, B>((props, ref) => <i ref={ref} />)) satisfies unknown;
      export const MemoOfNothing = memo(compute);
      export const Vue = defineComponent({});
      export class Lit extends LitElement { render() { return html\`<i></i>\`; } }
      export function Self() { return Self; }
      export const Circle = Round, Round = Circle;`,
  });
  // Panel, Sheet and Looped each bring Card's three parts along under the new name. Card.size and
  // version are numbers and so no parts, and Body is traced to parts.jsx, where it is defined.
  // Circle and Round name only each other, which must end without a component.
  expect(found).toEqual([
    'Card card.tsx',
    'Card.Body parts.jsx',
    'Card.Footer card.tsx',
    'Card.Header card.tsx',
    'Lit kinds.tsx',
    'Looped card.tsx',
    'Looped.Body parts.jsx',
    'Looped.Footer card.tsx',
    'Looped.Header card.tsx',
    'Memo kinds.tsx',
    'Panel card.tsx',
    'Panel.Body parts.jsx',
    'Panel.Footer card.tsx',
    'Panel.Header card.tsx',
    'Quoted Tag.vue',
    'Sheet card.tsx',
    'Sheet.Body parts.jsx',
    'Sheet.Footer card.tsx',
    'Sheet.Header card.tsx',
    'Tag Tag.vue',
    'Vue kinds.tsx',
  ]);
});

// The broken file doesn't parse and the third isn't there, so both add nothing. The default export
// of whole.tsx is missing from the answer because a star export doesn't pass defaults on.
test('a file that is half typed hides no other', async () => {
  expect(
    await exportsOf({
      'index.ts': `export * from './broken'; export * from './whole'; export * from './gone';`,
      'broken.tsx': 'export const Broken = () => <div',
      'whole.tsx': 'export default () => <i />; export function Whole() { return <i />; }',
    }),
  ).toEqual(['Whole whole.tsx']);
});
