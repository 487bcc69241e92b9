/** The screens around the library's components. */
export type { LibrarySelection } from './library/library-lines.ts';
export { LibrarySidebar, type LibrarySidebarProps } from './library/library-sidebar.tsx';
export {
  ComponentMatrix,
  type ComponentMatrixProps,
  type PlatformRendering,
  type PortRequest,
} from './matrix/component-matrix.tsx';
export { buildPortPrompt, type PortPromptResult } from './port/port-prompt.ts';
export { isSpecSaved, saveSpec, useSpecSaveError } from './spec/spec-saving.ts';
export { SpecView, type SpecViewProps } from './spec/spec-view.tsx';
