import type { AgentStreamFrame } from '../agent/agent-stream.ts';
import type { CanvasServerState } from '../canvas/server-state.ts';
import type { StorybookEvent } from '../canvas/storybook.ts';
import type { FigmaPluginEvent } from '../extensions/figma.ts';
import type { PlatformJobEvent } from '../platforms/platform-job.ts';
import type { ProgramsState } from '../project/project-scripts.ts';
import type { CopyProgress } from '../sync/branches.ts';
import type { RealtimeEvent } from '../sync/realtime.ts';
import type { MenuEvent } from './menu-event.ts';
import type { UpdaterEvent } from './updates.ts';

/** The event streams from the services to the page, by name, with what each carries. */
export interface Streams {
  [run: `agent:${string}`]: AgentStreamFrame;
  [job: `platform-job:${string}`]: PlatformJobEvent;
  storybook: StorybookEvent;
  canvas: CanvasServerState;
  updater: UpdaterEvent;
  menu: MenuEvent;
  programs: ProgramsState;
  /** What the installer of the test browser says, in pieces of any length. */
  'browser-install': string;
  /** The Figma plugin came, went, or has something else selected. */
  figma: FigmaPluginEvent;
  realtime: RealtimeEvent;
  'copy-progress': CopyProgress;
}
export type StreamName = keyof Streams;

export type Listener<Payload> = (payload: Payload) => void;
export type Unsubscribe = () => void;

/** What the desktop shell puts into the interface's page, as `window.loomDesk`, before the page's first script. */
export interface BridgeObject {
  readonly isDesktop: true;
  /** As Node names it: "darwin", "win32", "linux". */
  readonly platform: string;
  invoke(name: string, ...argumentList: unknown[]): Promise<unknown>;
  /** Answers a function that removes exactly this listener. */
  onStream<Name extends StreamName>(stream: Name, listener: Listener<Streams[Name]>): Unsubscribe;
  onPlatformJobEvent(jobId: string, listener: Listener<PlatformJobEvent>): Unsubscribe;
  selectDirectory(options?: { title?: string; buttonLabel?: string }): Promise<string | null>;
  onStorybookEvent(listener: Listener<StorybookEvent>): Unsubscribe;
  onCanvasEvent(listener: Listener<Streams['canvas']>): Unsubscribe;
  onUpdaterEvent(listener: Listener<UpdaterEvent>): Unsubscribe;
  onMenuEvent(listener: Listener<MenuEvent>): Unsubscribe;
}
