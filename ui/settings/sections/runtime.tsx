/*
 * Offers one switch that makes the app use the system's Node.js instead of the bundled one. The
 * saved-switch hook supplies its value, its change handler and any error, so there is no save
 * button.
 */
import { Card } from '../../kit/kit.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';
import { SettingSwitch } from '../fields/setting-switch.tsx';
import { useSavedSwitch } from '../fields/use-saved-switch.ts';

export function Runtime() {
  const { isOn, error, change } = useSavedSwitch('useSystemNode');
  return (
    <Card surface="inverted" padding="compact">
      <Field label="Runtime">
        <SettingSwitch isOn={isOn} onChange={change}>
          Use system Node.js instead of bundled
        </SettingSwitch>
        <Hint>Enable this if Storybook fails to start. Requires Node.js 18+ on your system.</Hint>
        <FailureLine>{error}</FailureLine>
      </Field>
    </Card>
  );
}
