import './workspace.css';
import { useEffect } from 'react';
import { followStorybookStarts } from './flows/platforms.ts';
import { NodeWarning } from './header/node-warning.tsx';
import { WorkspaceHeader } from './header/workspace-header.tsx';
import { NoticeDialog } from './notice-dialog.tsx';
import { usePageGuards } from './pages/page-guards.ts';
import { Pages } from './pages/pages.tsx';
import { UpdateBanner } from './updates/update-banner.tsx';

export function Workspace() {
  usePageGuards();
  useEffect(followStorybookStarts, []);
  return (
    <>
      <UpdateBanner />
      <NodeWarning />
      <WorkspaceHeader />
      <Pages />
      <NoticeDialog />
    </>
  );
}
