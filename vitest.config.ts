import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import type { Reporter } from 'vitest/node';
import { browserOrExplain } from './desktop/find-browser.ts';

/** Only a test that hangs takes this long; the projects share the machine, and a busy one is slow, not broken. */
const PATIENCE = 120_000;
const patient = {
  // Vitest's own second for what is polled is too short then.
  expect: { poll: { timeout: 20_000 } },
  setupFiles: ['e2e/harness/patience.ts'],
  testTimeout: PATIENCE,
  hookTimeout: PATIENCE,
};

/** Names at the very end what has passed only at its second try, and why it failed before: else nobody would see it. */
const secondTries: Reporter = {
  onTestRunEnd(modules) {
    const tries = modules
      .flatMap((module) => [...module.children.allTests()])
      .filter((test) => test.diagnostic()?.flaky)
      .map((test) => {
        const [failure] = test.result().errors ?? [];
        const places = (failure?.stack ?? '').split('\n').filter((line) => !line.includes('node_modules'));
        return `  ${test.module.relativeModuleId}: ${test.fullName}\n    ${places.join('\n')}`;
      });
    if (tries.length > 0) console.log(`\nPassed only at a second try:\n${tries.join('\n')}`);
  },
};

/**
 * `unit` runs in Node, `browser` renders components in the installed browser,
 * `e2e` starts the whole application. One group after the other: each alone fills the machine.
 */
export default defineConfig({
  test: {
    reporters: ['default', secondTries],
    projects: [
      {
        test: {
          name: 'unit',
          ...patient,
          include: ['{common,desktop,lib,ipc-handlers,main,headless,ui,stand-ins,scripts}/**/*.test.ts'],
          exclude: ['**/*.browser.test.*', '**/node_modules/**'],
          // A login shell's own profile would otherwise decide the PATH that tests see.
          env: { SHELL: '/bin/false' },
          sequence: { groupOrder: 1 },
        },
      },
      {
        plugins: [react()],
        optimizeDeps: {
          // Every package that the interface and its tests import. One found only while tests run would be bundled then,
          // and the pages already loaded would hold a second React; Vite's own search misses all when one file won't parse.
          noDiscovery: true,
          include: [
            '@floating-ui/react',
            'axe-core',
            'diff',
            'dompurify',
            'highlight.js/lib/core',
            'highlight.js/lib/languages/yaml',
            'lucide-react',
            'marked',
            'react',
            'react/jsx-dev-runtime',
            'react-dom',
            'react-dom/client',
            'react-dom/server',
            'yaml',
          ],
        },
        test: {
          name: 'browser',
          ...patient,
          include: ['ui/**/*.browser.test.{ts,tsx}'],
          sequence: { groupOrder: 2 },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: browserOrExplain() } }),
            instances: [{ browser: 'chromium' }],
            viewport: { width: 1200, height: 800 },
          },
        },
      },
      {
        test: {
          name: 'e2e',
          ...patient,
          include: ['e2e/**/*.test.ts'],
          setupFiles: [...patient.setupFiles, 'e2e/harness/started-children.ts'],
          globalSetup: ['e2e/harness/global-setup.ts'],
          env: { SHELL: '/bin/false' },
          sequence: { groupOrder: 3 },
          // Each brings windows, servers and builds of its own, which take the other half.
          maxWorkers: '50%',
          // What fails twice is broken. The report names what needed a second try.
          retry: 1,
        },
      },
    ],
  },
});
