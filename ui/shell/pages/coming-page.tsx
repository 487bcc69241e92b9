import { EmptyState, type EmptyStateProps } from '../../kit/kit.ts';

/** Stands in for a page whose screen isn't part of this build. */
export const comingPage = (text: Pick<EmptyStateProps, 'title' | 'description' | 'icon'>) => () => (
  <EmptyState {...text} className="app__coming" headingLevel="h1" />
);
