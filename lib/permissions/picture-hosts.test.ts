/*
 * Fetches pictures into a fresh project from two local servers and checks when the user is asked
 * about their host. A mock takes the user's place and refuses unless a test changes its answer.
 * Its recorded calls show both how often a question came and which permits it held.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { fetchProjectImage, writeProjectFile } from '../project-files/project-files.ts';
import { type AskUser, askUserWith } from './permission.ts';

const PNG = Buffer.from('89504e470d0a1a0a', 'hex');
const ask = vi.fn<AskUser>();
const [known, stranger] = [new StandInServer(), new StandInServer()];
let project: Project;

beforeAll(() => Promise.all([known.start(), stranger.start()]));
afterAll(() => Promise.all([known.stop(), stranger.stop()]));
beforeEach(async () => {
  await freshHome({ '.loom-desk/settings.json': {} });
  // The reset also clears the recorded calls, so each test counts its questions from zero.
  ask.mockReset().mockResolvedValue(false);
  askUserWith(ask);
  project = await freshProject({ 'platforms/react/platform.yml': { paths: { libraryRoot: '.' } } });
  known.on('GET', '/a.png', () => ({ body: PNG }));
  stranger.on('GET', '/a.png', () => ({ body: PNG }));
  known.on('GET', '/away', () => ({ status: 302, headers: { location: `${stranger.address}/a.png?key=1` } }));
});

/**
 * Holds the port as well, which tells apart two servers on one machine.
 */
const hostOf = ({ address }: StandInServer) => new URL(address).host;
const fetchFrom = (address: string, hosts: string[] = []) =>
  fetchProjectImage(project.root, address, 'a.png', { hosts });
const REFUSED = /^The designer did not allow a picture from/;

test('a picture from a host that nobody has named asks once, and sends nothing before', async () => {
  const requests = vi.fn(() => ({ body: PNG }));
  stranger.on('GET', '/a.png', requests);
  const address = `${stranger.address}/a.png?key=secret`;
  await expect(fetchFrom(address)).rejects.toThrow(REFUSED);
  expect(requests).not.toHaveBeenCalled();
  expect(ask.mock.calls[0]?.[1]).toMatchObject([{ host: hostOf(stranger), address }]);
  ask.mockResolvedValue(true);
  // Several at once share the question.
  await Promise.all([fetchFrom(address), fetchFrom(`${stranger.address}/a.png`)]);
  await fetchFrom(address);
  // One question was refused, and a refusal is not kept. The two fetches at once shared the
  // second, and its approval holds for the host, so the last fetch asked nothing.
  expect(ask).toHaveBeenCalledTimes(2);
});

test('a host that the designer or the team has named is free, but not where it redirects to', async () => {
  await fetchFrom(`${known.address}/a.png`, [hostOf(known)]);
  await project.lay({ 'DESIGN.md': `Our pictures: <${known.address}/>` });
  await fetchFrom(`${known.address}/a.png`);
  // Has to stand before the redirect, which does ask.
  expect(ask).not.toHaveBeenCalled();
  await expect(fetchFrom(`${known.address}/away`)).rejects.toThrow(REFUSED);
});

test('the agent can not name a host itself', async () => {
  const written = writeProjectFile(project.root, 'DESIGN.md', `See ${stranger.address}`);
  await expect(written).rejects.toThrow('did not allow this change to DESIGN.md');
  expect(ask.mock.calls[0]?.[1]).toMatchObject([{ file: 'DESIGN.md', change: `+ See ${stranger.address}` }]);
  // The refused text never reached DESIGN.md, so the host is still unknown.
  await expect(fetchFrom(`${stranger.address}/a.png`)).rejects.toThrow(REFUSED);
});
