/*
 * Renders one status bar button out of three stores: the background sync, the current branch and
 * the open conflicts. The sync state is turned into reasons, and `chipOf` gives the one to show,
 * if there is one. A reason that holds up the sync takes the place of the branch; a lesser one
 * stands beside it as a remark, followed by the conflict count or, without conflicts, the live
 * dot.
 */
import './cloud-chip.css';
import { Cloud, CloudAlert, CloudOff, Pause } from 'lucide-react';
import type { ReasonKind } from '../../common/sync/reasons.ts';
import { branches } from '../branches/branches.ts';
import { Icon, type IconComponent } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { setPage } from '../workspace/page.ts';
import { type BackgroundSync, backgroundSync, isLive } from './background-sync.ts';
import { cloudSync } from './cloud-sync.ts';
import { chipOf, reasonsOf } from './reasons.ts';

export interface CloudSyncChipProps {
  /** Stands first, where the chip has to be told from others. */
  label?: string | undefined;
}

/** How the project stands with the cloud. A press leads to the page that says more. */
export function CloudSyncChip({ label }: CloudSyncChipProps) {
  const state = useStore(backgroundSync, (now) => now);
  const branch = useStore(branches, (now) => now.current);
  const conflictCount = useStore(cloudSync, (now) => now.conflicts.length);
  const reason = chipOf(reasonsOf(state), branch);
  // Decides between the two layouts: when this is set, the icon, the text and the title come from
  // the reason, and branch, remark and conflicts aren't shown.
  const held = reason?.isHoldingUp ? reason : null;
  // The note on the first sync is the last resort: a reason goes before it, and one finished sync
  // ends it.
  const remark = reason ?? (state.lastSummary ? null : FIRST);
  return (
    <button
      type="button"
      className={`app-status-bar__chip cloud-chip ${held?.isFine === false ? 'cloud-chip--held' : ''}`.trim()}
      title={held?.title ?? branchTitle(state, branch, conflictCount, remark?.title)}
      onClick={() => setPage('releases')}
    >
      <Icon icon={held ? (ICONS[held.kind] ?? CloudAlert) : state.error === null ? Cloud : CloudOff} size="small" />
      {label && (
        <>
          <strong>{label}</strong>{' '}
        </>
      )}
      {held ? (
        <span>{held.text}</span>
      ) : (
        <>
          <span className="app-status-bar__branch">{branch}</span>
          {remark && <span className="cloud-chip__remark">{remark.text}</span>}
          {conflictCount > 0 && <span className="cloud-chip__conflicts">{conflictCount}</span>}
          {conflictCount === 0 && isLive(state) && <span className="cloud-chip__live" role="img" aria-label="Live" />}
        </>
      )}
    </button>
  );
}
CloudSyncChip.displayName = 'CloudSyncChip';

/**
 * Asked only for reasons that hold up the sync. A kind without an entry gets `CloudAlert`.
 */
const ICONS: Partial<Record<ReasonKind, IconComponent>> = {
  paused: Pause,
  'git-at-work': Pause,
  'other-library': Pause,
  'invalid-spec': Pause,
  'not-in-cloud': CloudOff,
};
const FIRST = { text: 'Syncing…', title: 'The first sync is under way.' };

/**
 * Conflicts displace the live note: three give "On main — 3 conflicts need resolving.", none gives
 * "On branch main", with the live note if it applies. A remark follows after a blank line.
 */
function branchTitle(state: BackgroundSync, branch: string, conflictCount: number, remark?: string): string {
  const conflicts = conflictCount === 1 ? '1 conflict needs' : `${conflictCount} conflicts need`;
  const standing =
    conflictCount > 0
      ? `On ${branch} — ${conflicts} resolving. Open Releases.`
      : `On branch ${branch}${isLive(state) ? ' — live sync connected' : ''}. Open Releases.`;
  return remark ? `${standing}\n\n${remark}` : standing;
}
