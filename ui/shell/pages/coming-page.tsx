import { EmptyState, type IconComponent } from '../../kit/kit.ts';
import type { PageId } from '../flows/page.ts';
import { pageIcons } from '../header/page-icons.ts';

/** Stands in for a page whose screen isn't part of this build. */
const pages: Record<PageId, { title: string; sentence: string; icon: IconComponent }> = {
  components: {
    title: 'Components',
    sentence: 'This is where you will build your components, see them live and change them by asking.',
    icon: pageIcons.components,
  },
  tokens: {
    title: 'Tokens',
    sentence: 'This is where you will edit the colours, type, spacing and other tokens of each brand.',
    icon: pageIcons.tokens,
  },
  guidance: {
    title: 'Guidance',
    sentence: 'This is where you will write down how your design system is meant to be used.',
    icon: pageIcons.guidance,
  },
  matrix: {
    title: 'Conformance',
    sentence: 'This is where you will see how well each component follows its spec, platform by platform.',
    icon: pageIcons.matrix,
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
  settings: {
    title: 'Settings',
    sentence: 'This is where you will choose your account, your AI provider and how the studio works.',
    icon: pageIcons.settings,
  },
};

export function ComingPage({ id }: { id: PageId }) {
  const { title, sentence, icon } = pages[id];
  return <EmptyState className="app__coming" title={title} description={sentence} icon={icon} headingLevel="h1" />;
}
