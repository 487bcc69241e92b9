/** The studio's workspace: the frame around the stage, and what a screen needs to take part in it. */
export { DocTabs, type DocTabsProps } from './doc-tabs/doc-tabs.tsx';
export type { StudioSize } from './layout/arrangement.ts';
export { PanelNote } from './panels/panel-note.tsx';
export { CANVAS_PANELS, type PanelState, STUDIO_PANELS, type StudioPanelId } from './panels/panels.ts';
export { RailButton, type RailButtonProps, RailSeparator } from './rails/rail.tsx';
export { shouldIgnoreShortcut } from './shortcuts.ts';
export { type StudioContext, useStudio } from './studio-context.ts';
export { StudioShell, type StudioShellProps } from './studio-shell.tsx';
export { StudioTaskbar, type StudioTaskbarProps, TASKBAR_INPUT_ID } from './taskbar/studio-taskbar.tsx';
