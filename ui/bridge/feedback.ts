/*
 * Passes feedback and the request for its diagnostics straight to their operations.
 */
import { feedback } from '../../common/contract/feedback.ts';
import { client } from './client.ts';

export const sendFeedback = client(feedback.sendFeedback);
export const getFeedbackDiagnostics = client(feedback.getFeedbackDiagnostics);
