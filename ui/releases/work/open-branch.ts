/** Whose the open branch is, for whoever looks at the page. */
import type { ChangeRequest } from '../../../common/sync/change-requests.ts';
import { type Branches, branches, recordOf } from '../../branches/branches.ts';
import { useStore } from '../../store/store.ts';
import { isAccountOf, settings } from '../../workspace/settings.ts';
import { changeRequests, requestFrom } from '../review/change-requests.ts';
import { branchTitle, isShared } from '../stage/branch-names.ts';

/** "joined" is somebody else's that gets what is changed here, "visited" one that is only looked at. */
export type OpenStanding = 'unknown' | 'shared' | 'own' | 'joined' | 'visited' | 'added' | 'closed';

export interface OpenBranch {
  standing: OpenStanding;
  /** What it is called, with its author where a request names one. */
  title: string;
}

export function useOpenBranch(): OpenBranch {
  const now = useStore(branches, (state) => state);
  const request = useStore(changeRequests, (state) => requestFrom(state.all, now.current));
  const isMine = useStore(settings, (state) => isAccountOf(state, request?.author));
  return { standing: standingOf(now, isMine), title: titleOf(now.current, request) };
}

function titleOf(current: string, request: ChangeRequest | undefined): string {
  const by = request?.author ? ` by ${request.author}` : '';
  return `“${branchTitle(current)}”${by}`;
}

function standingOf(now: Branches, isMine: boolean): OpenStanding {
  const record = recordOf(now);
  if (!now.all) return 'unknown';
  if (isShared(record ?? { name: now.current, protected: false })) return 'shared';
  // The cloud has forgotten it, as after the project was created again.
  if (!record) return 'closed';
  if (record.status !== 'open') return record.status === 'merged' ? 'added' : 'closed';
  const standing = now.standings[now.current] ?? 'joined';
  return isMine && standing === 'joined' ? 'own' : standing;
}

/** In a few words, for where there is no room for more. Whose a branch is that wasn't started here, often nobody can tell. */
export const OWNERS: Record<OpenStanding, string> = {
  unknown: '',
  shared: 'shared with the team',
  own: 'yours',
  joined: 'changed by you',
  visited: 'open for a look',
  added: 'added to the shared copy',
  closed: 'closed',
};
