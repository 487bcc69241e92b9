/**
 * Notices that packages were installed. Vite doesn't watch them, and the manifest often changes long before: git brings it,
 * and the installation comes later. Stories that only lacked a package would fail until the next edit.
 */
import { existsSync, unwatchFile, watchFile } from 'node:fs';
import { dirname, join } from 'node:path';

/** What npm, pnpm and Yarn write when they are done. */
const MARKS = ['.package-lock.json', '.modules.yaml', '.yarn-state.yml', '.yarn-integrity'];
const INTERVAL_MS = 1500;

/**
 * @param {{ dsLibDir: string }} options
 * @returns {import('vite').Plugin}
 */
export function installedPackagesPlugin({ dsLibDir }) {
  let stop = () => {};
  return {
    name: 'corvalen-canvas:installed-packages',
    configureServer({ ws }) {
      stop();
      const tell = () => ws.send('corvalen-canvas:installed', {});
      const marks = packageFolders(dsLibDir).flatMap((folder) => MARKS.map((name) => join(folder, name)));
      for (const mark of marks) watchFile(mark, { interval: INTERVAL_MS, persistent: false }, tell);
      stop = () => {
        for (const mark of marks) unwatchFile(mark, tell);
      };
    },
    closeBundle: () => stop(),
  };
}

/**
 * The library's own, which may be yet to come, and those of the workspaces around it.
 * @param {string} library
 */
function packageFolders(library) {
  const found = [join(library, 'node_modules')];
  for (let folder = dirname(library); folder !== dirname(folder); folder = dirname(folder)) {
    const packages = join(folder, 'node_modules');
    if (existsSync(packages)) found.push(packages);
  }
  return found;
}
