/** The names of the event streams from the services to the page. */
export const streamNames = {
  agentRun: (streamId: string) => `agent:${streamId}`,
  platformJob: (jobId: string) => `platform-job:${jobId}`,
  storybook: 'storybook',
  canvas: 'canvas',
  figmaPlugin: 'figma-plugin',
  realtime: 'realtime',
  updater: 'updater',
  browserInstall: 'browser-install',
  menu: 'menu',
} as const;

export type Listener<Payload = unknown> = (payload: Payload) => void;
export type Unsubscribe = () => void;

/** What the desktop shell puts into the interface's page, as `window.loomDesk`, before the page's first script. */
export interface BridgeObject {
  readonly isDesktop: true;
  /** As Node names it: "darwin", "win32", "linux". */
  readonly platform: string;
  invoke(name: string, ...argumentList: unknown[]): Promise<unknown>;
  /** Answers a function that removes exactly this listener. */
  onStream(stream: string, listener: Listener<never>): Unsubscribe;
  onPlatformJobEvent(jobId: string, listener: Listener<never>): Unsubscribe;
  selectDirectory(options?: { title?: string; buttonLabel?: string }): Promise<string | null>;
  onStorybookEvent(listener: Listener<never>): Unsubscribe;
  onCanvasEvent(listener: Listener<never>): Unsubscribe;
  onUpdaterEvent(listener: Listener<never>): Unsubscribe;
  onMenuEvent(listener: Listener<never>): Unsubscribe;
}
