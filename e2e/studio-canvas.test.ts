/*
 * Runs the component canvas against a small library and watches it through its frame in the
 * studio's page. One test follows edits on disk, a reload and a restart; another lets stories
 * leave the page or block it; the last changes design tokens on the canvas and compares the
 * stylesheet on disk. They share the `Tag` component and its stories, replacing single files where
 * they need others. Text inside the frame is the signal they wait for, so edited texts are worded
 * to differ from the earlier ones.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { FrameLocator, Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CanvasServerState } from '../common/canvas/server-state.ts';
import { startForTest } from './harness/application.ts';
import { projectWithCanvas } from './harness/canvas-library.ts';
import { freePort, isListening } from './harness/ports.ts';

/**
 * `{children}<` occurs once in this text, so a test can add an exclamation mark with a plain
 * `replace`.
 */
const TAG = `export const Tag = ({ tone = 'plain', children }: { tone?: string; children: string }) => (
  <button type="button" className={tone}>{children}</button>
);
`;
/**
 * The export names become the rows `Plain` and `Loud` in the tree, and their `children` are the
 * texts awaited in the frame.
 */
const STORIES = `import { Tag } from './Tag';
export default { title: 'Parts/Tag', component: Tag };
export const Plain = { args: { children: 'Plain tag' } };
export const Loud = { args: { children: 'Loud tag', tone: 'loud' } };
`;
const FILES = {
  'library/src/components/Tag/Tag.tsx': TAG,
  'library/src/components/Tag/Tag.stories.tsx': STORIES,
};

test('a component lives on the canvas: its stories in the library, its edits on the stage', async () => {
  const port = await freePort();
  const project = await projectWithCanvas('studio-canvas', FILES, port);
  const { page, quit } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    projectRoot: project.root,
  });
  // Looked up by title at each use, so the same locator goes on working when the frame is reloaded
  // or replaced.
  const canvas = page.frameLocator('[title="Component canvas"]');
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
  await row('Tag').click();
  await canvas.getByText('Plain tag').waitFor();
  await expect(row('Plain').getAttribute('aria-current')).resolves.toBe('page');
  // The studio is dark; the library follows the system.
  const isDark = () => matchMedia('(prefers-color-scheme: dark)').matches;
  // Runs in the canvas's own document, so the answer is the one the library's styles get and not
  // the studio's.
  expect(await canvas.locator('html').evaluate(isDark)).toBe(false);

  await row('Loud').click();
  await canvas.getByText('Loud tag').waitFor();
  await page.getByRole('button', { name: 'Zoom in' }).click();
  await page.getByText('125%', { exact: true }).first().waitFor();
  await page.getByRole('button', { name: /^Backdrop/ }).click();
  await page.getByRole('option', { name: 'Dark' }).click();

  // What is edited on disk changes nothing of it.
  await project.lay({ 'library/src/components/Tag/Tag.tsx': TAG.replace('{children}<', '{children}!<') });
  // The added mark tells the new component from the old one, whose text was `Loud tag`.
  await canvas.getByText('Loud tag!').waitFor();
  await project.lay({ 'library/src/components/Tag/Tag.stories.tsx': STORIES.replace('Loud tag', 'Louder tag') });
  // Holds both edits at once: the new text from the stories and the mark from the component.
  await canvas.getByText('Louder tag!').waitFor();
  // Collects what must outlast edits and restarts: the backdrop, the zoom, and a component that
  // isn't pushed out past the frame's left or top edge. Both boxes are measured from the main
  // window, so they can be compared. If the frame is missing, its edge counts as Infinity and the
  // check fails instead of passing by accident.
  const isAsBefore = async () => {
    expect(await canvas.locator('html').getAttribute('data-corvalen-backdrop')).toBe('dark');
    const box = await canvas.getByText('Louder tag!').boundingBox();
    const frame = await page.locator('[title="Component canvas"]').boundingBox();
    expect(box?.x).toBeGreaterThanOrEqual(frame?.x ?? Infinity);
    expect(box?.y).toBeGreaterThanOrEqual(frame?.y ?? Infinity);
    expect(await page.getByText('125%', { exact: true }).first().isVisible()).toBe(true);
  };
  await isAsBefore();

  const { url } = (await page.evaluate(() => window.loomDesk?.invoke('getCanvasState'))) as CanvasServerState;
  expect(url).toBe(`http://localhost:${port}`);
  await page.getByRole('button', { name: 'Reload the canvas' }).click();
  await canvas.getByText('Louder tag!').waitFor();
  // Retried, because the text can be back before backdrop and zoom have been applied again.
  await vi.waitFor(isAsBefore);

  // Stops the server behind the page's back, so the studio has to notice by itself and offer a new
  // start.
  await page.evaluate(() => window.loomDesk?.invoke('stopCanvas'));
  await page.getByText('The canvas isn’t running').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await canvas.getByText('Louder tag!').waitFor();
  await vi.waitFor(isAsBefore);

  await quit();
  expect(await isListening(port)).toBe(false);
}, 300_000);

