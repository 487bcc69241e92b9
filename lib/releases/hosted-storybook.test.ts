import { beforeEach, expect, test } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { projectWithStorybook } from '../../e2e/harness/fake-storybook.ts';
import { freshHome, type Project } from '../../e2e/harness/project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import type { ControlPlane } from '../../stand-ins/control-plane.ts';
import type { Answer } from '../../stand-ins/stand-in-server.ts';
import { askAboutCloudProjectsWith } from '../cloud/folder-project.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { getHostedStorybookStatus, publishStorybook } from './hosted-storybook.ts';

/**
 * The Windows line ends, the comment and the inline map are there to show that adding the
 * project's id leaves the rest of the file untouched.
 */
const CONFIG = '# Ours\r\ntokens: { prefix: "nw" } # short\r\n';

let cloud: CloudServer;
let plane: ControlPlane;
let slug: string;
let project: Project;

beforeEach(async () => {
  await freshHome();
  project = await projectWithStorybook({ react: { port: 6006 } });
  await project.lay({
    'corvalen.yml': CONFIG,
    'platforms/react/platform.yml': 'features: { disabled: [token-management] }\n',
  });
  slug = project.root.split('/').at(-1)?.toLowerCase() ?? '';
  cloud = await freshCloud();
  plane = cloud.plane;
  // Comes last, since the address and the session exist only once the cloud runs, and the settings
  // belong in the new home.
  await writeSettings({ controlPlaneUrl: plane.address, corvalenSessionToken: plane.openSession() });
});

const sent = (method: string) => plane.received.filter((request) => request.method === method);

