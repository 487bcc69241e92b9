/*
 * Lays out what surrounds the pages and starts the followers that work in the background while a
 * project is open. The followers begin in effects when Frame mounts and aren't started again by
 * later renders. Dialogs and other secondary parts are imported on demand. Four of the dialogs are
 * mounted only while a store says there is something to show, and the other parts are rendered
 * from the start.
 */
import './frame.css';
import { useEffect } from 'react';
import { guardBranches } from '../branches/branch-gate.ts';
import { syncProjectSnapshot } from '../bridge/cloud-projects.ts';
import { followCloud } from '../cloud/background-sync.ts';
import { cloudSync } from '../cloud/cloud-sync.ts';
import { pictureQuestion } from '../cloud/picture-question.ts';
import { versionQuestion } from '../cloud/version-question.ts';
import { lazily } from '../store/lazily.tsx';
import { useStore } from '../store/store.ts';
import { followWorkOrders } from '../work-orders/work-orders.ts';
import { libraryOffer } from '../workspace/library-offer.ts';
import { watchNode } from '../workspace/node-check.ts';
import { followStorybookStarts } from '../workspace/platforms.ts';
import { followAgent } from './flows/follow-agent.ts';
import { keepFocus } from './flows/keep-focus.ts';
import { followReplacedFiles } from './flows/replaced-files.ts';
import { followWindowKeys } from './flows/window-keys.ts';
import { FrameHeader } from './header/frame-header.tsx';
import { NodeWarning } from './header/node-warning.tsx';
import { ProgramsStrip } from './header/programs-strip.tsx';
import { ShownPages } from './pages/shown-pages.tsx';

/**
 * These calls belong at module level. Made inside Frame, they would give a new component type on
 * each render, and React would unmount the part and drop its state.
 */
const ConflictsDialog = lazily(async () => (await import('../cloud/conflicts-dialog.tsx')).ConflictsDialog);
const BranchQuestionDialog = lazily(async () => (await import('../branches/branch-question.tsx')).BranchQuestionDialog);
const PictureQuestionDialog = lazily(
  async () => (await import('../cloud/picture-question-dialog.tsx')).PictureQuestionDialog,
);
const VersionQuestionDialog = lazily(
  async () => (await import('../cloud/version-question-dialog.tsx')).VersionQuestionDialog,
);
const PlanDialogs = lazily(async () => (await import('../agent/plan-review.tsx')).PlanDialogs);
const LibraryOfferDialog = lazily(async () => (await import('./pickers/library-offer-dialog.tsx')).LibraryOfferDialog);
const StatusChips = lazily(async () => (await import('./status-chips.tsx')).StatusChips);
const Tour = lazily(async () => (await import('./tour/tour.tsx')).Tour);
const UpdateBanner = lazily(async () => (await import('./updates/update-banner.tsx')).UpdateBanner);

/** What stands around the pages once there is a project. */
export function Frame() {
  // Frame learns only whether to mount a dialog. What is asked or in conflict isn't passed on as
  // props.
  const hasConflictsOpen = useStore(cloudSync, (now) => now.isDialogOpen);
  const hasPictures = useStore(pictureQuestion.state, (now) => now.asked !== null);
  const hasVersions = useStore(versionQuestion.state, (now) => now.asked !== null);
  const hasOffer = useStore(libraryOffer, (now) => now.library !== null);
  // The followers are handed to useEffect as they are, so what they return becomes the cleanup:
  // followWindowKeys, for one, returns the function that removes its key listener. A wrapper in
  // braces that forgets to return it would leave the listener behind after an unmount.
  useEffect(watchNode, []);
  useEffect(followStorybookStarts, []);
  useEffect(followReplacedFiles, []);
  useEffect(followWorkOrders, []);
  useEffect(followAgent, []);
  useEffect(guardBranches, []);
  useEffect(followWindowKeys, []);
  useEffect(keepFocus, []);
  // Wrapped only because followCloud takes an argument. The arrow has no braces, so the result
  // still reaches React as the cleanup.
  useEffect(() => followCloud({ publishSnapshot: syncProjectSnapshot }), []);
  return (
    <>
      <UpdateBanner />
      <NodeWarning />
      <ProgramsStrip />
      <FrameHeader />
      <ShownPages />
      <StatusChips />
      <PlanDialogs />
      <BranchQuestionDialog />
      {hasConflictsOpen && <ConflictsDialog />}
      {hasPictures && <PictureQuestionDialog />}
      {hasVersions && <VersionQuestionDialog />}
      {hasOffer && <LibraryOfferDialog />}
      <Tour />
    </>
  );
}
