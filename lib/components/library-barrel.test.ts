/*
 * Runs the barrel edits against a real index.ts in a fresh project and compares the whole
 * resulting text, so order, quotes, blank lines and line ends all count. One table adds
 * components, the other drops Icon. Both go through the same helper, which writes the barrel,
 * applies the change and reads it back.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { addComponentToBarrel, removeComponentFromBarrel } from './library-barrel.ts';

async function afterwards(barrel: string, change: (path: string) => Promise<void>): Promise<string> {
  const project = await freshProject({ 'index.ts': barrel });
  await change(project.at('index.ts'));
  return project.text('index.ts');
}

const button = "export * from './components/Button';";
const badge = "export * from './components/Badge';";
const card = "export * from './components/Card';";

// Only a barrel of star exports with no comment below the first one is sorted. A named export
// counts as arranged by hand, so there Button stays ahead of Badge, in the order added.
test.each([
  ['only exports', `// Ours\nexport {};\n`, `// Ours\n${badge}\n${button}\n`],
  ['other quotes', `${badge.replaceAll("'", '"')}\n\n`, `${badge.replaceAll("'", '"')}\n${button}\n`],
  ['setup code', `import './setup';\r\n\r\n${badge}`, `import './setup';\r\n\r\n${badge}\r\n${button}\r\n`],
  ['headings', `// Signs\n${badge}\n// Ours\n${card}\n`, `// Signs\n${badge}\n// Ours\n${card}\n${button}\n`],
  ['named exports', `export { Badge } from './b';\n`, `export { Badge } from './b';\n${button}\n${badge}\n`],
])('adding to a barrel with %s', async (_, before, after) => {
  const result = await afterwards(before, async (path) => {
    // Button before Badge shows the sorting; the second Button must change nothing.
    for (const name of ['Button', 'Badge', 'Button']) await addComponentToBarrel(path, name, `./components/${name}`);
  });
  expect(result).toBe(after);
});

// IconSize goes because its module path './Icon/Icon' names Icon, whereas './IconButton' does not
// match. A default import beside a list stays whole.
test.each([
  [
    "export * from './Icon';\nexport * from './Icon-Button';\nexport * from './IconButton';\n",
    "export * from './Icon-Button';\nexport * from './IconButton';\n",
  ],
  ["export { Icon, Card } from './ui';\r\n// Icon\r\nlast;", "export { Card } from './ui';\r\nlast;"],
  ["export * from './Icon'; // all signs\nexport * from './Card';\n", "export * from './Card';\n"],
  ["export { Card, type Icon, Icon as Sign } from './ui';\n", "export { Card } from './ui';\n"],
  ["export {\n  Card,\n  Icon,\n} from './ui';\n", "export {\n  Card,\n} from './ui';\n"],
  ["export {\n  Icon,\n} from './ui';\nexport {\n  IconSize,\n  sizes,\n} from './Icon/Icon';\n", ''],
  [
    "import { Icon, Card } from './ui';\ndefine('x-icon', Icon);\nconst all = { Icon, Card };\nexport default { Card, Icon };\n",
    "import { Card } from './ui';\nconst all = { Card };\nexport default { Card };\n",
  ],
  [
    "import Icon, { Card } from './ui';\nexport { Icon }; export { Card };\n",
    "import Icon, { Card } from './ui';\n export { Card };\n",
  ],
])('dropping Icon from %j keeps every other component', async (before, after) => {
  // Without folders that are gone, a mention counts wherever its module leads.
  expect(await afterwards(before, (path) => removeComponentFromBarrel(path, ['Icon']))).toBe(after);
});
