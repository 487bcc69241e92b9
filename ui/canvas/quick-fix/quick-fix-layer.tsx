/*
 * Decides which of three quick-fix surfaces stand over the stage: the editor of the open note, the
 * status of the current run, or its review. It reads two stores, the quick fix's own and the
 * canvas bridge's, and hands clicks back to them, so it holds no state itself. `isReviewing` parts
 * status from review, while the editor depends on neither and can be open beside them.
 */
import { useStore } from '../../store/store.ts';
import { useStudio } from '../../studio/studio-context.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { CanvasQuickFix } from './canvas-quick-fix.tsx';
import type { PopoverSurroundings } from './popover-place.ts';
import { openNote, type QuickFix } from './quick-fix.ts';
import { QuickFixReview } from './quick-fix-review.tsx';
import { QuickFixStatus } from './quick-fix-status.tsx';

interface QuickFixLayerProps extends PopoverSurroundings {
  bridge: CanvasBridge;
  quickFix: QuickFix;
}

/** The note that is being written, and how the last quick fix stands, over the stage. */
export function QuickFixLayer({ bridge, quickFix, ...around }: QuickFixLayerProps) {
  const studio = useStudio();
  const { noteId, run, isReviewing, isReverting, revertError } = useStore(quickFix.state, (now) => now);
  // The id can outlive its note: once that is sent or removed, `openNote` answers null and the
  // editor goes, though `noteId` may still be set.
  const note = useStore(bridge.state, (now) => openNote(now, noteId));
  // The status shows only while its note's story is selected. The review has no such condition and
  // stays when another story is chosen.
  const selectedId = useStore(bridge.state, (now) => now.selectedId);
  // `keep` answers false for a blank note, which it removes, so the panel opens only when there is
  // a note to find in it.
  const keep = () => {
    if (quickFix.keep()) studio?.openPanel('notes');
  };
  return (
    <>
      {note && (
        <CanvasQuickFix
          key={note.id}
          {...around}
          note={note}
          onChange={(text) => bridge.updateAnnotation(note.id, text)}
          onFixNow={quickFix.fixNow}
          onKeep={keep}
          onDiscard={quickFix.discard}
        />
      )}
      {run && !isReviewing && run.note.storyId === selectedId && (
        <QuickFixStatus
          key={run.note.id}
          {...around}
          anchor={run.note.anchor}
          label={run.note.label}
          phase={run.phase}
          isUnfinished={run.isUnfinished}
          changes={run.changes}
          onReview={quickFix.review}
          onDismiss={quickFix.close}
        />
      )}
      {run?.changes && isReviewing && (
        <QuickFixReview
          note={run.note}
          changes={run.changes}
          reverting={isReverting}
          revertError={revertError}
          onKeep={quickFix.close}
          onRevert={quickFix.revert}
        />
      )}
    </>
  );
}
