/*
 * Draws one tab for each available panel, in the arrangement's order. It keeps no state: the
 * arrangement says what is pinned or docked, and a press only passes the panel's id up, leaving it
 * to the caller to open or close anything. The tab ids are exported so that the focus can return
 * to a tab when its dock closes.
 */
import { Fragment } from 'react';
import { Badge } from '../../kit/kit.ts';
import type { Arrangement, PanelStates } from '../layout/arrangement.ts';
import { STUDIO_PANELS, type StudioPanelId } from '../panels.ts';
import { Rail, RailButton, RailSeparator } from '../rail.tsx';

const LARGEST_BADGE = 99;

interface PanelRailProps {
  arrangement: Arrangement;
  panels: PanelStates;
  isAgentRunning: boolean;
  onPress: (id: StudioPanelId) => void;
}

/**
 * A badge of 0 becomes null through `||`, so the tab shows no number. The separator belongs to the
 * agent's tab and is absent when that tab is.
 */
export function PanelRail({ arrangement, panels, isAgentRunning, onPress }: PanelRailProps) {
  return (
    <Rail className="studio__panel-rail" aria-label="Panels" data-tour="panel-rail">
      {arrangement.available.map((id) => (
        <Fragment key={id}>
          {id === 'agent' && <RailSeparator />}
          <PanelTab
            id={id}
            badge={panels[id].badge || null}
            isPinned={arrangement.pinned.includes(id)}
            isDocked={arrangement.docked === id}
            isBusy={id === 'agent' && isAgentRunning}
            onPress={() => onPress(id)}
          />
        </Fragment>
      ))}
    </Rail>
  );
}

export const panelTabId = (id: StudioPanelId) => `studio-tab-${id}`;

interface PanelTabProps {
  id: StudioPanelId;
  badge: number | null;
  isPinned: boolean;
  isDocked: boolean;
  isBusy: boolean;
  onPress: () => void;
}

/**
 * With a badge of 120 the tab shows "99+" while its accessible label says "(120)"; 99 is still
 * shown as it is.
 */
function PanelTab({ id, badge, isPinned, isDocked, isBusy, onPress }: PanelTabProps) {
  const { label, icon, hint } = STUDIO_PANELS[id];
  // Dropping the false entries keeps them from becoming class names below.
  const modifiers = [isPinned && 'pinned', isBusy && 'busy'].filter(Boolean);
  return (
    <RailButton
      icon={icon}
      className={modifiers.map((modifier) => `studio-rail__button--${modifier}`).join(' ')}
      pressed={isPinned || isDocked}
      aria-label={`${label}${badge === null ? '' : ` (${badge})`}${isPinned ? ', pinned' : ''}`}
      title={`${label}: ${hint}${isPinned ? ' · pinned beside the canvas' : ''}`}
      id={panelTabId(id)}
      data-tour={`panel-${id}`}
      onClick={onPress}
    >
      {badge !== null && (
        <Badge className="studio-rail__badge" size="xx-small">
          {badge > LARGEST_BADGE ? `${LARGEST_BADGE}+` : badge}
        </Badge>
      )}
    </RailButton>
  );
}
