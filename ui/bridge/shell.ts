import type { BridgeObject } from '../../common/desktop/bridge-object.ts';

declare global {
  var loomDesk: BridgeObject | undefined;
}

/** Whether the page runs inside the desktop application rather than an ordinary browser. */
export function isDesktopShell(): boolean {
  return globalThis.loomDesk?.isDesktop === true;
}

export function getShellPlatform(): string | null {
  return globalThis.loomDesk?.platform ?? null;
}

/** How a shortcut with the system's command key is written before its other key. */
export function commandKey(): string {
  return (getShellPlatform() ?? navigator.platform).toLowerCase().match(/^(darwin|mac|ip)/) ? '⌘' : 'Ctrl+';
}

export function getBridge(): BridgeObject {
  const bridge = globalThis.loomDesk;
  if (!bridge) throw new Error('The desktop bridge is not available. Open Corvalen as a desktop app.');
  return bridge;
}
