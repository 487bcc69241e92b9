import { rm } from 'node:fs/promises';
import { onTestFinished } from 'vitest';
import type { CanvasServerState } from '../../common/canvas/server-state.ts';
import { openCanvasServer } from '../../lib/canvas/active-canvas.ts';
import type { CanvasServer } from '../../lib/canvas/canvas-server.ts';
import { freePort } from './ports.ts';
import { Project } from './project.ts';
import { GUESTS, sharedProject } from './shared-project.ts';

export interface CanvasLibrary {
  /** The library's own folder. Its packages lie further up, as in a repository of several. */
  library: Project;
  server: CanvasServer;
  start(): Promise<CanvasServerState>;
  close(): Promise<void>;
}

/** A library of the tests' own with the packages of the shared one, as a platform of that project. */
export async function canvasLibrary(id: string, files: Record<string, string | object>): Promise<CanvasLibrary> {
  const { project } = await sharedProject();
  const folder = `${GUESTS}/${id}`;
  await project.lay({
    [`platforms/${id}/platform.yml`]: {
      paths: { libraryRoot: folder },
      canvas: { baseUrl: `http://localhost:${await freePort()}` },
    },
    [`${folder}/package.json`]: { name: id, version: '1.0.0', type: 'module' },
  });
  const library = new Project(project.at(folder));
  await library.lay(files);
  const server = openCanvasServer({ send: () => {} });
  return {
    library,
    server,
    start: () => server.start(project.root, id),
    close: async () => {
      await server.close();
      await rm(library.root, { recursive: true });
    },
  };
}

/** A project that lies within the shared library, whose packages its own library then finds. Removed after the test. */
export async function projectWithCanvas(
  name: string,
  files: Record<string, string | object>,
  port?: number,
): Promise<Project> {
  const { project: shared } = await sharedProject();
  const project = new Project(shared.at(`${GUESTS}/${name}`));
  onTestFinished(() => rm(project.root, { recursive: true, force: true }));
  await project.lay({
    'platforms/platforms.json': { active: 'react', platforms: ['react'] },
    'platforms/react/platform.yml': {
      paths: { libraryRoot: 'library' },
      canvas: { baseUrl: `http://localhost:${port ?? (await freePort())}` },
      features: { disabled: ['token-management'] },
    },
    'library/package.json': { name, version: '1.0.0', type: 'module' },
    ...files,
  });
  return project;
}
