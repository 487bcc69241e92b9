/** A small library whose stories use what Storybook offers: the canvas has to treat them as Storybook does. */
export const CANVAS_LIBRARY: Record<string, string> = {
  'config/vite.ts': `import { resolve } from 'node:path';
export default { resolve: { alias: { '@': resolve('src') } } };
`,
  '.storybook/main.ts': `export default {
  stories: ['../src/**/*.mdx', { directory: '../src', titlePrefix: 'Lab', files: '**/*.stories.tsx' }],
  framework: { name: '@storybook/react-vite', options: { builder: { viteConfigPath: 'config/vite.ts' } } },
  staticDirs: ['../assets:/files'],
};
`,
  'assets/two words.txt': 'As it is',
  '.storybook/preview.tsx': `import { useEffect } from 'storybook/preview-api';
import './preview.css';
global.greeting = 'loaded';
export default {
  globalTypes: {
    theme: { toolbar: { title: 'Theme', items: [{ value: 'light', title: 'Light' }, { value: 'dark', title: 'Dark' }] } },
  },
  initialGlobals: { theme: 'light' },
  loaders: [async () => ({ greeting: global.greeting })],
  decorators: [
    (Story, { globals, loaded }) => {
      useEffect(() => {
        document.documentElement.dataset.theme = globals.theme;
        return () => delete document.documentElement.dataset.theme;
      }, [globals.theme]);
      return <section title={loaded.greeting + ' ' + globals.theme}><Story /></section>;
    },
  ],
};
`,
  '.storybook/preview.css': 'body { font: 16px/20px sans-serif; }',
  '.storybook/preview-head.html': '<style>body { letter-spacing: 1px; }</style>',
  'src/Docs.mdx': '# Never compiled {',
  'src/Tag/Tag.tsx': `import './Tag.css';
export function Tag({ children, icon, disabled, tone = 'plain' }) {
  return <button type="button" className={'tag tag--' + tone} disabled={disabled}>{icon}{children}</button>;
}
`,
  'src/Tag/Tag.css': `.tag { color: rgb(1, 1, 1); background: rgb(240, 240, 240); border: 0; width: 100px; height: 40px; }
.tag:hover { background: rgb(2, 2, 2); }
.tag { @media (min-width: 10px) { &:active { background: rgb(3, 3, 3); } } }
@media (min-width: 9999px) { .tag:hover { background: rgb(4, 4, 4); } }
.tag:disabled { background: rgb(5, 5, 5); }
`,
  'src/Tag/Tag.stories.tsx': `import { useArgs } from 'storybook/preview-api';
import { expect } from 'storybook/test';
import '/src/Tag/Tag.css';
import Docs from '../Docs.mdx';
import { Tag } from '@/Tag/Tag';
export default {
  component: Tag,
  parameters: { docs: { page: Docs } },
  argTypes: {
    tone: { options: ['plain', 'loud'], mapping: { loud: 'mapped' }, control: { type: 'radio' } },
    id: { control: false },
  },
};
export const Zebra = { args: { children: 'New', tone: 'loud', id: 'x', onPress: () => {} } };
export const WithIcon = { name: 'With an icon', args: { children: 'New', icon: <Tag tone="inner">i</Tag> }, parameters: { layout: 'centered' } };
export const Showcase = { render: () => <Tag>Fixed</Tag> };
export const Broken = { render: () => { throw new Error('No such tone'); } };
export const Slow = { loaders: [() => new Promise((done) => setTimeout(done, 1000))], args: { children: 'Late' } };
export const Played = {
  args: { children: 'Press' },
  play: async ({ canvas, userEvent, args }) => {
    await userEvent.click(canvas.getByRole('button'));
    await expect(args.children).toBe('Press');
  },
};
export const Toggled = {
  args: { children: 'Off' },
  render: (args) => {
    const [, change] = useArgs();
    return <span onClick={() => change({ children: 'On' })}><Tag {...args} /></span>;
  },
};
export const Field = { render: () => <input aria-label="Field" /> };
`,
};
