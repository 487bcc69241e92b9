import { useState } from 'react';
import type { Team } from '../../../common/account.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { listCorvalenTeams, switchCorvalenTeam } from '../../bridge/teams.ts';
import { createTurns } from '../../store/store.ts';

/** The teams of an account menu that opens and closes. */
export function useTeams() {
  const [teams, setTeams] = useState<Team[]>([]);
  const [switching, setSwitching] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [turn] = useState(createTurns);

  /** Drops the answer that is still awaited and, for a menu that opens, asks anew. */
  const load = async (opens: boolean) => {
    const isNewest = turn();
    if (!opens || !isDesktopShell()) return;
    setError(null);
    try {
      const found = await listCorvalenTeams();
      if (isNewest()) setTeams(found);
    } catch (reason) {
      if (!isNewest()) return;
      setTeams([]);
      setError((reason as Error).message || 'Could not load your teams.');
    }
  };

  const switchTo = async (slug: string) => {
    setSwitching(slug);
    setError(null);
    try {
      await switchCorvalenTeam(slug);
      // Every screen starts again under the new team.
      window.location.reload();
    } catch (reason) {
      setError((reason as Error).message);
      setSwitching(null);
    }
  };
  return { teams, switching, error, load, switchTo, fail: setError };
}
