import type { Feedback, FeedbackDiagnostics } from '../account/feedback.ts';
import { family, operation, outside } from './operation.ts';
import { anything } from './shapes.ts';

export const feedback = family({
  sendFeedback: operation<Feedback, { ok: true; id: number }>(
    outside.fails('Sending feedback is only available in the desktop app.'),
    // The service has a sentence for each member that the form can get wrong.
    anything(),
  ),
  getFeedbackDiagnostics: operation<void, FeedbackDiagnostics>(outside.bridgeOnly),
});
