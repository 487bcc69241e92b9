import './cloud-chip.css';
import { Cloud, CloudAlert, CloudOff, Pause } from 'lucide-react';
import { branches } from '../branches/branches.ts';
import { Icon, type IconComponent } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { setPage } from '../workspace/page.ts';
import { type BackgroundSync, backgroundSync, isHeldBack } from './background-sync.ts';
import { cloudSync } from './cloud-sync.ts';

export interface CloudSyncChipProps {
  /** Stands first, where the chip has to be told from others. */
  label?: string | undefined;
}

/** How the project stands with the cloud. A press leads to the page that says more. */
export function CloudSyncChip({ label }: CloudSyncChipProps) {
  const state = useStore(backgroundSync, (now) => now);
  const branch = useStore(branches, (now) => now.current);
  const conflictCount = useStore(cloudSync, (now) => now.conflicts.length);
  const held = heldUp(state);
  return (
    <button
      type="button"
      className={`app-status-bar__chip cloud-chip ${held?.isFine === false ? 'cloud-chip--held' : ''}`.trim()}
      title={held?.title ?? branchTitle(state, branch, conflictCount)}
      onClick={() => setPage('releases')}
    >
      <Icon icon={held?.icon ?? (state.error === null ? Cloud : CloudOff)} size="small" />
      {label && (
        <>
          <strong>{label}</strong>{' '}
        </>
      )}
      {held ? <span>{held.text}</span> : <Branch state={state} name={branch} conflictCount={conflictCount} />}
    </button>
  );
}
CloudSyncChip.displayName = 'CloudSyncChip';

interface BranchProps {
  state: BackgroundSync;
  name: string;
  conflictCount: number;
}

function Branch({ state, name, conflictCount }: BranchProps) {
  const remark = remarkOn(state, name);
  return (
    <>
      <span className="app-status-bar__branch">{name}</span>
      {remark && <span className="cloud-chip__remark">{remark.text}</span>}
      {conflictCount > 0 && <span className="cloud-chip__conflicts">{conflictCount}</span>}
      {conflictCount === 0 && isLive(state) && <span className="cloud-chip__live" role="img" aria-label="Live" />}
    </>
  );
}

interface Held {
  text: string;
  title: string;
  icon: IconComponent;
  /** Nobody has to do anything about it. */
  isFine: boolean;
}

/** Why nothing is sent, or not everything, until somebody does something about it. */
function heldUp({ obstacle, error, lastSummary }: BackgroundSync): Held | null {
  const { skipped, invalidSpecs = [] } = lastSummary?.components ?? {};
  const title = error ?? '';
  if (obstacle === 'paused') return { text: 'Sync paused', title, icon: Pause, isFine: false };
  if (skipped) {
    const { platform, indexedPlatform } = skipped;
    return {
      text: 'Sync paused',
      title: `Component sync is paused. This project's synced history belongs to the "${indexedPlatform}" library, but "${platform}" is active, so changes here are not being pushed. Switch back to ${indexedPlatform} to resume.`,
      icon: Pause,
      isFine: false,
    };
  }
  if (obstacle === 'not-in-cloud') return { text: 'Not in the cloud', title, icon: CloudOff, isFine: true };
  if (obstacle === 'no-project') return { text: 'Not in this team’s cloud', title, icon: CloudAlert, isFine: false };
  if (obstacle === 'session-ended') return { text: 'Signed out', title, icon: CloudAlert, isFine: false };
  if (invalidSpecs.length === 0) return null;
  const names = invalidSpecs.map(({ name }) => name).join(', ');
  const messages = invalidSpecs.map(({ message }) => message);
  return {
    text: invalidSpecs.length === 1 ? '1 invalid spec' : `${invalidSpecs.length} invalid specs`,
    title: [`Not pushed until the spec YAML is fixed: ${names}.`, ...messages].join('\n\n'),
    icon: Pause,
    isFine: false,
  };
}

/** What keeps the branch's name from saying that all is well. */
function remarkOn(
  { obstacle, error, lastSummary }: BackgroundSync,
  branch: string,
): { text: string; title: string } | null {
  if (error !== null) {
    return obstacle === 'unreachable'
      ? { text: 'Offline', title: 'Your changes stay on this computer until the cloud can be reached.' }
      : { text: 'Not synced', title: error };
  }
  if (!lastSummary) return { text: 'Syncing…', title: 'The first sync is under way.' };
  if (isHeldBack(lastSummary)) {
    const title = `“${branch}” doesn’t take changes directly, so yours wait on this computer. Create a branch for them.`;
    return { text: 'Needs a branch', title };
  }
  const { tokens, components, snapshotFailure } = lastSummary;
  const unsent = [
    ...(tokens.failures ?? []),
    ...(components.leftOut ?? []).map(({ message }) => message),
    ...(snapshotFailure ? [`New copies of this project don’t start from its latest files. ${snapshotFailure}`] : []),
  ];
  return unsent.length === 0 ? null : { text: 'Not all synced', title: unsent.join('\n\n') };
}

const isLive = ({ realtimeStatus, error }: BackgroundSync) => realtimeStatus === 'connected' && error === null;

function branchTitle(state: BackgroundSync, branch: string, conflictCount: number): string {
  const remark = remarkOn(state, branch);
  const conflicts = conflictCount === 1 ? '1 conflict needs' : `${conflictCount} conflicts need`;
  const standing =
    conflictCount > 0
      ? `On ${branch} — ${conflicts} resolving. Open Releases.`
      : `On branch ${branch}${isLive(state) ? ' — live sync connected' : ''}. Open Releases.`;
  return remark ? `${standing}\n\n${remark.title}` : standing;
}
