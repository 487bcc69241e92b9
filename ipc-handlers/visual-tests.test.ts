import { expect, onTestFinished, test } from 'vitest';
import { projectWithStorybook } from '../e2e/harness/fake-storybook.ts';
import { freePort } from '../e2e/harness/ports.ts';
import { freshHome } from '../e2e/harness/project.ts';
import { storybookServer } from '../lib/canvas/storybook-server.ts';
import { updateSettings } from '../lib/settings/settings-store.ts';
import type { Desktop } from './serve.ts';
import { registerVisualTestHandlers } from './visual-tests.ts';

test('a component is looked for once a Storybook that is starting has come up', async () => {
  await freshHome();
  const project = await projectWithStorybook({ react: { port: await freePort(), delay: 500 } });
  await updateSettings(() => ({ projectRoot: project.root }));
  storybookServer.open({ send: () => {} });
  onTestFinished(() => storybookServer.close());
  // Not awaited on purpose of the case: the query below has to arrive while the server is still
  // coming up.
  void storybookServer.start(project.root, 'react');

  const services = registerVisualTestHandlers({ shell: { installedBrowser: null } } as unknown as Desktop);
  const queryDom = services.find(({ operation }) => operation.name === 'queryDom')?.handler;
  // The project has no stories for 'Card', so this error shows that the stories were looked
  // through, and not that the server was missing.
  await expect(queryDom?.({ componentName: 'Card', selectors: ['a'] })).rejects.toThrow('No stories found');
});
