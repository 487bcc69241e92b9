import { reactAdapter } from './adapters/react.ts';
import { type FileChange, tryAgain, tryChanged } from './endless-files.ts';
import { startCanvasRuntime } from './runtime.ts';
import * as stories from './stories.generated.ts';

declare global {
  /** What has changed since the server started. */
  var corvalenFiles: { startedAt: number; changes: FileChange[] };
}

const storyFiles = () => stories.files.map(({ importPath }) => importPath);
tryChanged(corvalenFiles, storyFiles());
const canvas = startCanvasRuntime({ adapter: reactAdapter, ...stories });
canvas.tellChanged({ at: corvalenFiles.startedAt, importPaths: [], isForAll: true });
corvalenFiles.changes.forEach(canvas.tellChanged);

const storiesNow = () => import(/* @vite-ignore */ `./stories.generated.ts?t=${Date.now()}`);

/** Vite starts anew when its settings change. Its own way back needs a worker that a frame doesn't always get. */
const comeBack = async () => {
  const isThere = () =>
    fetch(location.href).then(
      ({ ok }) => ok,
      () => false,
    );
  do await new Promise((resolve) => setTimeout(resolve, 1000));
  while (!(await isThere()));
  location.reload();
};

if (import.meta.hot) {
  import.meta.hot.on('vite:ws:disconnect', comeBack);
  import.meta.hot.accept('./stories.generated.ts', (changed) => {
    if (changed) void canvas.listStories(changed as unknown as typeof stories);
  });
  import.meta.hot.on('corvalen-canvas:changed', (change: FileChange) => {
    canvas.tellChanged(change);
    // A page that does without a story file hears of it in no other way.
    if (tryAgain(change, storyFiles())) void storiesNow().then(canvas.listStories);
  });
  // An edit can break a file that was loaded before, or mend one that wasn't.
  const known = new Set<string>();
  import.meta.hot.on('vite:beforeUpdate', () => {
    known.clear();
    canvas.evaluate(1);
  });
  import.meta.hot.on('vite:error', ({ err }) => {
    if (known.has(err.message)) return;
    known.add(err.message);
    // One that still fails is told again after the edit of any other file, which is no news.
    void storiesNow().then(canvas.lookAgain);
  });
  // Most edits have nothing to do with a file that fails, and the story on the canvas stays as it is.
  import.meta.hot.on('vite:afterUpdate', () => {
    canvas.evaluate(-1);
    if (canvas.isFaulty) void storiesNow().then(canvas.lookAgain);
  });
}