test('puts a Storybook online, once for all who ask, and remembers the project', async () => {
  const library = await project.files('platforms/react/ds-lib');
  expect(await getHostedStorybookStatus(project.root)).toMatchObject({ published: false, viewUrl: null });
  // For a project that isn't linked to the cloud yet, the status is answered without a request.
  expect(plane.received).toEqual([]);
  // Long enough that whatever may be under way together is.
  plane.mood = { kind: 'slow', milliseconds: 300 };
  // Samples the number of open requests every 5 milliseconds and keeps the highest. With answers
  // delayed by 300 milliseconds, no group of uploads slips through between two samples.
  let most = 0;
  const watch = setInterval(() => {
    most = Math.max(most, plane.open.size);
  }, 5);
  const [one, other] = await Promise.all([
    publishStorybook(project.root, 'Northwind'),
    publishStorybook(project.root, 'Northwind'),
  ]);
  clearInterval(watch);
  plane.mood = { kind: 'normal' };
  // The very same object, so the second call joined the first instead of publishing again.
  expect(other).toBe(one);
  // Seven files go up, but no more than six requests are open at once, so the seventh waits for a
  // place.
  expect(most).toBe(6);
  expect(sent('PUT')).toHaveLength(7);
  // The uploads go to addresses that the control plane hands out, and the session token must not
  // travel with them.
  expect(sent('PUT')[0]?.headers).not.toHaveProperty('authorization');
  const { uuid, name } = cloud.findProject('northwind', slug) ?? {};
  expect(name).toBe('Northwind');
  // The new lines are set off by a blank one and end as the others in the file do.
  expect(await project.text('corvalen.yml')).toBe(`${CONFIG}\r\ncloud:\r\n  project: ${uuid}\r\n`);
  // A site that lies in the library was built for something else, and git would show a new one.
  expect(await project.files('platforms/react/ds-lib')).toEqual(library);
  const page = await fetch(one.viewUrl.replace('index.html', 'iframe.html'));
  // Both scripts are addressed relative to the page, because the site lies below a path and not at
  // the root of its host.
  expect((await page.text()).match(/src="[^"]+"/g)).toEqual(Array(2).fill('src="./vite-inject-mocker-entry.js"'));

  // The control plane holds all files by now.
  await publishStorybook(project.root);
  // Still the seven from before: unchanged files aren't uploaded a second time.
  expect(sent('PUT')).toHaveLength(7);
  // The last POST finalises the publication, so the one before it is the one that started it.
  expect(sent('POST').at(-2)).toMatchObject({
    path: `/api/projects/${uuid}/publications`,
    body: { brand: 'default', platform: 'react' },
  });
  expect(await getHostedStorybookStatus(project.root)).toMatchObject({
    published: true,
    author: 'Mira Okafor',
    storybookPublic: false,
    viewUrl: one.viewUrl,
  });
});

// Each row replaces one answer and names the error expected. In the second, a body of 900
// characters is cut to 500 in the message.
test.each<[what: string, path: RegExp, answer: Answer, reason: string]>([
  ['a file', /^\/storage\//, { status: 403 }, 'Upload failed for '],
  [
    'the list of files',
    /publications$/,
    { status: 403, body: 'x'.repeat(900) },
    `Could not start publishing (403): ${'x'.repeat(500)}`,
  ],
  [
    'nothing, and wants a file that there is not',
    /publications$/,
    { body: { publication_id: '1', uploads: [{ path: 'secrets.txt', url: 'http://localhost' }] } },
    'Server asked for an upload with no matching local file: secrets.txt',
  ],
])('a control plane that refuses %s ends the publication', async (_, path, answer, reason) => {
  // Files are uploaded with PUT, while a publication is started with POST, so the pattern tells
  // which method to answer for.
  plane.on(path.source.includes('storage') ? 'PUT' : 'POST', path, () => answer);
  await expect(publishStorybook(project.root)).rejects.toThrow(reason);
  // A publication that failed halfway must not be finalised, and the configuration must not name a
  // project for it.
  expect(sent('POST').map((request) => request.path)).not.toContainEqual(expect.stringContaining('finalize'));
  expect(await project.text('corvalen.yml')).toBe(CONFIG);
});

test('the page of a proxy is no answer of the control plane', async () => {
  // A body without a status is answered with 200, so success can't be judged by the status alone.
  const page = { body: '<html>Sign in to the network' };
  plane.on('POST', /finalize$/, () => page).on('GET', /latest$/, () => page);
  await expect(publishStorybook(project.root)).rejects.toThrow(`Could not finalise publishing (200): ${page.body}`);
  // The failed publication had already created the project in the cloud. Its id has to be in the
  // configuration, or the status would be answered without asking the control plane.
  await project.lay({ 'corvalen.yml': { cloud: { project: cloud.findProject('northwind', slug)?.uuid } } });
  await expect(getHostedStorybookStatus(project.root)).rejects.toThrow('Loading the preview-site status failed (200)');
});

test("a project of the team that goes by the folder's name gets its site only after a yes", async () => {
  const { uuid } = cloud.addProject({ slug });
  // The first attempt is declined and the second agreed to. Any further question would get a no.
  const answers = [false, true];
  askAboutCloudProjectsWith(async () => answers.shift() ?? false);
  await expect(publishStorybook(project.root)).rejects.toThrow(`Your team has a project "${slug}" already.`);
  // The refusal comes before anything is created or changed in the cloud.
  expect(sent('POST')).toEqual([]);
  await publishStorybook(project.root);
  // The first POST already starts a publication in the existing project, so no second project was
  // created for the folder.
  expect(sent('POST')[0]?.path).toBe(`/api/projects/${uuid}/publications`);
});

test('nothing is sent for someone who is signed out', async () => {
  await writeSettings({ corvalenSessionToken: '' });
  await expect(publishStorybook(project.root)).rejects.toThrow('Sign in to Corvalen to publish hosted Storybook.');
  await expect(getHostedStorybookStatus(project.root)).rejects.toThrow(
    'Sign in to Corvalen to check the hosted Storybook.',
  );
  expect(sent('POST')).toEqual([]);
});

test.each([
  [
    'storybook: { cwd: ../docs }',
    /^Cannot build Storybook: .*docs does not exist\. Set `storybook\.cwd` in platforms\/react/,
  ],
  ['name: React', 'No token build for this platform'],
])('%s: nothing is sent when what comes before fails', async (conventions, reason) => {
  // This replaces the text from the setup, and with it the line that switches token management
  // off. That is why the second row fails for want of a token build.
  await project.lay({ 'platforms/react/platform.yml': conventions });
  await expect(publishStorybook(project.root)).rejects.toThrow(reason);
  expect(sent('POST')).toEqual([]);
});
