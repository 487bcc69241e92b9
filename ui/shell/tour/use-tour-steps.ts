import { useEffectEvent, useLayoutEffect, useState } from 'react';
import type { PageId } from '../../workspace/page.ts';
import type { Rectangle } from './place-tour-card.ts';
import type { TourStep } from './tour-steps.ts';
import { followTarget } from './tour-target.ts';

export interface TourWay {
  steps: TourStep[];
  onNavigate: (page: PageId) => void;
  onClose: (isAtEnd?: boolean) => void;
}

type Direction = 1 | -1;

/** Walks through the steps, past those whose target doesn't appear. */
export function useTourSteps({ steps, onNavigate, onClose }: TourWay) {
  const [place, setPlace] = useState<{ index: number; direction: Direction }>({ index: 0, direction: 1 });
  /** Null while a target is waited for. */
  const [shown, setShown] = useState<{ index: number; target: Rectangle | null } | null>(null);

  const enter = (index: number, direction: Direction) => {
    const step = steps[index];
    if (!step) return onClose(true);
    // Together with the step, so that its target is looked up on its own page.
    if (step.page) onNavigate(step.page);
    setPlace({ index, direction });
  };
  const start = useEffectEvent(() => enter(0, 1));
  const prepare = useEffectEvent(({ index, direction }: typeof place) => {
    const selector = steps[index]?.target;
    if (!selector) return setShown({ index, target: null });
    return followTarget(selector, {
      onPlace: (target) => setShown({ index, target }),
      onWait: () => setShown(null),
      onMissing: () => enter(index + direction, direction),
    });
  });
  // Before the browser paints: where the target is there already, one step follows the other without a gap.
  useLayoutEffect(() => prepare(place), [place]);
  useLayoutEffect(() => start(), []);

  const { index } = place;
  return { shown, next: () => enter(index + 1, 1), back: () => index > 0 && enter(index - 1, -1) };
}
