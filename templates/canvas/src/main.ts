import { reactAdapter } from './adapters/react.ts';
import { startCanvasRuntime } from './runtime.ts';
import * as stories from './stories.generated.ts';

const canvas = startCanvasRuntime({ adapter: reactAdapter, ...stories });

const reload = async () => {
  const changed = await import(/* @vite-ignore */ `./stories.generated.ts?t=${Date.now()}`);
  await canvas.listStories(changed);
};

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
  // An edit can break a file that was loaded before, or mend one that wasn't.
  const known = new Set<string>();
  import.meta.hot.on('vite:beforeUpdate', () => known.clear());
  import.meta.hot.on('vite:error', ({ err }) => {
    if (known.has(err.message)) return;
    known.add(err.message);
    void reload();
  });
  import.meta.hot.on('vite:afterUpdate', () => {
    if (canvas.isFaulty) void reload();
  });
}
