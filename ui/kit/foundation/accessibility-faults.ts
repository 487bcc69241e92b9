import axe, { type RunOptions } from 'axe-core';

/**
 * For browser tests: what axe finds wrong, one text for each element. It looks at the page at rest, since halfway
 * through a fade or a change of colour the contrast is another.
 */
export async function accessibilityFaults(
  element: Element | Document = document,
  options: RunOptions = {},
): Promise<string[]> {
  await pageAtRest();
  const { violations } = await axe.run(element, { resultTypes: ['violations'], ...options });
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ target, html, failureSummary }) => `${id} at ${target}: ${html}\n${failureSummary}`),
  );
}

/** Waits for every transition and animation that comes to an end. */
async function pageAtRest(): Promise<void> {
  const moving = document
    .getAnimations()
    .filter(({ playState, effect }) => playState === 'running' && Number.isFinite(effect?.getComputedTiming().endTime));
  if (moving.length === 0) return;
  await Promise.allSettled(moving.map((animation) => animation.finished));
  await pageAtRest();
}
