/*
 * Stacks the project's cards into one settings section. The cards look after their own data; this
 * code decides their order and leaves out the project root and runtime cards outside the desktop
 * shell.
 */
import { Folder } from 'lucide-react';
import { isDesktopShell } from '../../bridge/shell.ts';
import { loadPlatforms } from '../../workspace/platforms.ts';
import { ComponentLibrary } from './component-library.tsx';
import { ConsumerGuidance } from './consumer-guidance.tsx';
import { PlatformsSetting } from './platforms-setting.tsx';
import { ProjectRoot } from './project-root.tsx';
import { Runtime } from './runtime.tsx';
import type { SettingsSection } from './settings-section.ts';

/**
 * ProjectSection can be named here before its definition because function declarations are
 * hoisted; a const arrow function would fail when the module loads.
 */
export const project: SettingsSection = {
  id: 'project',
  label: 'Project',
  description: 'Where Corvalen reads and writes your design system.',
  icon: Folder,
  Body: ProjectSection,
};

/** A card for each concern; further ones join here. */
function ProjectSection() {
  return (
    <>
      {isDesktopShell() && <ProjectRoot />}
      <ComponentLibrary />
      <PlatformsSetting onChanged={loadPlatforms} />
      <ConsumerGuidance />
      {isDesktopShell() && <Runtime />}
    </>
  );
}
