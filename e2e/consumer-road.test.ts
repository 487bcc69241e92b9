/*
 * Creates a design system, takes the shell and TSX blocks out of its AGENTS.md and runs them
 * unchanged against a new Vite application. The built application is then served and opened in a
 * browser, where styles, a click and the absence of page errors are checked. Since the commands
 * and the page come from the guide itself, a mistake in its text fails the test.
 */
import { execFile } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { chromium } from 'playwright-core';
import { type PreviewServer, preview } from 'vite';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { browserOrExplain } from '../desktop/find-browser.ts';
import { homeWith } from './harness/application.ts';
import { createProject } from './harness/new-project.ts';
import { freshProject, Project } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

const run = promisify(execFile);

/** The blocks of one language in a Markdown text, in their order. */
const blocksOf = (text: string, language: string) =>
  [...text.matchAll(new RegExp(`^\`\`\`${language}\\n(.*?)^\`\`\``, 'gms'))].map(([, block = '']) => block);

// Npm has every package of the library on this machine by then. Whoever sets it up first, the others wait for.
beforeAll(async () => void (await sharedProject()), 180_000);

test('whoever follows AGENTS.md to the letter in an empty application sees its first page', async () => {
  vi.stubEnv('npm_config_cache', join(homedir(), '.npm'));
  vi.stubEnv('npm_config_prefer_offline', 'true');
  onTestFinished(() => void vi.unstubAllEnvs());
  await homeWith({});
  const parent = await freshProject();
  // The space and the apostrophe in the folder's name make the guide's commands prove that they
  // cope with such paths.
  const system = new Project(parent.at("Ada's System"));
  await createProject(system.root, { starterComponents: ['button', 'form'] });

  await run('npm', ['create', '-y', 'vite@latest', 'app', '--', '--template', 'react-ts', '--no-interactive'], {
    cwd: parent.root,
  });
  const app = new Project(parent.at('app'));
  const guide = await system.text('AGENTS.md');
  // Relies on the order in the guide: the first shell block runs in the system's folder, the
  // second in the application's.
  const [build = '', install = ''] = blocksOf(guide, 'sh');
  // Puts the folder of the running Node first, so that bash finds this one before any other on the
  // machine.
  const path = `${dirname(process.execPath)}:${process.env.PATH}`;
  // With -e the script ends at the first command that fails, and run() then rejects. Without it, a
  // failed build could be hidden by a later success.
  await run('bash', ['-ec', `${build}\ncd "$APP"\n${install}\nnpm install`], {
    cwd: system.root,
    env: { ...process.env, APP: app.root, PATH: path },
  });
  const [firstPage = ''] = blocksOf(guide, 'tsx');
  await writeFile(app.at('src/App.tsx'), firstPage);
  await run('npm', ['run', 'build'], { cwd: app.root });

  // Port 0 lets the system choose a free one, which is why the address is read from resolvedUrls
  // afterwards.
  const server: PreviewServer = await preview({ root: app.root, configFile: false, preview: { port: 0 } });
  onTestFinished(() => server.close());
  const browser = await chromium.launch({ executablePath: browserOrExplain() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const complaints: string[] = [];
  // Listens before the page is opened, or errors of the first render would be missed.
  page.on('pageerror', (error) => complaints.push(error.message));
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  const button = page.getByRole('button', { name: 'Save changes' });
  // By the component's stylesheet, with the value of a token.
  expect(await button.evaluate((element) => getComputedStyle(element).borderRadius)).not.toBe('0px');
  // Hooks fail beside a second copy of React.
  await button.click();
  await page.getByRole('button', { name: 'Saved' }).waitFor();
  expect(complaints).toEqual([]);
});
