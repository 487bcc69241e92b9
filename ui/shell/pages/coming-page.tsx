import { EmptyState } from '../../kit/kit.ts';
import { pageIcons } from '../header/page-icons.ts';

/** Stands in for a page whose screen isn't part of this build. */
const pages = {
  guidance: {
    title: 'Guidance',
    sentence: 'This is where you will write down how your design system is meant to be used.',
    icon: pageIcons.guidance,
  },
  releases: {
    title: 'Releases',
    sentence: 'This is where you will review your team’s changes and publish your libraries.',
    icon: pageIcons.releases,
  },
  'work-orders': {
    title: 'Work Orders',
    sentence: 'This is where you will keep requests together with everything that was done for them.',
    icon: pageIcons['work-orders'],
  },
};

export function ComingPage({ id }: { id: keyof typeof pages }) {
  const { title, sentence, icon } = pages[id];
  return <EmptyState className="app__coming" title={title} description={sentence} icon={icon} headingLevel="h1" />;
}
