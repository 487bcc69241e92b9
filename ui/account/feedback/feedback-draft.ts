/*
 * Keeps one unsent piece of feedback in web storage as JSON. The caller passes in the storage;
 * whatever it holds is treated as unknown and checked field by field before use. Storage errors do
 * not reach the caller: reading then gives null, saving gives false and clearing does nothing.
 */
import {
  FEEDBACK_CATEGORIES,
  FEEDBACK_MESSAGE_MAX,
  type Feedback,
  isSubmissionId,
} from '../../../common/account/feedback.ts';
import { isRecord } from '../../../common/values/records.ts';

export const FEEDBACK_DRAFT_KEY = 'corvalen:feedback-draft:v1';
export const FEEDBACK_DRAFT_TTL_MS = 24 * 60 * 60 * 1000;

export interface FeedbackDraft extends Feedback {
  /** Epoch milliseconds of the last change. */
  updatedAt: number;
}

export function newFeedbackDraft(projectSlug: string | null): FeedbackDraft {
  return {
    submissionId: crypto.randomUUID(),
    category: 'bug',
    message: '',
    projectSlug,
    interviewOptIn: false,
    includeDiagnostics: false,
    updatedAt: Date.now(),
  };
}

/** The stored draft while it is whole and fresh. One that isn't is dropped. */
export function readFeedbackDraft(storage: Storage, now: number): FeedbackDraft | null {
  try {
    const text = storage.getItem(FEEDBACK_DRAFT_KEY);
    if (text === null) return null;
    const stored: unknown = JSON.parse(text);
    // A draft exactly 86,400,000 ms old still counts, one millisecond more does not. An updatedAt
    // ahead of now, as after the clock is set back, is refused too, or it would outlive its 24
    // hours.
    if (isValid(stored) && stored.updatedAt <= now && now - stored.updatedAt <= FEEDBACK_DRAFT_TTL_MS) return stored;
    storage.removeItem(FEEDBACK_DRAFT_KEY);
  } catch {
    // The next save replaces it.
  }
  return null;
}

/** Whether the storage took it. */
export function saveFeedbackDraft(storage: Storage, draft: FeedbackDraft): boolean {
  // setItem throws when the quota is used up or storage is denied.
  try {
    storage.setItem(FEEDBACK_DRAFT_KEY, JSON.stringify(draft));
    return true;
  } catch {
    return false;
  }
}

export function clearFeedbackDraft(storage: Storage): void {
  try {
    storage.removeItem(FEEDBACK_DRAFT_KEY);
  } catch {
    // It goes out of date by itself.
  }
}

function isValid(value: unknown): value is FeedbackDraft {
  if (!isRecord(value)) return false;
  const { submissionId, category, message, projectSlug, interviewOptIn, includeDiagnostics, updatedAt } = value;
  // Number.isFinite converts nothing, so a timestamp stored as a string fails.
  return (
    isSubmissionId(submissionId) &&
    FEEDBACK_CATEGORIES.some((known) => known.value === category) &&
    typeof message === 'string' &&
    message.length <= FEEDBACK_MESSAGE_MAX &&
    (projectSlug === null || typeof projectSlug === 'string') &&
    typeof interviewOptIn === 'boolean' &&
    typeof includeDiagnostics === 'boolean' &&
    Number.isFinite(updatedAt)
  );
}
