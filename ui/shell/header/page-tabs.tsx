/*
 * Shows a tab for each page that the present situation offers, and sets the page store when one is
 * chosen.
 */
import { useRef } from 'react';
import { Tab, Tabs } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { type PageId, page, setPage } from '../../workspace/page.ts';
import { PAGES, type PageTab } from '../pages/pages.tsx';
import { useSituation } from '../pages/situation.ts';
import { useRoomForLabels } from './room-for-labels.ts';

export function PageTabs() {
  const shown = useStore(page, (now) => now.id);
  const situation = useSituation();
  const tabs = useRef<HTMLDivElement>(null);
  // The ref must lead to the element that stands directly in the header, since the measuring
  // starts from its parent.
  const hasRoom = useRoomForLabels(tabs);
  // A page without a tab function, or whose function gives nothing for this situation, adds an
  // empty array and so drops out. The rest keep the order of PAGES.
  const offered = Object.entries(PAGES).flatMap(([id, { tab }]): [string, PageTab][] => {
    const own = tab?.(situation);
    return own ? [[id, own]] : [];
  });
  return (
    <Tabs
      ref={tabs}
      className="app__page-nav"
      aria-label="Pages"
      size="small"
      inverted
      value={shown}
      onValueChange={(id) => setPage(id as PageId)}
      collapseInactiveLabels={!hasRoom}
    >
      {offered.map(([id, { label, ...rest }]) => (
        <Tab key={id} value={id} {...rest}>
          {label}
        </Tab>
      ))}
    </Tabs>
  );
}
