import { isDesktopShell } from '../bridge/shell.ts';
import { account } from './sections/account.tsx';
import { advanced } from './sections/advanced.tsx';
import { project } from './sections/project.tsx';
import { provider } from './sections/provider.tsx';
import { terms } from './sections/terms.tsx';
import type { SettingsSection } from './settings-section.ts';

/** In the order of the page's list. A further section is a file in `sections/` and its name here. */
const SETTINGS_SECTIONS: [SettingsSection, ...SettingsSection[]] = [account, provider, project, advanced, terms];

export function shownSections(): SettingsSection[] {
  return SETTINGS_SECTIONS.filter(({ isDesktopOnly }) => !isDesktopOnly || isDesktopShell());
}

/** The first one stands in for an id that isn't there. */
export function sectionOf(id: string): SettingsSection {
  return shownSections().find((section) => section.id === id) ?? SETTINGS_SECTIONS[0];
}
