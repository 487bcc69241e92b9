import { RotateCcw, SlidersHorizontal } from 'lucide-react';
import { useEffect, useState } from 'react';
import { type UpdateSource, updateSourceText } from '../../../common/desktop/updates.ts';
import { getUpdateSource } from '../../bridge/updater.ts';
import { Button, Card, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { settings } from '../../workspace/settings.ts';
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
  const { isOn, error, change } = useSavedSwitch('usageStatsEnabled');
  const hasWorkOrders = useStore(settings, (now) => now.workOrdersEnabled);
  return (
    <Card surface="inverted" padding="compact">
      <Field label="Usage Stats">
        <SettingSwitch isOn={isOn} onChange={change}>
          Note token usage and timing in work orders
        </SettingSwitch>
        <Hint>
          The audit log of a work order then says how many tokens each answer of the model took, and how long it took.
          {!hasWorkOrders && ' Work Orders are off, so nothing is noted now.'}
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
  const [source, setSource] = useState<UpdateSource>(null);
  useEffect(() => {
    getUpdateSource().then(setSource, () => {});
  }, []);
  if (!source) return null;
  return (
    <Field label="Updates">
      <Hint>{updateSourceText(source)}</Hint>
    </Field>
  );
}
