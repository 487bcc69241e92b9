/*
 * Wraps the kit's small toggle so that its owner gets the new value as a boolean instead of an
 * event; the owner also holds the state.
 */
import type { ReactNode } from 'react';
import { Toggle } from '../../kit/kit.ts';

export interface SettingSwitchProps {
  isOn: boolean;
  onChange: (isOn: boolean) => void;
  children: ReactNode;
}

export function SettingSwitch({ isOn, onChange, children }: SettingSwitchProps) {
  return (
    <Toggle size="small" checked={isOn} onChange={(event) => onChange(event.currentTarget.checked)}>
      {children}
    </Toggle>
  );
}
