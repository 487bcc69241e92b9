/** What the page's end of the bridge is told. */
export interface BridgeSetting {
  /** The only origin that gets the bridge. */
  origin: string;
  /** Holds the window's secret, so it must stay inside this function. */
  address: string;
  platform: string;
  allowed: string[];
  streams: { platformJobPrefix: string; storybook: string; canvas: string; updater: string; menu: string };
}
