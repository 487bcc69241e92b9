/*
 * Gathers three independent fields: a switch for usage stats, a button that replays the tour, and
 * a note on where updates come from. The switch saves itself through `useSavedSwitch`, and its
 * error appears within its own field. The note loads its text after mounting and takes up no space
 * until it has one.
 */
import { RotateCcw, SlidersHorizontal } from 'lucide-react';
import { useEffect, useState } from 'react';
import { type UpdateSource, updateSourceText } from '../../../common/desktop/updates.ts';
import { getUpdateSource } from '../../bridge/updater.ts';
import { Button, Card, Icon } from '../../kit/kit.ts';
import { startTour } from '../../workspace/tour.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';
import { SettingSwitch } from '../fields/setting-switch.tsx';
import { useSavedSwitch } from '../fields/use-saved-switch.ts';
import type { SettingsSection } from './settings-section.ts';

export const advanced: SettingsSection = {
  id: 'advanced',
  label: 'Advanced',
  description: 'Tune diagnostics and lower-level agent behaviour.',
  icon: SlidersHorizontal,
  Body: AdvancedSection,
};

function AdvancedSection() {
  // `change` shows the new position while the save runs. If that fails, `isOn` returns to the
  // stored value and `error` tells why the switch moved back.
  const { isOn, error, change } = useSavedSwitch('usageStatsEnabled');
  return (
    <Card surface="inverted" padding="compact">
      <Field label="Usage Stats">
        <SettingSwitch isOn={isOn} onChange={change}>
          Show token usage and timing stats while the agent runs
        </SettingSwitch>
        <Hint>
          Shows live token throughput, total token counts, cached input tokens, and model turn counts in the streaming
          indicator. Some OpenAI-compatible proxies do not return usage metadata; when enabled, Corvalen shows an inline
          unavailable message instead of silently hiding the stats.
        </Hint>
        <FailureLine>{error}</FailureLine>
      </Field>
      <Field
        label="Product Tour"
        action={
          <Button variant="secondary" size="small" leadingIcon={<Icon icon={RotateCcw} />} onClick={startTour}>
            Replay tour
          </Button>
        }
      >
        <Hint>
          A short walkthrough of creating components, updating them, theming with tokens, and configuring Corvalen.
        </Hint>
      </Field>
      <Updates />
    </Card>
  );
}

function Updates() {
  // Null covers both a source that is still being read and one that doesn't exist; the field is
  // left out in either case, so nothing flickers in and out as "unknown".
  const [source, setSource] = useState<UpdateSource>(null);
  useEffect(() => {
    // Asked once per mount. The empty second handler swallows a failed read: `source` stays null,
    // the field stays hidden, and no unhandled rejection is raised.
    getUpdateSource().then(setSource, () => {});
  }, []);
  if (!source) return null;
  return (
    <Field label="Updates">
      <Hint>{updateSourceText(source)}</Hint>
    </Field>
  );
}
