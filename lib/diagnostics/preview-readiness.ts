/*
 * Polls a window's frames until a Storybook preview on this machine shows something, reports an
 * error, or runs out of attempts. The address is first reduced to an origin; frames matching it
 * are then asked, by a script evaluated inside them, what the page displays. A symbol stored for
 * each window lets a later call end an earlier one as cancelled. Ready, failed and timeout are
 * also recorded as usage events, while unavailable and cancelled leave none.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { PreviewOutcome } from '../../common/contract/preview-readiness.ts';
import type { ShellFrame, ShellWindow } from '../../common/desktop/desktop-shell.ts';
import { trackProductEvent } from './product-metrics.ts';

/**
 * The pauses alone add up to 30 × 500 ms = 15 seconds; a matching frame that doesn't answer adds
 * up to another second to each attempt.
 */
const ATTEMPTS = 30;
const BETWEEN_ATTEMPTS_MS = 500;
const PROBE_LIMIT_MS = 1000;
const LOCAL_HOSTS = ['localhost', '127.0.0.1', '[::1]'];

/** Reads the preview page as Storybook marks it. */
const READINESS_PROBE = `(() => {
  const { classList } = document.body;
  const isFilled = (element) => !!element && element.childElementCount > 0;
  const failed = classList.contains('sb-show-errordisplay') || classList.contains('sb-show-nopreview');
  const docs = [...document.querySelectorAll('.docs-story')];
  const shown =
    isFilled(document.getElementById('storybook-root')) ||
    docs.some((story) => isFilled(story.querySelector('[id^="story--"]')));
  return { failed, ready: !failed && classList.contains('sb-show-main') && shown };
})()`;

/** The latest observation of each window; an older one gives way. */
const latest = new WeakMap<ShellWindow, symbol>();

/** Watches the Storybook preview in a window until something is shown there, or visibly failed. */
export async function observePreview(window: ShellWindow, address: unknown): Promise<PreviewOutcome> {
  const origin = localOrigin(address);
  if (origin === null) return 'unavailable';
  const observation = Symbol('observation');
  latest.set(window, observation);
  const isCurrent = () => !window.isClosed && latest.get(window) === observation;
  const start = Date.now();
  const end = (outcome: 'ready' | 'failed' | 'timeout') => {
    const name = outcome === 'ready' ? 'preview_succeeded' : 'preview_failed';
    trackProductEvent(name, { workflow: 'preview', durationMs: Date.now() - start });
    return outcome;
  };

  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    if (!isCurrent()) return 'cancelled';
    for (const frame of window.frames().filter(({ url }) => isPreview(url, origin))) {
      const { ready, failed } = await probe(frame);
      // The probe may have taken a second, in which the window can close or a newer call take
      // over, so its answer no longer counts.
      if (!isCurrent()) return 'cancelled';
      if (ready) return end('ready');
      if (failed) return end('failed');
    }
    await wait(BETWEEN_ATTEMPTS_MS);
  }
  return end('timeout');
}

function localOrigin(address: unknown): string | null {
  const url = typeof address === 'string' ? URL.parse(address) : null;
  return url?.protocol === 'http:' && LOCAL_HOSTS.includes(url.hostname) ? url.origin : null;
}

function isPreview(url: string, origin: string): boolean {
  const address = URL.parse(url);
  return address?.origin === origin && address.pathname === '/iframe.html';
}

async function probe(frame: ShellFrame): Promise<{ ready: boolean; failed: boolean }> {
  const unclear = { ready: false, failed: false };
  // A frame that is on its way to another page can't be asked.
  const probed = frame.evaluate<typeof unclear>(READINESS_PROBE).catch(() => unclear);
  return Promise.race([probed, wait(PROBE_LIMIT_MS, unclear, { ref: false })]);
}
