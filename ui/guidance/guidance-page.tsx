/*
 * Shows the guidance editor as a view of one store, `guidanceDraft`: buttons and fields call
 * functions of the draft module, and the new state comes back through `useStore`. Without a draft
 * the page shows a spinner while loading, and otherwise an offer to create one; with a draft it
 * shows header, warnings, form and save line. Two effects run only while the page is visible: one
 * follows the guidance, the other listens for the undo key.
 */
import './guidance-page.css';
import { BookOpenText, Check } from 'lucide-react';
import { useEffect } from 'react';
import { GUIDANCE_TOKEN_BUDGET, SYSTEM_GUIDANCE_FILENAME } from '../../common/project/system-guidance.ts';
import { Alert, Button, EmptyState, Icon, isPageCovered, Spinner, useMoment } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { hasOwnUndo, isCommand } from '../studio/shortcuts.ts';
import {
  createGuidance,
  estimateDraftGuidanceTokens,
  followGuidance,
  guidanceDraft,
  refreshGuidance,
  removeGuidance,
  restoreRow,
  saveGuidance,
  updateGuidance,
} from './guidance-draft.ts';
import { GuidanceForm } from './page/guidance-form.tsx';
import { GuidanceHeader } from './page/guidance-header.tsx';

/** Where the designer writes down what the agent reads before everything else. */
export function GuidancePage({ visible }: { visible: boolean }) {
  const { draft, fault, isLoading, isSaving, isDirty, saved, error } = useStore(guidanceDraft, (now) => now);
  // What `followGuidance` returns serves as the cleanup. The page can stay mounted while `visible`
  // is false, so following has to end with this flag and not with an unmount; each return to the
  // page starts it anew.
  useEffect(() => (visible ? followGuidance() : undefined), [visible]);
  useEffect(() => (visible ? followUndoKey() : undefined), [visible]);
  const isJustSaved = useMoment(saved);

  const failure = error && <Alert variant="error">{error}</Alert>;
  // Loading matters only when there is no draft. A reload behind an open draft leaves the form in
  // place, so focus and caret are not lost to a spinner.
  if (!draft) {
    if (isLoading) {
      return (
        <p className="guidance-page__loading">
          <Spinner size="small" announce={false} />
          Loading guidance...
        </p>
      );
    }
    return (
      <div className="guidance-page__empty">
        {failure}
        {fault && (
          <Alert variant="warning">
            {`${SYSTEM_GUIDANCE_FILENAME} is there, but can’t be read. ${fault} Correct it in an editor to keep what it says: guidance that you create here replaces it.`}
          </Alert>
        )}
        <EmptyState
          icon={BookOpenText}
          headingLevel="h1"
          title="No system guidance yet"
          description="Give the design system its own voice: principles, API conventions, and an accessibility baseline. Agents read it before every generation; without it they infer conventions from reference components."
          actions={<Button onClick={createGuidance}>Create guidance</Button>}
        />
      </div>
    );
  }

  // Measured on the draft, not on the saved file, so meter and warning move with each edit. The
  // warning needs more than the budget: at a budget of 1000, an estimate of 1000 shows none and
  // 1001 does. Saving stays possible either way.
  const estimate = estimateDraftGuidanceTokens(draft);
  return (
    <div className="guidance-page">
      <GuidanceHeader estimate={estimate} isSaving={isSaving} onDelete={removeGuidance} />
      <div className="guidance-page__notes">
        {failure}
        {estimate > GUIDANCE_TOKEN_BUDGET && (
          <Alert variant="warning">
            Over the advisory budget — this whole document is sent with every generation. Trim it to the rules that must
            always hold; long-form guidance belongs in hosted docs pages.
          </Alert>
        )}
      </div>
      <div className="guidance-page__form">
        <GuidanceForm draft={draft} onChange={updateGuidance} />
      </div>
      <div className={isDirty || isJustSaved ? 'guidance-page__save' : undefined}>
        {/* Always there: only a change within such a line is announced. */}
        <span className="guidance-page__state" role="status">
          {isDirty
            ? 'Unsaved changes'
            : isJustSaved && (
                <>
                  <Icon icon={Check} size="small" tone="success" />
                  Saved
                </>
              )}
        </span>
        {isDirty && (
          <>
            <Button variant="secondary" size="small" disabled={isSaving} onClick={refreshGuidance}>
              Discard
            </Button>
            <Button size="small" loading={isSaving} onClick={saveGuidance}>
              Save guidance
            </Button>
          </>
        )}
      </div>
    </div>
  );
}

/** Brings removed rows back. Answers how to end that. */
function followUndoKey(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    // The key is left alone when another handler has used it, when its target has an undo of its
    // own, or when something covers the page. These checks come before `preventDefault`, or text
    // fields would lose their native undo.
    if (!isCommand(event, 'z') || event.defaultPrevented || hasOwnUndo(event.target) || isPageCovered()) return;
    event.preventDefault();
    restoreRow();
  };
  // Listening on the window catches the key wherever the focus is, even after the button of a
  // removed row has gone. Both calls need the same function object, or the listener would stay
  // behind.
  window.addEventListener('keydown', onKeyDown);
  return () => window.removeEventListener('keydown', onKeyDown);
}