/** A page of another local server, in a frame of the studio. */
async function openBeside(page: Page): Promise<FrameLocator> {
  // `setHeader` returns the response, which allows the chain. Whatever the path, the answer is the
  // same small page.
  const server = createServer((_, response) => response.setHeader('content-type', 'text/html').end('Beside'));
  const port = await freePort();
  await once(server.listen(port, 'localhost'), 'listening');
  // `close` alone only refuses new connections, and one that the frame keeps open would hold the
  // server up. The rest are therefore cut off.
  onTestFinished(() => void server.close().closeAllConnections());
  // The address is passed as an argument because the function runs in the page and can't see
  // `port`.
  await page.evaluate((src) => {
    document.body.append(Object.assign(document.createElement('iframe'), { src, title: 'Beside' }));
  }, `http://localhost:${port}`);
  return page.frameLocator('[title="Beside"]');
}

/**
 * `Loop` never returns from rendering and so blocks its page for good, while `Link` leads away
 * from the canvas. `Plain` stays harmless, to show that the canvas is usable again afterwards.
 */
const UNRULY = `import { Tag } from './Tag';
export default { title: 'Parts/Tag', component: Tag };
export const Plain = { args: { children: 'Plain tag' } };
export const Loop = { render: () => { for (;;); } };
export const Link = { render: () => <a href="/nowhere">Away</a> };
`;

test('whatever a story does, the canvas comes back by itself, and the other stories go on', async () => {
  const files = { ...FILES, 'library/src/components/Tag/Tag.stories.tsx': UNRULY };
  const project = await projectWithCanvas('unruly-canvas', files);
  const { page, quit } = await startForTest({
    termsAcceptedVersion: '2.0',
    apiKey: 'sk-test',
    projectRoot: project.root,
  });
  const canvas = page.frameLocator('[title="Component canvas"]');
  const row = (name: string) => page.getByRole('treeitem', { name, exact: true });
  await row('Tag').click();
  await canvas.getByText('Plain tag').waitFor();

  await row('Link').click();
  await canvas.getByText('Away').click();
  // First the text has to go, which shows that the link was followed. Then it has to return
  // without any further click in the studio.
  await canvas.getByText('Away').waitFor({ state: 'detached' });
  await canvas.getByText('Away').waitFor();

  // A Storybook that is open meanwhile keeps the processes of its host alive.
  const beside = await openBeside(page);
  await beside.getByText('Beside').waitFor();
  // This first time nobody steps in: the studio reports that it's loading, then that there is no
  // answer, and at last that the story was stopped. After that another story has to work.
  await row('Loop').click();
  await page.getByText('Loading “Loop”…').waitFor();
  await page.getByText('The canvas doesn’t answer.').waitFor();
  await page.getByText('“Loop” stopped the canvas').waitFor();
  await row('Plain').click();
  await canvas.getByText('Plain tag').waitFor();
  // The second time the reload button is pressed as soon as the missing answer is reported,
  // without waiting for the story to be stopped.
  await row('Loop').click();
  await page.getByText('The canvas doesn’t answer.').waitFor();
  await page.getByRole('button', { name: 'Reload the canvas' }).click();
  await row('Plain').click();
  await canvas.getByText('Plain tag').waitFor();
  await quit();
}, 300_000);

