import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';
import { keepFocusInPlace } from './lost-focus.ts';

/**
 * For browser tests: puts an element on the page until the test ends, and throws what its members throw.
 * A second call of `render` updates it.
 */
export function mount(element: ReactNode) {
  const host = document.createElement('div');
  document.body.append(host);
  const thrown: unknown[] = [];
  onTestFinished(keepFocusInPlace());
  const root = createRoot(host, { onUncaughtError: (error) => thrown.push(error) });
  const render = (next: ReactNode) => {
    flushSync(() => root.render(next));
    if (thrown.length > 0) throw thrown.pop();
  };
  onTestFinished(() => {
    flushSync(() => root.unmount());
    host.remove();
  });
  render(element);
  return { host, render };
}
