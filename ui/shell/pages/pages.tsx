import { BookOpenText, ClipboardList, Component, Grid3x3, ListChecks, Rocket, SwatchBook } from 'lucide-react';
import type { ComponentType } from 'react';
import type { IconComponent } from '../../kit/kit.ts';
import { lazily } from '../../store/lazily.tsx';
import type { PageId } from '../../workspace/page.ts';
import type { Situation } from './situation.ts';
import { StudioPage } from './studio-page.tsx';

export interface Page {
  Screen: ComponentType<{ isShown: boolean }>;
  /** The page's tab in the header, if it has one now. */
  tab?: (now: Situation) => PageTab | false;
  /** Left out for a page that is always there. Whoever asks for one that isn't is led to the components… */
  isThere?: (now: Situation) => boolean;
  /** …or stays until it is: what decides may not be known yet. */
  isAwaited?: boolean;
  /** Stays mounted after its first visit, with whatever was being edited. */
  isKept?: boolean;
}

export interface PageTab {
  label: string;
  icon: IconComponent;
  title?: string;
  'data-tour'?: string;
  /** A dot on the icon: all is well, or something waits. */
  'data-dot'?: 'active' | 'warn';
}

/** All pages, in the order of their tabs. */
export const PAGES: Record<PageId, Page> = {
  components: {
    tab: ({ isAgentAsking }) => ({
      label: 'Components',
      icon: Component,
      ...(isAgentAsking && { 'data-dot': 'warn', title: 'The agent waits for your answer.' }),
    }),
    Screen: StudioPage,
  },
  tokens: {
    tab: ({ hasTokens, managesTokens }) =>
      hasTokens && managesTokens && { label: 'Tokens', icon: SwatchBook, 'data-tour': 'nav-tokens' },
    isThere: ({ hasTokens }) => hasTokens,
    isKept: true,
    Screen: lazily(async () => (await import('./tokens-page.tsx')).TokensPage),
  },
  guidance: {
    tab: () => ({ label: 'Guidance', icon: BookOpenText }),
    isKept: true,
    Screen: lazily(async () => {
      const { GuidancePage } = await import('../../guidance/guidance-page.tsx');
      return ({ isShown }) => <GuidancePage visible={isShown} />;
    }),
  },
  matrix: {
    tab: ({ isMultiPlatform }) =>
      isMultiPlatform ? { label: 'Matrix', icon: Grid3x3 } : { label: 'Conformance', icon: ListChecks },
    Screen: lazily(async () => (await import('./matrix-page.tsx')).MatrixPage),
  },
  releases: {
    tab: ({ isSignedIn, hasConflicts }) =>
      isSignedIn && {
        label: 'Releases',
        icon: Rocket,
        ...(hasConflicts && { 'data-dot': 'warn', title: 'You and a teammate have changed the same components.' }),
      },
    isThere: ({ isSignedIn }) => isSignedIn,
    Screen: lazily(async () => (await import('./releases-page.tsx')).ReleasesPage),
  },
  'work-orders': {
    tab: ({ hasWorkOrders, isRecording }) =>
      hasWorkOrders && { label: 'Work Orders', icon: ClipboardList, ...(isRecording && { 'data-dot': 'active' }) },
    isThere: ({ hasWorkOrders }) => hasWorkOrders,
    isAwaited: true,
    Screen: lazily(async () => (await import('./work-orders-page.tsx')).WorkOrdersPage),
  },
  settings: {
    Screen: lazily(async () => (await import('../../settings/settings-page.tsx')).SettingsPage),
  },
};
