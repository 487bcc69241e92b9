const HOSTNAME = 'corvalen.localhost';
/** An origin of its own, so that the interface's scripts can't reach into the menu and the dialogs. */
export const DESK_HOSTNAME = `desk.${HOSTNAME}`;

export interface PageAddresses {
  /** Where the interface's pages are, without a trailing "/". */
  origin: string;
  /** The shell's own page with the menu and the dialogs. */
  desk: string;
  /** An empty page, shown until a window has its own. */
  blank: string;
  /** Where pages connect their bridge. */
  bridge: string;
  /** Leads the fixed names to this run's port. */
  hostRules: string;
}

/**
 * The interface always has the same origin, or its storage would be lost with every new port. Only a shared
 * browser can't be told where the fixed names lead; it finds them with the port.
 */
export function pageAddresses(port: number, isShared: boolean, developmentAddress?: string): PageAddresses {
  const suffix = isShared ? `:${port}` : '';
  return {
    origin: developmentAddress ? new URL(developmentAddress).origin : `http://${HOSTNAME}${suffix}`,
    desk: `http://${DESK_HOSTNAME}${suffix}/desk.html`,
    blank: `http://${DESK_HOSTNAME}${suffix}/blank.html`,
    bridge: developmentAddress ? `ws://127.0.0.1:${port}` : `ws://${HOSTNAME}${suffix}`,
    hostRules: `--host-resolver-rules=MAP *${HOSTNAME}:80 127.0.0.1:${port}`,
  };
}

export function isOwnAddress(address: string): boolean {
  return new URL(address).hostname.endsWith(HOSTNAME);
}
