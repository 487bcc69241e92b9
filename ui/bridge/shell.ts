import type { BridgeObject } from '../../common/bridge-object.ts';

declare global {
  interface Window {
    loomDesk?: BridgeObject;
  }
}

/** Whether the page runs inside the desktop application rather than an ordinary browser. */
export function isDesktopShell(): boolean {
  return globalThis.window?.loomDesk?.isDesktop === true;
}

export function getShellPlatform(): string | null {
  return globalThis.window?.loomDesk?.platform ?? null;
}

export function getBridge(): BridgeObject {
  const bridge = globalThis.window?.loomDesk;
  if (!bridge) throw new Error('The desktop bridge is not available. Open Corvalen as a desktop app.');
  return bridge;
}
