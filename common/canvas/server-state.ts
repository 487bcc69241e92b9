/** The server that shows a library's stories on the canvas, as the screens follow it. */
export interface CanvasServerState {
  /** "unsupported": the platform's framework has no canvas. */
  status: 'stopped' | 'starting' | 'running' | 'error' | 'unsupported';
  /** What is served or was attempted; null when stopped. */
  platformId: string | null;
  /** Where the canvas page is, without a path. Stays when a running server ends by itself. */
  url: string | null;
  /** The sentence to show for "error" and "unsupported". */
  reason: string | null;
  /** Nothing can start before the library's packages are installed. */
  lacksPackages?: boolean | undefined;
  /** The newest lines of its output. */
  logs: string[];
}
