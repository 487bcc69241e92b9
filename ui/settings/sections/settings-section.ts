import type { ComponentType } from 'react';
import type { SettingsView } from '../../../common/settings.ts';
import type { IconComponent } from '../../kit/kit.ts';
import type { PendingOpen } from '../../workspace/open-project.ts';
import type { AiProviderForm } from '../ai-provider/use-ai-provider.ts';

export interface SettingsPageProps {
  /** The studio's own copy. The page never keeps another one. */
  settings: SettingsView;
  /** Reads them again; null when that failed. */
  refreshSettings: () => Promise<SettingsView | null>;
  /** Takes over a setting that the page has saved by itself. */
  mirrorSettings: (change: Partial<SettingsView>) => void;
  /** Takes a chosen folder that needs an answer from the user before it becomes the project. */
  onPendingOpen: (outcome: PendingOpen) => void;
  onPlatformsChanged: () => void;
  /** Left out where there is no tour to replay. */
  onStartTour?: () => void;
}

/** What every section is given; each names the few that it needs. */
export interface SectionProps extends SettingsPageProps {
  /** The AI provider as it is being chosen, which outlives a look at another section. */
  ai: AiProviderForm;
}

export interface SettingsSection {
  id: string;
  label: string;
  /** Stands below the page's title. */
  description: string;
  icon: IconComponent;
  /** Left out in an ordinary browser. */
  needsDesktop?: boolean;
  Body: ComponentType<SectionProps>;
}
