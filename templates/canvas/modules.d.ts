/** For the compiler only: what the library's own Vite puts into the canvas page. */

declare module '$corvalen-canvas/framework' {
  type Composed = import('./src/adapter.ts').ComposedStory;
  export function setProjectAnnotations(annotations: unknown[]): import('./src/adapter.ts').ProjectAnnotations;
  export function composeStories(module: Record<string, unknown>, annotations: object): Record<string, Composed>;
}

declare module '$corvalen-canvas/descriptions' {
  export const argTypesEnhancers: unknown[];
  export const parameters: object | undefined;
}

declare module '$corvalen-canvas/axe' {
  /** Null in a library without axe-core. */
  const checker: typeof import('axe-core') | null;
  export default checker;
}

/** Set by the canvas's Vite configuration. */
declare const CORVALEN_COUNTS_NAMES: boolean;
