/*
 * Passes the updater's events on to the page and counts some of them as product events. Without an
 * updater no event is wired, a check answers 'not-packaged' and an installation does nothing.
 */
import type { ProductEventName } from '../common/account/product-metrics-types.ts';
import { updater } from '../common/contract/updater.ts';
import type { UpdaterEvent } from '../common/desktop/updates.ts';
import { trackProductEvent } from '../lib/diagnostics/product-metrics.ts';
import { applicationUpdater, updateSource } from '../lib/updates/application-updater.ts';
import { type Desktop, serve } from './serve.ts';

/**
 * An event type that isn't listed here still reaches the page but isn't counted.
 */
const USAGE_EVENTS: Partial<Record<UpdaterEvent['type'], ProductEventName>> = {
  available: 'update_available',
  downloaded: 'update_downloaded',
  error: 'update_failed',
};

export const registerUpdaterHandlers = ({ shell, window }: Desktop) => {
  const updates = applicationUpdater();
  if (updates) {
    // Set before the handlers are returned, so a check that the page asks for finds its listener
    // in place.
    updates.onEvent = (event) => {
      const name = USAGE_EVENTS[event.type];
      if (name) trackProductEvent(name, { workflow: 'update' });
      window.send('updater', event);
    };
  }
  return serve(updater, {
    requestUpdateCheck: async () => {
      if (!updates) return { ok: false, reason: 'not-packaged' };
      try {
        return { ok: true, updateInfo: await updates.check() };
      } catch (error) {
        // A failed check is a reply and not a rejection, so the page gets a reason along with the
        // message.
        return { ok: false, reason: 'error', message: (error as Error).message };
      }
    },
    installUpdate: () => {
      // The application quits with its last window.
      if (updates?.restartAfterQuit()) void window.close();
    },
    getCurrentVersion: () => shell.version,
    getUpdateSource: updateSource,
  });
};
