import { lazily } from '../../store/lazily.tsx';

/** What the canvas adds to the next request, wherever one is written. */
export const CanvasContextChips = lazily(async () => (await import('../../canvas/context-bar.tsx')).CanvasContextChips);
