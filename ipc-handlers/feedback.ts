/*
 * Sends feedback and shows the diagnostics that belong to it, both with the shell's version, which
 * the renderer needn't supply.
 */
import { feedback } from '../common/contract/feedback.ts';
import { feedbackDiagnostics, sendFeedback } from '../lib/account/feedback.ts';
import { type Desktop, serve } from './serve.ts';

export const registerFeedbackHandlers = ({ shell }: Desktop) =>
  serve(feedback, {
    sendFeedback: (draft) => sendFeedback(draft, shell.version),
    getFeedbackDiagnostics: () => feedbackDiagnostics(shell.version),
  });
