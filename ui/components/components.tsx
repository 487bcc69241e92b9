/** The screens around the library's components. */
export { saveSpec, useSpecSaveError } from './spec/spec-saving.ts';
export { SpecView, type SpecViewProps } from './spec/spec-view.tsx';
