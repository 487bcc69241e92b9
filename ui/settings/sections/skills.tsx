/*
 * Registers the skills panel as a settings section; like the plugins one, it is marked as needing
 * the desktop shell.
 */
import { BookOpenText } from 'lucide-react';
import { SkillsPanel } from '../../plugins/skills-panel.tsx';
import type { SettingsSection } from './settings-section.ts';

export const skills: SettingsSection = {
  id: 'skills',
  label: 'Skills',
  description: 'Add reusable instructions the agent can follow when relevant.',
  icon: BookOpenText,
  needsDesktop: true,
  Body: SkillsPanel,
};
