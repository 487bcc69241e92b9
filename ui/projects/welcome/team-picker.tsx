/*
 * Lets the user switch teams in a select that hides itself below two teams. The list is read on
 * mount in the desktop shell and again after a completed switch, and the selected value comes from
 * the current flag in that list, not from local state. A switch asks for leave first, then
 * switches, awaits the caller's callback and reloads the list.
 */
import './team-picker.css';
import { useEffect, useEffectEvent, useId, useState } from 'react';
import type { Team } from '../../../common/account/account.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { listCorvalenTeams, switchCorvalenTeam } from '../../bridge/teams.ts';
import { Label, Select } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { createTurns } from '../../store/store.ts';
import { mayLeave } from '../../workspace/leaving.ts';

export interface TeamPickerProps {
  /** Awaited after a switch. */
  onSwitched: () => unknown;
  disabled?: boolean;
}

/** Nothing to see for someone with a single team. */
export function TeamPicker({ onSwitched, disabled = false }: TeamPickerProps) {
  const id = useId();
  const [teams, setTeams] = useState<Team[]>([]);
  const { error, isBusy: isSwitching, attempt } = useAttempt();
  const [turn] = useState(createTurns);

  // turn hands out a check for the newest load, so a slow earlier answer cannot overwrite a later
  // one.
  const load = async () => {
    const isNewest = turn();
    // A failed read counts as no teams, which hides the picker.
    const found = await listCorvalenTeams().catch(() => []);
    if (isNewest()) setTeams(found);
  };
  const start = useEffectEvent(load);
  useEffect(() => {
    if (isDesktopShell()) void start();
  }, []);

  const choose = (slug: string) =>
    attempt(
      async () => {
        // A refusal ends the attempt without an error, and the select keeps the current team.
        if (!(await mayLeave())) return;
        await switchCorvalenTeam(slug);
        await onSwitched();
        await load();
      },
      (message) => message || 'Could not switch teams.',
    );

  if (teams.length < 2) return null;
  return (
    <div className="team-picker">
      <Label size="small" htmlFor={id}>
        Team
      </Label>
      <Select
        id={id}
        size="compact"
        placeholder="Choose a team"
        value={teams.find(({ current }) => current)?.slug ?? ''}
        disabled={disabled || isSwitching}
        onChange={(event) => choose(event.target.value)}
      >
        {teams.map(({ slug, name, roleLabel }) => (
          <option key={slug} value={slug}>
            {roleLabel ? `${name} (${roleLabel})` : name}
          </option>
        ))}
      </Select>
      {isSwitching && <span role="status">Switching…</span>}
      {error && (
        <p className="team-picker__error" role="alert">
          {error}
        </p>
      )}
    </div>
  );
}
TeamPicker.displayName = 'TeamPicker';