const color = ($value: string) => ({ $type: 'color', $value });
const size = ($value: string) => ({ $type: 'dimension', $value });
/**
 * All four sides are written out, and `16px` stands there twice, for right and left. That lets the
 * test see whether a change reaches both.
 */
const TAG_STYLES = `.tag {
  padding: 8px 16px 8px 16px;
  color: var(--color-text);
  border: 0;
}
`;

test('a token is changed on the canvas: in one place of the stylesheet, at once, and back again', async () => {
  // The token files and `tokens.css` describe the same values: `color.text` refers to `color.red`,
  // which is `#f00`, and the library carries it as `--color-text`. `Tag.css` is a plain stylesheet
  // and `Hint.module.css` a CSS module, for the two outcomes below.
  const project = await projectWithCanvas('studio-canvas', {
    ...FILES,
    'tokens/default/primitive.tokens.json': { color: { red: color('#f00'), blue: color('#00f') } },
    'tokens/default/semantic.tokens.json': {
      color: { text: color('{color.red}'), accent: color('{color.blue}') },
      space: { wide: size('24px') },
    },
    'library/src/tokens.css': ':root { --color-text: #f00; --color-accent: #00f; --space-wide: 24px }',
    'library/src/components/Tag/Tag.css': TAG_STYLES,
    'library/src/components/Tag/Hint.module.css': '.hint { color: var(--color-text); }',
    'library/src/components/Tag/Tag.tsx': `import '../../tokens.css';
import './Tag.css';
import styles from './Hint.module.css';
export const Tag = ({ children }) => <><button type="button" className="tag">{children}</button><p className={styles.hint}>Hint</p></>;
`,
  });
  const { page } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test', projectRoot: project.root });
  const canvas = page.frameLocator('[title="Component canvas"]');
  const tag = canvas.getByText('Plain tag');
  // Reads the computed style and so what the browser really shows; `styles` reads the file on
  // disk. A change has to arrive in both.
  const styleOf = (name: 'color' | 'padding') => tag.evaluate((element, of) => getComputedStyle(element)[of], name);
  const styles = () => project.text('library/src/components/Tag/Tag.css');
  const button = (name: string | RegExp) => page.getByRole('button', { name }).first();
  await page.getByRole('treeitem', { name: 'Tag', exact: true }).click();
  await tag.waitFor();
  // With inspecting turned on, the click picks the element whose properties are then offered.
  await button(/^Inspect/).click();
  await tag.click();

  await button(/^color/).click();
  await page.getByRole('option', { name: 'color.accent' }).click();
  await expect.poll(() => styleOf('color')).toBe('rgb(0, 0, 255)');
  // Compares the whole file, so one replaced name is the only difference allowed: no reformatting
  // and no second place.
  expect(await styles()).toBe(TAG_STYLES.replace('--color-text', '--color-accent'));

  await button(/^padding/).click();
  await button(/^16px/).click();
  await page.getByRole('option', { name: 'space.wide' }).click();
  // The computed value is shortened to two parts only if opposite sides are equal, so `8px 24px`
  // means that right and left have both changed.
  await expect.poll(() => styleOf('padding')).toBe('8px 24px');

  // The older one first.
  const changes = page.getByRole('region', { name: 'Changes made here' });
  const change = (label: string) => changes.getByRole('listitem').filter({ hasText: label });
  // Undone out of order: the colour was changed first, and the later padding change must stay in
  // the list.
  await change('color in Tag.css').getByText('Undo').click();
  await expect.poll(() => styleOf('color')).toBe('rgb(255, 0, 0)');
  await change('padding in Tag.css: 16px → --space-wide').waitFor();
  // Pressed on the element inside the frame, so the shortcut has to work from there too. It takes
  // back the remaining change, and the file is again exactly what it was.
  await tag.press('Control+z');
  await expect.poll(styles).toBe(TAG_STYLES);

  // The hint gets its colour from the CSS module. The same choice of token ends here in a message
  // and an offer to hand the change to the agent.
  await canvas.getByText('Hint').click();
  await button(/^color/).click();
  await page.getByRole('option', { name: 'color.accent' }).click();
  await page.getByText('Only stylesheets inside the open project can be edited from the canvas.').waitFor();
  await button('Ask the agent to make this change').waitFor();
}, 300_000);
