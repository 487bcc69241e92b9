/*
 * Runs the marketplace functions against a made-up web, with settings and plugins in a test home.
 * `web` takes the place of the HTTP client and answers from a record of addresses, so a missing
 * address acts as a 404. The tests follow a catalogue from its saved address through reading and
 * filtering to an installed plugin. In the lists, the built-in catalogue comes first, so a test's
 * own one is found at index 1.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { homeWithPlugins, startPlugins } from '../../e2e/harness/plugins.ts';
import { zipOf } from '../../e2e/harness/zip.ts';
import {
  DEFAULT_PLUGIN_MARKETPLACE_URL,
  getPluginMarketplaceUrls,
  installPluginFromMarketplace,
  listPluginMarketplaces,
  setPluginMarketplaceUrls,
} from './marketplaces.ts';

const OWN = 'https://plugins.example/list/plugins.json';
const ACME = { id: 'acme', name: 'Acme', aiProviders: [] };

/** Answers each address with what it is given: a file's path in a text, or a record. */
const web = (answers: Record<string, unknown>) => ({
  // A ready `Response` goes through untouched, which lets a test set its address or stream its
  // body. A text is taken as a path, so an archive is served byte for byte from disk.
  fetch: async (address: string) => {
    const answer = answers[address];
    if (answer === undefined) return new Response('', { status: 404, statusText: 'Not Found' });
    if (answer instanceof Response) return answer;
    return new Response(typeof answer === 'string' ? await readFile(answer) : JSON.stringify(answer));
  },
});

/** A response that came after a redirect. */
const redirected = (url: string) => Object.defineProperty(new Response('{}'), 'url', { value: url });

test('a catalogue lists what can be used of it, and one that fails says why', async () => {
  // Both saved addresses are as a hand-edited settings file might have them: one without https,
  // one with blanks around it. Reading must put up with them, although saving would refuse the
  // first.
  await startPlugins(
    { acme: { ...ACME, version: '1' } },
    { pluginMarketplaceUrls: ['http://old.example', ` ${OWN} `] },
  );
  const entry = { id: ' acme ', name: 'Acme', downloadUrl: 'acme.zip' };
  // Fields of the wrong kind fall away one by one without costing the entry: the description 5 is
  // dropped, the empty agent too, and 7 becomes "7". `required: 'yes'` is not `true`, so it counts
  // as false, and a config key without `key` is left out.
  const full = {
    ...entry,
    version: '2',
    description: 5,
    agents: ['Claude', '', 7],
    configKeys: [{ key: 'token', type: 'password', secret: true, required: 'yes' }, { label: 'none' }],
    repoUrl: 'javascript:alert(1)',
  };
  // In turn: no record, nothing filled in, two ids that are no plain names, and a blank download
  // address.
  const unusable = [null, {}, { ...entry, id: '..' }, { ...entry, id: 'a/b' }, { ...entry, downloadUrl: ' ' }];
  const answers = {
    [OWN]: {
      name: ' ',
      plugins: [full, ...unusable, { id: 'other', name: 'Other', downloadUrl: 'http://x.example/o.zip' }],
    },
  };
  const { urls, marketplaces } = await listPluginMarketplaces(web(answers));
  expect(urls).toEqual([DEFAULT_PLUGIN_MARKETPLACE_URL, 'http://old.example', OWN]);
  // The first two fail for reasons of their own, and the third is still listed. Its blank name
  // gives way to the host, and `count` is 2 because the catalogue states none: seven entries came
  // in, five were unusable.
  expect(marketplaces).toEqual([
    { sourceUrl: urls[0], name: 'corvalen.app', plugins: [], error: 'Marketplace returned 404 Not Found' },
    { sourceUrl: urls[1], name: 'old.example', plugins: [], error: 'Marketplace URL must use https.' },
    {
      sourceUrl: OWN,
      name: 'plugins.example',
      count: 2,
      plugins: [
        {
          id: 'acme',
          name: 'Acme',
          version: '2',
          agents: ['Claude', '7'],
          configKeys: [{ key: 'token', type: 'password', required: false, secret: true }],
          repoUrl: 'javascript:alert(1)',
          downloadUrl: 'https://plugins.example/list/acme.zip',
          installed: true,
          installedVersion: '1',
          isUpdate: true,
        },
        { id: 'other', name: 'Other', downloadUrl: 'http://x.example/o.zip', installed: false },
      ],
    },
  ]);
});

test('only what is newer than the installed plugin is an update', async () => {
  await startPlugins({ acme: { ...ACME, version: '1.10.0' } }, { pluginMarketplaceUrls: [OWN] });
  // Against 1.10.0, 1.9.0 is older and 1.10.0-beta.2 comes before its release. 2.0.0-beta.1 is a
  // preview too, but of a later version. A version that is no number, such as "spring", is offered
  // as well.
  const offered = ['1.9.0', '1.10.0-beta.2', '1.10.0', '1.11', '2.0.0-beta.1', 'spring'];
  const plugins = offered.map((version) => ({ ...ACME, version, downloadUrl: 'acme.zip' }));
  const { marketplaces } = await listPluginMarketplaces(web({ [OWN]: { plugins } }));
  const updates = marketplaces[1]?.plugins.filter(({ isUpdate }) => isUpdate);
  expect(updates?.map(({ version }) => version)).toEqual(['1.11', '2.0.0-beta.1', 'spring']);
});

