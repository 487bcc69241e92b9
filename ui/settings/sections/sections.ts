import { account } from './account.tsx';
import { advanced } from './advanced.tsx';
import { figma } from './figma.tsx';
import { plugins } from './plugins.tsx';
import { project } from './project.tsx';
import { provider } from './provider.tsx';
import type { SettingsSection } from './settings-section.ts';
import { skills } from './skills.tsx';
import { terms } from './terms.tsx';
import { versionControl } from './version-control.tsx';
import { visualTesting } from './visual-testing.tsx';
import { workOrders } from './work-orders.tsx';

/** In the order of the page's list. A further section is a file in `sections/` and its name here. */
export const SETTINGS_SECTIONS: [SettingsSection, ...SettingsSection[]] = [
  account,
  provider,
  project,
  workOrders,
  versionControl,
  visualTesting,
  advanced,
  figma,
  plugins,
  skills,
  terms,
];
