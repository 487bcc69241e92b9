import { account } from './sections/account.tsx';
import { advanced } from './sections/advanced.tsx';
import { project } from './sections/project.tsx';
import { provider } from './sections/provider.tsx';
import { terms } from './sections/terms.tsx';
import type { SettingsSection } from './settings-section.ts';

/** In the order of the page's list. A further section is a file in `sections/` and its name here. */
export const SETTINGS_SECTIONS: [SettingsSection, ...SettingsSection[]] = [account, provider, project, advanced, terms];
