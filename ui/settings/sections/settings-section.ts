import type { ComponentType } from 'react';
import type { IconComponent } from '../../kit/kit.ts';
import type { AiProviderForm } from '../ai-provider/use-ai-provider.ts';

export interface SectionProps {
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
