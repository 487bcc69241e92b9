import { useState } from 'react';
import type { Team } from '../../../common/account/account.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { listCorvalenTeams, switchCorvalenTeam } from '../../bridge/teams.ts';
import { useAttempt } from '../../store/attempt.ts';
import { mayLeave } from '../../workspace/leaving.ts';

/** The teams of an account menu that opens and closes. */
export function useTeams() {
  const [teams, setTeams] = useState<Team[]>([]);
  const [switching, setSwitching] = useState<string | null>(null);
  const listing = useAttempt();
  const { error, attempt, clearError } = useAttempt();

  /** Drops the answer that is still awaited and, for a menu that opens, asks anew. */
  const load = (opens: boolean) => {
    listing.cancel();
    if (!opens || !isDesktopShell()) return;
    clearError();
    void listing.attempt(
      async (signal) => {
        const found = await listCorvalenTeams();
        if (!signal.aborted) setTeams(found);
      },
      (message) => message || 'Could not load your teams.',
    );
  };

  const switchTo = async (slug: string) => {
    if (!(await mayLeave())) return;
    setSwitching(slug);
    const isSwitched = await attempt(() => switchCorvalenTeam(slug));
    // Every screen starts again under the new team.
    if (isSwitched) window.location.reload();
    else setSwitching(null);
  };
  return {
    teams: listing.error === null ? teams : [],
    switching,
    error: error ?? listing.error,
    load,
    switchTo,
    attempt,
  };
}
