/*
 * Lets the desktop shell's menu drive the page: an event opens the changelog or closes it, and one
 * kind also starts the tour; outside the shell nothing is subscribed.
 */
import { useEffect } from 'react';
import { getBridge, isDesktopShell } from '../../bridge/shell.ts';
import { createStore } from '../../store/store.ts';
import { startTour } from '../../workspace/tour.ts';

export const changelog = createStore({ isOpen: false });

export function useMenuCommands(): void {
  useEffect(() => {
    if (!isDesktopShell()) return;
    return getBridge().onMenuEvent(({ type }) => {
      // The tour would lie under the changelog.
      changelog.set({ isOpen: type === 'show-changelog' });
      if (type === 'start-tour') startTour();
    });
  }, []);
}
