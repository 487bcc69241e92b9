/*
 * Drives the application in a browser page and checks its visual tests, DOM queries and
 * accessibility audit on one component. The component is laid into a shared library that a fresh
 * project reaches through a symlink, so later edits to the shared copy show up in the running
 * Storybook. The steps build on each other: the first pictures become the baseline, later ones are
 * compared with it, and the audit runs last, on a changed stories file.
 */
import './harness/stood-in-browser.ts';
import { symlink } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import type { AuditResult } from '../common/checks/audits.ts';
import type { QueryDomResult, VisualTestResult } from '../common/checks/visual-tests.ts';
import { formatAuditResult } from '../ui/agent/generated-code/audit-report.ts';
import { startForTest } from './harness/application.ts';
import { freePort } from './harness/ports.ts';
import { freshProject } from './harness/project.ts';
import { sharedProject } from './harness/shared-project.ts';

const CHIP = 'platforms/react/ds-lib/src/components/Chip';
/**
 * Each state has its own look, so pictures of one story in different states can't be equal. The
 * first colour occurs once here, which the later `replace` relies on.
 */
const STYLES = `.chip { background: #1d4ed8; color: #fff; border: 0; padding: 8px }
.chip:hover { background: #15803d }
.chip:focus-visible { outline: 4px solid #b45309; outline-offset: -4px }
.chip:active { background: #b91c1c }
`;
const STORIES = `import { createPortal } from 'react-dom';
import { Chip } from './Chip';
export default { title: 'Components/Chip', component: Chip };
export const Default = {};
export const Größe = { args: { label: 'Groß' } };
export const Dialog = { render: () => createPortal(<Chip label="In a dialog" />, document.body) };
export const Throws = { render: () => { throw new Error('colour is not defined'); } };
export const Nameless = { args: { label: '' } };
`;

/** Vitest lets a page write files, unless it is told not to. */
const WRITING = `export const Default = {
  async play() {
    const { commands } = await import('vitest/browser');
    await commands.writeFile('written.config.js', '').catch(() => {});
  },
};`;

/** A busy machine may need more time for the first pages than the services grant them. */
const PATIENT = { timeout: 200_000, interval: 100 };

test("a component's stories are photographed, asked and audited in a real browser", async () => {
  const { project: shared } = await sharedProject();
  await shared.lay({
    [`${CHIP}/Chip.tsx`]:
      "import './Chip.css';\nexport const Chip = ({ label = 'Chip' }) => <button className=\"chip\">{label}</button>;\n",
    [`${CHIP}/Chip.css`]: STYLES,
    [`${CHIP}/Chip.stories.tsx`]: STORIES,
  });
  const port = await freePort();
  const project = await freshProject({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': `framework: react
storybook: { baseUrl: "http://localhost:${port}/" }
features: { disabled: [token-management] }
`,
  });
  await symlink(shared.at('platforms/react/ds-lib'), project.at('platforms/react/ds-lib'));
  // Other tests may run the same library's Storybook, and two can't share a cache.
  vi.stubEnv('CACHE_DIR', project.at('cache'));
  // The library's own copy of Playwright finds no browser, and none to download.
  vi.stubEnv('PLAYWRIGHT_BROWSERS_PATH', project.at('browsers'));
  vi.stubEnv('PLAYWRIGHT_DOWNLOAD_HOST', 'http://127.0.0.1:9');

  const { page } = await startForTest({ termsAcceptedVersion: '2.0', apiKey: 'sk-test', projectRoot: project.root });
  // The callback runs inside the page and can't see this scope, so name and argument are passed in
  // as data. The argument is spread last and may override `componentName`.
  const invoke = <Reply>(name: string, argument: object) =>
    page.evaluate(
      ([name, argument]) => window.loomDesk?.invoke(name as string, { componentName: 'Chip', ...(argument as object) }),
      [name, argument] as const,
    ) as Promise<Reply>;
  await page.getByText('Storybook: Running').waitFor({ timeout: 120_000 });

  const photograph = (request: object) =>
    vi.waitFor(async () => {
      const { stories } = await invoke<VisualTestResult>('runVisualTest', request);
      // A story that failed to load makes this throw, and `waitFor` then repeats the whole run.
      // Other warnings pass through, since the story that throws is meant to have one.
      expect(stories.filter(({ warning }) => warning?.startsWith('Failed to load'))).toEqual([]);
      return stories;
    }, PATIENT);
  const states = ['default', 'hover', 'focus', 'active'];
  const stories = await photograph({ states, updateBaseline: true });
  // Five stories in export order times four states gives 20 entries, grouped by story: "Default
  // default", "Default hover" and so on.
  expect(stories.map(({ storyExport, state }) => `${storyExport} ${state}`)).toEqual(
    ['Default', 'Größe', 'Dialog', 'Throws', 'Nameless'].flatMap((name) => states.map((state) => `${name} ${state}`)),
  );
  // The first eight are Default and Größe in four states each. A hover or focus that had no effect
  // would repeat a picture and leave fewer than eight.
  expect(new Set(stories.slice(0, 8).map(({ screenshot }) => screenshot)).size).toBe(8);
  expect(stories.flatMap(({ storyExport, warning }) => (warning ? [`${storyExport}: ${warning}`] : []))).toEqual(
    Array(4).fill('Throws: The story failed to render: colour is not defined'),
  );

  // Now on pages that have already shown other stories.
  const again = await photograph({ states, compareToBaseline: true });
  // Twelve zeros stand for Default, Größe and Dialog, four "none" for Throws, which has no
  // difference to report, and four zeros for Nameless.
  expect(again.map(({ diffPercent }) => diffPercent ?? 'none').join(' ')).toMatch(/^(0 ){12}(none ){4}(0 ?){4}$/);
  await vi.waitFor(async () => {
    // Each time, since Vite can miss a change on a busy machine.
    await shared.lay({ [`${CHIP}/Chip.css`]: STYLES.replace('#1d4ed8', '#be185d') });
    const [changed] = await photograph({ compareToBaseline: true });
    expect(changed?.diffPercent).toBeGreaterThan(1);
  }, PATIENT);

  const { stories: asked } = await invoke<QueryDomResult>('queryDom', { selectors: ['.chip', '##'] });
  // `.chip` matches one button in the first story. `##` isn't a valid selector and is answered
  // with -1, which keeps it apart from a valid one that matches nothing (0).
  expect(asked[0]?.selectors.map(({ matchCount }) => matchCount)).toEqual([1, -1]);

  // Default keeps its name, so there are still five stories. Its `play` swallows a refused write,
  // so the refusal doesn't fail the story.
  await shared.lay({ [`${CHIP}/Chip.stories.tsx`]: STORIES.replace('export const Default = {};', WRITING) });
  const report = await vi.waitFor(async () => {
    const result = await invoke<AuditResult>('runAudit', {
      auditId: 'check_accessibility',
      args: { componentName: 'Chip' },
    });
    const text = formatAuditResult('check_accessibility', result);
    expect(text).toContain('Story "');
    return text;
  }, PATIENT);
  expect(report).toMatch(/^Found 2 accessibility violation\(s\) across 2\/5 stories/);
  expect(report).toMatch(
    /Story "Nameless" — 1 violation.*\n {2}\[CRITICAL\] button-name: .*\n(.*\n)*.*<button class="chip">/,
  );
  // Neither the pictures, the audit nor the story that tries to write may leave a file beside the
  // component.
  expect(await shared.files(CHIP)).toEqual(['Chip.css', 'Chip.stories.tsx', 'Chip.tsx']);
}, 900_000);
