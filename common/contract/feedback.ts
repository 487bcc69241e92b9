/*
 * Declares the sending of feedback, which fails with a message outside the desktop app, and the
 * reading of its diagnostics, which is for the bridge alone.
 */
import type { Feedback, FeedbackDiagnostics } from '../account/feedback.ts';
import { family, operation, outside } from './operation.ts';
import { anything } from './shapes.ts';

export const feedback = family({
  sendFeedback: operation<{ ok: true; id: number }>(
    outside.fails('Sending feedback is only available in the desktop app.'),
  ).taking(anything<Feedback>()),
  getFeedbackDiagnostics: operation<FeedbackDiagnostics>(outside.bridgeOnly),
});
