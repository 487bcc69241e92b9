import { conventionText, type PlatformConventions } from '../platforms/platform-conventions.ts';

/** What the canvas can render. The stories of others are shown by the library's own Storybook. */
const CANVAS_FRAMEWORKS = ['react'] as const;
export type CanvasFramework = (typeof CANVAS_FRAMEWORKS)[number];

export function canvasFramework(conventions: PlatformConventions): string {
  return conventionText(conventions, 'framework')?.trim() ?? 'react';
}

export const isCanvasFramework = (framework: string): framework is CanvasFramework =>
  (CANVAS_FRAMEWORKS as readonly string[]).includes(framework);
