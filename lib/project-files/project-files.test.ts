/*
 * Calls the functions that read, write, list and fetch into a project, on real files in a
 * temporary home. Each test, and each row of a table, gets a project laid out afresh, while one
 * local image server runs for the whole file. A test that fetches first sets the server's answer
 * for "/image", which replaces the one set before. Refusals are checked by their sentences, since
 * these tell the caller what to do instead.
 */
import { open, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { initializeSkills, setSkillEnabled } from '../plugins/installed-skills.ts';
import { fetchProjectImage, listProjectDirectory, readProjectFile, writeProjectFile } from './project-files.ts';

const MEBIBYTE = 1024 * 1024;
/**
 * The opening bytes are enough, since an image's type is told from its data and nothing here draws
 * it.
 */
const PNG = Buffer.from('89504e470d0a1a0a', 'hex');
const JPEG = Buffer.from('ffd8ffe0', 'hex');
/**
 * The line break and the XML declaration come before the tag on purpose: a drawing has to be
 * recognised behind them, too.
 */
const SVG = Buffer.from('\n<?xml version="1.0"?>\n<svg/>');
/**
 * Fills up with zeros to exactly `size` bytes. A start longer than that would make Buffer.alloc
 * throw.
 */
const sized = (start: Buffer, size: number) => Buffer.concat([start, Buffer.alloc(size - start.length)]);

let home: Project;
let root: string;
let library: string;
const images = new StandInServer();

beforeAll(() => images.start());
afterAll(() => images.stop());

beforeEach(async () => {
  // "secret" lies beside the project "ds", not in it. The tests of refused paths try to reach it.
  home = await freshProject({ 'ds/platforms/react/ds-lib/src/button.tsx': 'Button', secret: 'mine' });
  root = home.at('ds');
  library = home.at('ds/platforms/react/ds-lib');
});

/**
 * The check for known hosts runs here as well, so the server's own host is named as one, with its
 * port.
 */
const fetchImage = (path: string) =>
  fetchProjectImage(root, `${images.address}/image`, path, { hosts: [new URL(images.address).host] });

test('files are read, written and listed by their names in the library', async () => {
  expect(await readProjectFile(root, 'src/button.tsx')).toEqual({ path: 'src/button.tsx', content: 'Button' });
  await writeProjectFile(root, 'src/icons/close.svg', 'x');
  expect(await readFile(join(library, 'src/icons/close.svg'), 'utf8')).toBe('x');
  const listing = await listProjectDirectory(root, '.');
  // Only what lies directly in the folder is listed: "src", but not the "icons" just made in it.
  expect(listing).toEqual({ path: '.', entries: [{ name: 'src', type: 'directory' }] });
  // Reading a folder fails like reading a missing file, and is reported with the same sentence.
  await expect(readProjectFile(root, 'src')).rejects.toThrow('File not found: src');
  await expect(listProjectDirectory(root, 'docs')).rejects.toThrow('Directory not found: docs');
});

test('an enabled skill may be read with all its files, and nothing else beside the project', async () => {
  const skill = { 'SKILL.md': '# Tone\n', 'examples/short.md': 'Hello', '.env': 'KEY=1' };
  const files = Object.entries(skill).map(([path, text]) => [`.loom-desk/skills/tone/${path}`, text]);
  await freshHome({ ...Object.fromEntries(files), '.loom-desk/skills/other/SKILL.md': '# Other\n' });
  await initializeSkills();
  await setSkillEnabled('tone', true);
  const read = (path: string) => readProjectFile(root, path);
  expect(await read('skill:tone/examples/short.md')).toMatchObject({ content: 'Hello' });
  // The three are SKILL.md, the folder examples and .env. A listing names the .env, though reading
  // it is refused.
  expect((await listProjectDirectory(root, 'skill:tone')).entries).toHaveLength(3);
  await expect(read('skill:tone/.env')).rejects.toThrow('holds passwords and keys');
  await expect(read('skill:tone/../other/SKILL.md')).rejects.toThrow("leads out of the skill's folder");
  await expect(read('skill:other/SKILL.md')).rejects.toThrow('No skill "other" is switched on.');
  await expect(writeProjectFile(root, 'skill:tone/SKILL.md', '')).rejects.toThrow('which only the designer changes');
});

test.each(['.', 'src', 'src/'])('a folder, such as %j, is no place to write to', async (path) => {
  await expect(writeProjectFile(root, path, 'x')).rejects.toThrow(`"${path}" is a folder. Name a file in it.`);
  // The list starts two folders above the library, so that a temporary file begun beside the
  // library would show up as well.
  expect(await home.files('ds/platforms')).toEqual(['react/ds-lib/src/button.tsx', 'platforms.json'].sort());
});

test('a file that is replaced stays whole for whoever reads it', async () => {
  const reader = await open(join(library, 'src/button.tsx'));
  await writeProjectFile(root, 'src/button.tsx', 'New');
  // The reader opened the old file before the write. Had the new text been written into that same
  // file, "New" would come out here.
  expect(await reader.readFile('utf8')).toBe('Button');
  await reader.close();
});

// The first two paths leave the file root. In the last two the file root itself lies outside the
// project, so even a plain name below it has to be refused.
test.each([
  ['../outside.txt', ''],
  ['/etc/hostname', ''],
  ['secret', 'paths: {fileRoot: /}'],
  ['secret', 'paths: {fileRoot: ../../../..}'],
])('%j is refused, with platform.yml %j', async (path, yaml) => {
  await home.lay({ 'ds/platforms/react/platform.yml': yaml });
  const refused = 'Path outside project';
  await expect(readProjectFile(root, path)).rejects.toThrow(refused);
  await expect(writeProjectFile(root, path, 'x')).rejects.toThrow(refused);
  await expect(listProjectDirectory(root, path)).rejects.toThrow(refused);
});

// Three folders up from the library is the project's root. The bare names would land in the
// library itself, where the same documents are refused, too.
test.each([
  ['../../../system-guidance.yaml', /Guidance page/],
  ['system-guidance.yaml', /Guidance page/],
  ['../../../DESIGN.md', /own editor/],
  ['DESIGN.md', /own editor/],
  ['../../../corvalen.yml', /own editor/],
])('%s is for people to write, and the refusal says where', async (path, way) => {
  await expect(writeProjectFile(root, path, 'x')).rejects.toThrow(way);
});

// The ending follows the bytes: a PNG asked for as "hero.webp" becomes "hero.png", and a JPEG
// asked for as "logo.png" becomes "logo.jpg". An ending that fits is kept as it was written, as in
// "Logo.PNG" and "photo.jpeg".
test.each([
  ['hero.webp', PNG, 'hero.png', 'image/png'],
  ['assets/logo', PNG, 'assets/logo.png', 'image/png'],
  ['Logo.PNG', PNG, 'Logo.PNG', 'image/png'],
  ['photo.jpeg', JPEG, 'photo.jpeg', 'image/jpeg'],
  ['logo.png', JPEG, 'logo.jpg', 'image/jpeg'],
  ['icon.svg', SVG, 'icon.svg', 'image/svg+xml'],
  ['a.gif', Buffer.from('GIF89a'), 'a.gif', 'image/gif'],
  ['a.webp', Buffer.from('RIFF\n\0\0\0WEBP'), 'a.webp', 'image/webp'],
])('an image asked for as %s is kept as what it is', async (asked, bytes, path, mediaType) => {
  // The header says WebP for all of them, so a type taken from it would fail most rows.
  images.on('GET', '/image', () => ({ headers: { 'content-type': 'image/webp' }, body: bytes }));
  const image = await fetchImage(asked);
  const preview = mediaType === 'image/svg+xml' ? {} : { preview: bytes.toString('base64') };
  expect(image).toEqual({ ok: true, path, mediaType, size: bytes.length, ...preview });
  expect(await readFile(join(library, path))).toEqual(bytes);
});

test('a large image travels without a preview', async () => {
  // 2 MiB lies between the two limits: too much for a preview (1.5 MiB), but still accepted as a
  // download (10 MiB).
  images.on('GET', '/image', () => ({ body: sized(PNG, 2 * MEBIBYTE) }));
  expect(await fetchImage('a.png')).not.toHaveProperty('preview');
});

/**
 * 12,000,000 bytes divided by 1,048,576 are 11.4, rounded to 11.
 */
const LARGE = 'The image is 11MB — larger than the 10MB limit.';

// A declared length is refused before the body is read, and so its size can be named. A chunked
// answer declares none and is found too large only while it is read. The page contains an svg tag,
// which doesn't make it a drawing.
test.each<[string, Parameters<typeof images.on>[2], string]>([
  ['a declared size', () => ({ headers: { 'content-length': '12000000' }, body: sized(PNG, 12_000_000) }), LARGE],
  [
    'a size found out',
    () => ({ headers: { 'transfer-encoding': 'chunked' }, body: sized(PNG, 12_000_000) }),
    'The image is larger than the 10MB limit.',
  ],
  ['nothing', () => ({ body: '' }), 'The server returned an empty response.'],
  ['an error', () => ({ status: 503 }), 'The server responded 503 for'],
  [
    'a page',
    () => ({ headers: { 'content-type': 'text/html' }, body: '<!doctype html><svg>' }),
    'The URL did not return a recognisable image (content-type: text/html). Supported: PNG, JPEG, GIF, WebP, SVG.',
  ],
])('a server that answers with %s is refused', async (_, answer, sentence) => {
  images.on('GET', '/image', answer);
  await expect(fetchImage('a.png')).rejects.toThrow(sentence);
});

// Both fail before a request is made: "logo" is no address without a base, and "ftp:" is one of
// the wrong protocol.
test.each([
  ['logo', 'Not a valid URL: logo'],
  ['ftp://x/y', 'Only http(s) URLs are supported, got ftp://'],
])('the address %s is refused', async (url, sentence) => {
  await expect(fetchProjectImage(root, url, 'a.png')).rejects.toThrow(sentence);
});
