import type { Feedback, FeedbackDiagnostics } from '../feedback.ts';
import { family, operation, outside } from './operation.ts';

export const feedback = family({
  sendFeedback: operation<Feedback, { ok: true; id: number }>(
    outside.fails('Sending feedback is only available in the desktop app.'),
  ),
  getFeedbackDiagnostics: operation<void, FeedbackDiagnostics>(outside.bridgeOnly),
});
