import type { CanvasServerState } from '../../common/canvas/server-state.ts';
import type { EventWindow } from '../../common/desktop/desktop-shell.ts';
import { readPlatformsManifest } from '../layout/platforms-manifest.ts';
import { mayRunPrograms } from '../permissions/approved-commands.ts';
import { previewEnvironment } from '../permissions/previews.ts';
import { followTokenModes } from '../platforms/preview-modes.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { spawnNode } from '../process/spawn-utils.ts';
import { getProjectRoot } from '../settings/settings-store.ts';
import { CanvasServer } from './canvas-server.ts';

let opened: CanvasServer | null = null;

/** For whoever has opened a project: the canvas of the one before has no use any more. */
export async function leaveOtherCanvases(projectRoot: string): Promise<void> {
  await opened?.leaveOthers(projectRoot);
}

/** Once it needs more than is installed, which it then offers to install. */
export async function renewCanvas(): Promise<void> {
  await opened?.renew();
}

/** The canvas of the studio's window. */
export function openCanvasServer(window: EventWindow): CanvasServer {
  const server = new CanvasServer({
    spawnNode: (script, args, cwd, projectRoot) =>
      spawnNode([script, ...args], {
        cwd,
        env: previewEnvironment(projectRoot, { ...process.env, FORCE_COLOR: '0' }),
        stdio: ['ignore', 'pipe', 'pipe'],
      }),
    mayRunPrograms,
    onChange: (state) => window.send('canvas', state),
  });
  closeAtQuit(() => server.close());
  opened = server;
  return server;
}

/** Serves the active platform of the open project. */
export async function startActiveCanvas(server: CanvasServer): Promise<CanvasServerState> {
  return server.start(...(await platformToShow()));
}

/** The open project and its active platform, whose preview offers the token modes of now. */
export async function platformToShow(): Promise<[projectRoot: string, platformId: string]> {
  const projectRoot = await getProjectRoot();
  await followTokenModes(projectRoot);
  const { active } = await readPlatformsManifest(projectRoot);
  return [projectRoot, active];
}
