import { useEffect } from 'react';
import type { MenuEvent } from '../../../common/menu-event.ts';
import { getBridge, isDesktopShell } from '../../bridge/shell.ts';
import { createStore } from '../../store/store.ts';

/** What the application menu can open over any page. */
export const overlays = createStore({ changelog: false, tour: false });

export function useMenuCommands(): void {
  useEffect(() => {
    if (!isDesktopShell()) return;
    return getBridge().onMenuEvent(({ type }: MenuEvent) => {
      overlays.set(type === 'show-changelog' ? { changelog: true } : { tour: true });
    });
  }, []);
}
