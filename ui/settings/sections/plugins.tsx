/*
 * Registers the plugins panel as a settings section; it holds no state and is marked as needing
 * the desktop shell.
 */
import { Blocks } from 'lucide-react';
import { PluginsPanel } from '../../plugins/plugins-panel.tsx';
import type { SettingsSection } from './settings-section.ts';

export const plugins: SettingsSection = {
  id: 'plugins',
  label: 'Plugins',
  description: 'Extend the agent with locally installed tools.',
  icon: Blocks,
  needsDesktop: true,
  Body: PluginsPanel,
};
