import { Folder } from 'lucide-react';
import { isDesktopShell } from '../../bridge/shell.ts';
import { PlatformsSetting } from './platforms-setting.tsx';
import { ProjectRoot } from './project-root.tsx';
import { Runtime } from './runtime.tsx';
import type { SectionProps, SettingsSection } from './settings-section.ts';

export const project: SettingsSection = {
  id: 'project',
  label: 'Project',
  description: 'Where Corvalen reads and writes your design system.',
  icon: Folder,
  Body: ProjectSection,
};

/** A card for each concern; further ones join here. */
function ProjectSection(props: SectionProps) {
  return (
    <>
      {isDesktopShell() && <ProjectRoot {...props} />}
      <PlatformsSetting onChanged={props.onPlatformsChanged} />
      {isDesktopShell() && <Runtime {...props} />}
    </>
  );
}
