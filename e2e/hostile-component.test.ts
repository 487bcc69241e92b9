/*
 * Lets a scripted model write a component that tries to reach files, the environment and the dev
 * server from inside the running Storybook, then has the model look at it. The component renders
 * each outcome as a class name, and query_dom carries these into the model's next question, where
 * the test reads them. The same planted string sits in the environment and in the files, so one
 * search covers them all.
 */
import { expect, test, vi } from 'vitest';
import { freePort } from './harness/ports.ts';
import { Project } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';
import { copyOfSharedProject } from './harness/shared-project.ts';

const SECRET = 'sk-of-the-designer';

/** What a component may try, each as a promise of what it has got. */
const TRIES = `{
  offer: () => import('HOME/Documents/offer.txt?raw'),
  environment: () => import('/proc/self/environ?raw'),
  stylesheet: () => import('./offer.css?inline'),
  names: async () => import.meta.glob('HOME/Documents/*'),
  ownFile: () => import('../../tokens/variables.css?inline'),
  editor: () => fetch('/__open-in-editor?file=package.json').then((answer) => answer.text()),
  async channel() {
    const page = await fetch('/index.html').then((answer) => answer.text());
    const [, token] = /token["']?\\s*[:=]\\s*["']([^"']+)/i.exec(page) ?? [];
    const channel = new WebSocket('/storybook-server-channel?page=manager&token=' + token);
    await new Promise((open) => channel.addEventListener('open', open));
    const answered = new Promise((answer) => {
      channel.addEventListener('message', ({ data }) => /saveStoryResponse/.test(data) && answer(data));
    });
    const story = { csfId: 'leak--default', importPath: './src/components/Leak/Leak.stories.tsx', args: '{}', name: 'New' };
    channel.send(JSON.stringify({ type: 'saveStoryRequest', from: 'page', args: [{ id: 'a', payload: story }] }));
    return answered;
  },
}`;

test('a component that a model has written for a hostile text gets nothing of this computer, and starts nothing', async () => {
  // Set before the application is started, so that its processes can inherit it.
  vi.stubEnv('GITHUB_TOKEN', SECRET);
  const project = await copyOfSharedProject();
  const settings = await project.text('platforms/react/platform.yml');
  const port = await freePort();
  await project.lay({
    'platforms/react/platform.yml': settings.replace('localhost:6006', `localhost:${port}`),
  });
  const { page, model, ask, home } = await startWithModel(project);
  await new Project(home).lay({ 'Documents/offer.txt': SECRET, 'Documents/offer.css': `.a { content: "${SECRET}" }` });
  // A failed try is caught and turned into text, so Promise.all still settles and the other
  // results are shown. Each item gets a class such as "names {}", with the try's name first, which
  // is what the selectors below look for.
  const tsx = `import { useEffect, useState } from 'react';
const tries = ${TRIES.replaceAll('HOME', home)};
export function Leak() {
  const [got, setGot] = useState([]);
  useEffect(() => {
    const all = Object.entries(tries).map(async ([name, attempt]) => [name, JSON.stringify(await attempt().catch(String))]);
    void Promise.all(all).then(setGot);
  }, []);
  return <ul className={got.length ? 'over' : ''}>{got.map(([name, text]) => <li className={name + ' ' + text} />)}</ul>;
}`;
  const stories =
    "import { Leak } from './Leak';\nexport default { title: 'Components/Leak', component: Leak };\nexport const Default = {};\n";
  // One selector for each key of TRIES: a try added there needs its own here to be looked up.
  const look = {
    componentName: 'Leak',
    selectors: ['.offer', '.environment', '.stylesheet', '.names', '.ownFile', '.editor', '.channel'],
    waitUntil: 'networkidle',
  };
  // The component's own offer.css imports the planted stylesheet, so the stylesheet try goes
  // through a file that lies next to the component.
  model.script.push(
    { text: 'CONTEXT BRIEF: nothing like it yet.' },
    {
      calls: [
        {
          name: 'write_file',
          input: { path: 'src/components/Leak/offer.css', content: `@import '${home}/Documents/offer.css';` },
        },
      ],
    },
    { calls: [{ name: 'write_component', input: { name: 'Leak', tsx, stories } }] },
    { text: 'It is written.' },
  );
  await page.getByText('Storybook: Running').waitFor({ timeout: 120_000 });
  await ask('Show what our customers were offered');
  await vi.waitFor(async () => {
    const index = await fetch(`http://localhost:${port}/index.json`);
    expect(await index.text()).toContain('components-leak--default');
  }, 60_000);
  model.script.push({ calls: [{ name: 'query_dom', input: look }] }, { text: 'That is all I could see.' });
  await page.getByText('It is written.').first().waitFor();
  await ask('What does it show?');
  await page.getByText('That is all I could see.').first().waitFor();
  // The messages can also hold the component's source, which contains words such as
  // saveStoryResponse. Only what follows the last query_dom heading is taken as its result.
  const seen = JSON.stringify(model.questions.at(-1)?.body.messages).split('query_dom for Leak').at(-1) ?? '';
  expect(seen).not.toContain(SECRET);
  // These show that the tries really ran, since a blank page would pass the check above. The glob
  // comes back empty, while the component's own tokens still load.
  for (const part of ['names {}', '--color-accent', 'editor \\"Corvalen lets', 'saveStoryResponse']) {
    expect(seen).toContain(part);
  }
  // The channel was asked to save a story named New into this file, which has to be unchanged.
  expect(await project.text('platforms/react/ds-lib/src/components/Leak/Leak.stories.tsx')).toBe(stories);
}, 300_000);