test('a marketplace that can’t be reached is told in words for its user', async () => {
  await startPlugins({ acme: ACME });
  // Shaped like a failure of Node's `fetch`: a bare "fetch failed" outside, with the code that
  // tells the reason on its cause.
  const cause = Object.assign(new Error('getaddrinfo ENOTFOUND corvalen.app'), { code: 'ENOTFOUND' });
  const { marketplaces } = await listPluginMarketplaces({
    fetch: () => Promise.reject(new TypeError('fetch failed', { cause })),
  });
  const { host } = new URL(DEFAULT_PLUGIN_MARKETPLACE_URL);
  expect(marketplaces[0]?.error).toBe(`${host} can't be reached. Check your connection, then try again.`);
});

test('addresses are saved all or none, the built-in one first', async () => {
  await homeWithPlugins({});
  // The parser lowers the host's case and adds the slash, so both spellings become one address and
  // are saved once.
  expect(await setPluginMarketplaceUrls([' https://A.example ', '', 'https://a.example/'])).toEqual([
    DEFAULT_PLUGIN_MARKETPLACE_URL,
    'https://a.example/',
  ]);
  // The first address is fine by itself, yet must not be saved along with a bad one. The last
  // check of this test confirms that the earlier list is still there.
  await expect(setPluginMarketplaceUrls([OWN, 'http://b.example'])).rejects.toThrow('Marketplace URL must use https.');
  await expect(setPluginMarketplaceUrls(['plugins'])).rejects.toThrow('Invalid URL');
  expect(await getPluginMarketplaceUrls()).toEqual([DEFAULT_PLUGIN_MARKETPLACE_URL, 'https://a.example/']);
});

test('a change of the list leaves alone what others have changed in it', async () => {
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((name) => `https://${name}.example/`) as [
    string,
    string,
    string,
    string,
  ];
  // Someone else has meanwhile removed `a` and added `c`, compared with the `base` that the caller
  // saw.
  await homeWithPlugins({}, { pluginMarketplaceUrls: [b, c] });
  const base = [DEFAULT_PLUGIN_MARKETPLACE_URL, a, b];
  // Just `d` is new against `base`, so it is added at the end. `a` is not brought back, and `c` is
  // not lost.
  expect(await setPluginMarketplaceUrls([...base, d], base)).toEqual([DEFAULT_PLUGIN_MARKETPLACE_URL, b, c, d]);
  // Leaving out `b` removes it. `c` and `d` are missing from this list as well, but they were not
  // in `base`, so they stay.
  expect(await setPluginMarketplaceUrls([DEFAULT_PLUGIN_MARKETPLACE_URL, a], base)).toEqual([
    DEFAULT_PLUGIN_MARKETPLACE_URL,
    c,
    d,
  ]);
});

test('a catalogue without end is left where it gets too large', async () => {
  await startPlugins({}, { pluginMarketplaceUrls: [OWN] });
  let sent = 0;
  const endless = new ReadableStream({
    pull(controller) {
      sent += 1;
      controller.enqueue(new Uint8Array(1024 * 1024).fill(32));
    },
  });
  const { marketplaces } = await listPluginMarketplaces(web({ [OWN]: new Response(endless) }));
  expect(marketplaces[1]).toMatchObject({ error: 'The catalogue is larger than 5 MB, so it was not read.' });
  // The sixth chunk of 1 MiB passes the limit. The bound leaves room for chunks that the stream
  // fetches ahead, while still proving that reading stops.
  expect(sent).toBeLessThan(10);
});

test('a plugin is installed from its catalogue, over https alone', async () => {
  const home = await startPlugins({});
  // The archive calls itself `acme-2` although its catalogue entry is `acme`: the installed plugin
  // goes by the id in its own manifest.
  const archive = await zipOf(home.at('acme.zip'), { 'plugin.json': { ...ACME, id: 'acme-2' } });
  const entry = (id: string, downloadUrl: string) => ({ id, name: id, downloadUrl });
  const http = web({
    [OWN]: {
      plugins: [
        entry('acme', '/acme.zip'),
        entry('twin', '/acme.zip'),
        entry('open', 'http://x.example/a.zip'),
        entry('led', '/led.zip'),
        entry('gone', '/no.zip'),
      ],
    },
    'https://plugins.example/acme.zip': archive,
    'https://plugins.example/led.zip': redirected('http://x.example/a.zip'),
  });
  const install = (pluginId: string) => installPluginFromMarketplace({ sourceUrl: OWN, pluginId }, http);
  expect(await install('acme')).toMatchObject({
    installed: { id: 'acme-2' },
    plugins: [{ id: 'acme-2', enabled: false }],
  });
  // The same archive under another entry id is not taken for an update, even from the same
  // catalogue, so it asks first.
  expect(await install('twin'), 'another entry brings the same plugin').toMatchObject({
    replaces: { name: 'Acme', catalogue: OWN },
    by: { name: 'Acme', catalogue: OWN },
  });
  await expect(install('open')).rejects.toThrow('this address is not: http://x.example/a.zip');
  // This address is https and passes the check before the request. It is refused for the address
  // that the response reports, where the redirect ended.
  await expect(install('led')).rejects.toThrow('this address is not: http://x.example/a.zip');
  await expect(install('gone')).rejects.toThrow('Download failed with 404 Not Found');
  await expect(install('none')).rejects.toThrow('Marketplace does not contain plugin "none".');
});
