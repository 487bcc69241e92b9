/*
 * Stacks the parts of the workspace screen, and ties the page guards and the following of
 * Storybook starts to the time it is mounted.
 */
import './workspace.css';
import { useEffect } from 'react';
import { lazily } from '../store/lazily.tsx';
import { followStorybookStarts } from '../workspace/platforms.ts';
import { NodeWarning } from './header/node-warning.tsx';
import { WorkspaceHeader } from './header/workspace-header.tsx';
import { NoticeDialog } from './notice-dialog.tsx';
import { usePageGuards } from './pages/page-guards.ts';
import { Pages } from './pages/pages.tsx';

/**
 * The import runs inside the function, so the tour's code need not load with the workspace.
 */
const Tour = lazily(async () => (await import('./tour/tour.tsx')).Tour);
const UpdateBanner = lazily(async () => (await import('./updates/update-banner.tsx')).UpdateBanner);

export function Workspace() {
  usePageGuards();
  // The empty list starts it once per mount; what it returns serves as the cleanup.
  useEffect(followStorybookStarts, []);
  return (
    <>
      <UpdateBanner />
      <NodeWarning />
      <WorkspaceHeader />
      <Pages />
      <NoticeDialog />
      <Tour />
    </>
  );
}
