/*
 * Describes one entry of the settings page and draws its body, a single switch for the saved
 * setting `workOrdersEnabled`. The switch, the state label and the failure line all take their
 * values from one `useSavedSwitch` call, so they change together.
 */
import { ClipboardList } from 'lucide-react';
import { Card } from '../../kit/kit.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';
import { SettingSwitch } from '../fields/setting-switch.tsx';
import { useSavedSwitch } from '../fields/use-saved-switch.ts';
import type { SettingsSection } from './settings-section.ts';

/**
 * `WorkOrdersSection` may be named here before it is declared because function declarations are
 * hoisted. As a `const` arrow it would throw while the module loads.
 */
export const workOrders: SettingsSection = {
  id: 'work-orders',
  label: 'Work Orders',
  description: 'Named containers with persistent chat and an exportable audit log.',
  icon: ClipboardList,
  Body: WorkOrdersSection,
};

function WorkOrdersSection() {
  const { isOn, error, change } = useSavedSwitch('workOrdersEnabled');
  return (
    <Card surface="inverted" padding="compact">
      <Field
        label="Work Orders"
        state={isOn ? { variant: 'success', text: 'Enabled' } : { variant: 'warning', text: 'Disabled' }}
      >
        <SettingSwitch isOn={isOn} onChange={change}>
          Enable Work Orders
        </SettingSwitch>
        <Hint>
          Adds a Work Orders page with named, persistent chats. Each order records a full audit log of human/AI
          interactions (including the model used) into <code>.corvalen/work-orders/</code> in your project, and can be
          exported as a Markdown file. You can still freestyle without a work order — the feature is additive.
        </Hint>
        <FailureLine>{error}</FailureLine>
      </Field>
    </Card>
  );
}
