import { Grid3x3 } from 'lucide-react';
import { useRef } from 'react';
import { conventionValue } from '../../../common/platform-conventions.ts';
import { Tab, Tabs } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { type PageId, page, setPage } from '../../workspace/page.ts';
import { platforms } from '../../workspace/platforms.ts';
import { project } from '../../workspace/project.ts';
import { isSignedIn, settings } from '../../workspace/settings.ts';
import { pageIcons } from './page-icons.ts';
import { useRoomForLabels } from './room-for-labels.ts';

export function PageTabs() {
  const shown = useStore(page, (now) => now.id);
  const signedIn = useStore(settings, isSignedIn);
  const hasWorkOrders = useStore(settings, (now) => now.workOrdersEnabled);
  const hasTokens = useStore(project, (now) => now.hasTokens);
  const conventions = useStore(platforms, (now) => now.conventions);
  const isMultiPlatform = useStore(platforms, (now) => now.enabled.length > 1);
  const tabs = useRef<HTMLDivElement>(null);
  const hasRoom = useRoomForLabels(tabs);
  const disabled = conventionValue(conventions, 'features', 'disabled');
  const managesTokens = !(Array.isArray(disabled) && disabled.includes('token-management'));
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
      <Tab value="components" icon={pageIcons.components}>
        Components
      </Tab>
      {hasTokens && managesTokens && (
        <Tab value="tokens" icon={pageIcons.tokens} data-tour="nav-tokens">
          Tokens
        </Tab>
      )}
      <Tab value="guidance" icon={pageIcons.guidance}>
        Guidance
      </Tab>
      <Tab value="matrix" icon={isMultiPlatform ? Grid3x3 : pageIcons.matrix}>
        {isMultiPlatform ? 'Matrix' : 'Conformance'}
      </Tab>
      {signedIn && (
        <Tab value="releases" icon={pageIcons.releases}>
          Releases
        </Tab>
      )}
      {hasWorkOrders && (
        <Tab value="work-orders" icon={pageIcons['work-orders']}>
          Work Orders
        </Tab>
      )}
    </Tabs>
  );
}
