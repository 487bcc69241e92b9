/*
 * Shows the agent's plan in a dialog and carries the designer's verdict back. PlanDialogs takes
 * the active plan from agentRun, and usePlanReview joins it with a local draft of comment, image
 * and submitted flag into the props of the kit's Plan. In the review phase the dialog can't be
 * dismissed, and its two buttons call the handlers from those props. In the other phases it opens
 * only through planView, which viewPlan sets and a subscription to agentRun clears.
 */
import './questions/plan-review.css';
import { useState } from 'react';
import { attachmentsToImageBlocks, openAttachedImages, shrinkAttachedImage } from '../inspiration/attached-images.ts';
import { Button, Modal, Plan, type PlanProps } from '../kit/kit.ts';
import { createStore, useStore } from '../store/store.ts';
import { agentRun, iterate, keepUnlessDone, submitPlan, useAgentRunning } from './run.ts';
import type { AgentPlan } from './session/session-state.ts';
import type { PlanReviewResult } from './tools/questions.ts';

const STATES = { drafting: 'generating', review: 'ready', running: 'running' } as const;

/** The agent's plan for the kit's view of it, and the designer's verdict on it. Null without a plan. */
export function usePlanReview(plan: AgentPlan | null, submit: (result: PlanReviewResult) => void): PlanProps | null {
  const phase = plan?.phase;
  // Stands before the early return for a missing plan, since React needs the same hooks on every
  // render. The correction below runs while rendering and ends by itself, because draft.phase then
  // equals phase. Going from review to running keeps the text; entering review empties it.
  const [draft, setDraft] = useState(emptyDraft(phase));
  // Each plan that comes up for review is judged afresh.
  if (draft.phase !== phase) setDraft(phase === 'review' ? emptyDraft(phase) : { ...draft, phase });
  if (!plan) return null;

  const { comment, image, isSubmitted } = draft;
  const approve = async () => {
    // Set before the image is converted: isSubmitted takes onApprove and onReject out of the
    // returned props, so both buttons are disabled during the wait. An image that can't be
    // converted is left out, and the approval still goes through.
    setDraft({ ...draft, isSubmitted: true });
    const shown = image && (await fileToImage(image).catch(() => null));
    const text = comment.trim();
    submit({
      ...(text ? { status: 'approved_with_comment', comment: text } : { status: 'approved' }),
      ...(shown && { image: shown }),
    });
  };
  return {
    title: plan.title,
    state: STATES[plan.phase],
    steps: plan.steps.map(({ title, status, detail, result, error }, index) => ({
      id: String(index),
      title,
      status,
      details: detail,
      result,
      error,
    })),
    showComment: phase === 'review',
    comment,
    onCommentChange: (text) => setDraft({ ...draft, comment: text }),
    commentLabel: 'Comment for the agent',
    commentPlaceholder: 'Use the icons of @tabler/icons-react, and skip the disabled variant for now…',
    attachment: image,
    // The file is shown at once and tested afterwards. The later removal starts from the draft of
    // that moment, so words typed during the test are kept.
    onAttachmentChange: async (file) => {
      setDraft({ ...draft, image: file });
      if (!file || (await openAttachedImages([file])).length > 0) return;
      // Another one may have been chosen meanwhile.
      setDraft((now) => (now.image === file ? { ...now, image: null } : now));
    },
    ...(phase === 'review' &&
      !isSubmitted && { onApprove: () => void approve(), onReject: () => submit({ status: 'cancelled' }) }),
  };
}

const emptyDraft = (phase: AgentPlan['phase'] | undefined) => ({
  phase,
  comment: '',
  image: null as File | null,
  isSubmitted: false,
});

/** As a model takes it. Fails when the file can't be opened. */
async function fileToImage(file: File): Promise<PlanReviewResult['image']> {
  return attachmentsToImageBlocks([{ dataUrl: await shrinkAttachedImage(file) }])[0];
}

/** The running plan lies open, because the designer asked to see it. */
const planView = createStore({ isOpen: false });
// Without this, a plan viewed once would leave isOpen set, and the next plan to run would open by
// itself.
agentRun.subscribe(() => {
  if (agentRun.get().activePlan?.phase !== 'running') planView.set({ isOpen: false });
});

export const viewPlan = (): void => planView.set({ isOpen: true });

/** The plan over the studio: while it waits for its verdict, and later on request. */
export function PlanDialogs() {
  const isAgentRunning = useAgentRunning();
  const plan = useStore(agentRun, (now) => now.activePlan);
  const isViewed = useStore(planView, (now) => now.isOpen);
  const review = usePlanReview(plan, submitPlan);
  if (!review) return null;
  if (plan?.phase === 'review') {
    const { onReject, onApprove, ...shown } = review;
    // The cancelled verdict carries no comment, so the words follow as a request of their own.
    // They come from this render's review, whatever becomes of the draft after the verdict.
    const reject = () => {
      onReject?.();
      void sendComment(review);
    };
    return (
      <Modal
        open
        dismissible={false}
        title="Review the agent's plan"
        onOpenChange={() => {}}
        footer={
          <>
            <Button variant="secondary" disabled={!onReject} onClick={reject}>
              Reject plan
            </Button>
            <Button disabled={!onApprove} onClick={onApprove}>
              Approve plan
            </Button>
          </>
        }
      >
        <Plan {...shown} density="compact" className="plan-review plan-review--verdict" headingLevel="h3" />
      </Modal>
    );
  }
  return (
    <Modal open={isViewed} size="large" title="The agent's plan" onOpenChange={(isOpen) => planView.set({ isOpen })}>
      <Plan {...review} className={`plan-review ${isAgentRunning ? '' : 'plan-review--over'}`} headingLevel="h3" />
    </Modal>
  );
}

/** What was written for the agent along with a rejection says what it shall do instead. */
async function sendComment({ comment = '', attachment }: PlanProps): Promise<void> {
  // An image without words is not sent. An image that can't be shrunk is dropped, and the text
  // goes alone.
  const text = comment.trim();
  if (!text) return;
  const dataUrl = attachment && (await shrinkAttachedImage(attachment).catch(() => null));
  const images = attachment && dataUrl ? [{ dataUrl, name: attachment.name }] : [];
  await keepUnlessDone({ text, images, addition: '' }, iterate(text, attachmentsToImageBlocks(images)));
}
