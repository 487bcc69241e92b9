/*
 * Shows a checkbox per platform and saves a change as soon as a box is ticked or cleared, with no
 * separate save step. The list is read once the card mounts, and until it arrives the card is
 * either absent or just a failure line. Each change reads the list afresh, works out the new set,
 * saves it and shows the list that the save hands back. After that the parent is told through its
 * callback, so the rest of the app can catch up.
 */
import { useEffect, useState } from 'react';
import type { PlatformList, PlatformSummary } from '../../../common/platforms/platforms.ts';
import { listPlatforms, setEnabledPlatforms } from '../../bridge/platforms.ts';
import { Card, Checkbox } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';

export interface PlatformsSettingProps {
  /**
   * Called after a change has been saved, not after the first read or a failed save.
   */
  onChanged: () => void;
}

/** Which frameworks the project's design system ships for. */
export function PlatformsSetting({ onChanged }: PlatformsSettingProps) {
  const [list, setList] = useState<PlatformList | null>(null);
  const { error, isBusy, attempt } = useAttempt();
  // The effect depends on attempt, so a new function identity from the hook would read the list
  // again.
  useEffect(() => {
    void attempt(async () => setList(await listPlatforms()));
  }, [attempt]);

  // Without a list there are no boxes to draw: a failed first read shows its error alone, a
  // pending one shows nothing.
  if (!list) {
    return (
      error && (
        <Card surface="inverted" padding="compact">
          <FailureLine>{error}</FailureLine>
        </Card>
      )
    );
  }

  // With no enabled list, the active platform counts as the one enabled, so the label reads Single
  // platform.
  const { active, platforms, enabled = [active], enabledDeclared } = list;
  const turn = (id: string, isOn: boolean) =>
    attempt(async () => {
      // A teammate's choice may have arrived since the list was read.
      const now = await listPlatforms();
      // The id is taken out before it may be added again, so it cannot appear twice. With a and b
      // enabled, turning c on gives a, b, c; turning b off leaves a.
      const others = (now.enabled ?? [now.active]).filter((other) => other !== id);
      // If the read or the save fails, the old list stays and the boxes keep showing it.
      setList(await setEnabledPlatforms(isOn ? [...others, id] : others));
      onChanged();
    });
  return (
    <Card surface="inverted" padding="compact">
      <Field
        label="Platforms"
        state={
          enabled.length > 1
            ? { variant: 'info', text: 'Multi-platform' }
            : { variant: 'neutral', text: 'Single platform' }
        }
      >
        <fieldset className="settings-page__platforms" aria-label="Platforms">
          {platforms.map((platform) => (
            <Checkbox
              key={platform.id}
              size="small"
              checked={enabled.includes(platform.id)}
              disabled={isBusy || platform.id === active}
              title={platform.id === active ? 'The platform you are working in is always on.' : undefined}
              onChange={(event) => turn(platform.id, event.currentTarget.checked)}
            >
              {platform.name}
              <span className="settings-page__platform-state">{stateOf(platform)}</span>
            </Checkbox>
          ))}
        </fieldset>
        <FailureLine>{error}</FailureLine>
        <Hint>
          The frameworks this design system ships for. With two or more, the header shows a platform picker and the
          Matrix page compares components across them; with one, the Conformance page tracks spec drift for it. Turning
          a platform off only hides it — its library stays on disk. Saved in <code>corvalen.yml</code>, so your team
          shares it{!enabledDeclared && ' (until you change it, this follows the libraries already in the project)'}.
        </Hint>
      </Field>
    </Card>
  );
}

/**
 * A library that is set up wins over components still waiting, so a platform with both flags reads
 * as set up.
 */
function stateOf({ initialized, awaitingSetup }: PlatformSummary): string {
  if (initialized) return ' · library set up';
  return awaitingSetup ? ' · team components waiting to be set up' : '';
}
