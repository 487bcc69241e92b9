/*
 * Serves a minimal Storybook whose index and story pages come from a plain object, and reads
 * colours out of pictures. The index is put together once at the start, whereas a story's page is
 * built for each request from the object as it is then. A test can thus change a story's content
 * through the returned `stories` while the server runs. The server stops when the test ends.
 */
import { PNG } from 'pngjs';
import { onTestFinished } from 'vitest';
import { browserOrExplain } from '../../desktop/find-browser.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { freshProject } from './project.ts';

/**
 * Each state has a colour of its own, so a picture tells which one was active. The rules for
 * states weigh the same, so the last one wins: a button that is hovered and pressed is red.
 */
export const BUTTON = `<style>
  body { margin: 0 }
  button { border: 0; width: 80px; height: 30px; background: rgb(0, 0, 255) }
  button:hover { background: rgb(0, 255, 0) }
  button:focus-visible { outline: 0; background: rgb(255, 255, 0) }
  button:active { background: rgb(255, 0, 0) }
</style><button class="btn btn--wide">Save</button>`;

export const box = (colour: string, width = 100) =>
  `<div style="width: ${width}px; height: 100px; background: ${colour}">${'<i></i>'}</div>`;

/**
 * A hidden button outside the story's root. It has the class `btn` too, so a search of the whole
 * page finds more than the story's own.
 */
const OF_STORYBOOK = '<div class="sb-wrapper" hidden><button class="btn">Set string</button></div>';
const STORY = { type: 'story', title: 'Forms/Save Button', importPath: './src/save/index.stories.tsx' };

/**
 * With `content` the story is wrapped in a root element, with `page` it supplies the whole page
 * itself.
 */
type Story = { name: string; content: string; type?: string } | { name: string; page: string };

/** A Storybook of plain pages. The stories can be changed while it runs. */
export async function storybookWith(stories: Record<string, Story>) {
  const server = new StandInServer();
  const entries = Object.entries(stories).map(([id, { name, ...rest }]) => {
    // The story's own `type` replaces the default one only if it has that key.
    return [id, { ...STORY, id, name, ...('type' in rest && { type: rest.type }) }];
  });
  server.on('GET', '/index.json', () => ({ body: { v: 5, entries: Object.fromEntries(entries) } }));
  server.on('GET', '/iframe.html', ({ query: { id = '' } }) => {
    const story = stories[id] as Story;
    const page =
      'page' in story
        ? story.page
        : `<div id="storybook-root" style="width: fit-content">${story.content}</div>${OF_STORYBOOK}`;
    // Tells whoever asks the page that the requested story has finished rendering.
    const preview = `<script>__STORYBOOK_PREVIEW__ = { currentRender: { id: '${id}', phase: 'finished' } }</script>`;
    // An empty `page` is answered with status 0 instead of a document.
    return page ? { headers: { 'content-type': 'text/html; charset=utf-8' }, body: page + preview } : { status: 0 };
  });
  await server.start();
  onTestFinished(() => server.stop());
  const project = await freshProject();
  const place = {
    storybook: {
      address: server.address,
      folder: 'platforms/vue/ds-lib',
      storyFileOf: (name: string) => `${name}.stories.ts`,
    },
    baselinesDir: project.at('.visual-baselines'),
    standInBrowser: browserOrExplain() as string | null,
  };
  return { place, server, stories, project };
}

/** A picture's size and what it shows near its upper left corner. */
export function readPicture(picture: string) {
  const { data, width, height } = PNG.sync.read(Buffer.from(picture, 'base64'));
  // A pixel takes four bytes, and this is the one at 25, 25. In a picture 100 wide that is pixel
  // 2525, which starts at byte 10100. The picture must be at least 26 pixels in both directions.
  const [red, green, blue] = data.subarray(4 * (25 * width + 25));
  return { size: `${width} × ${height}`, colour: `${red} ${green} ${blue}` };
}
