/*
 * Sends a parked acceptance at registration, without waiting for it, and passes new ones on with
 * the application's version.
 */
import { terms } from '../common/contract/terms.ts';
import { acceptTerms, sendParkedAcceptance } from '../lib/account/terms.ts';
import { type Desktop, serve } from './serve.ts';

export const registerTermsHandlers = ({ shell }: Desktop) => {
  void sendParkedAcceptance();
  return serve(terms, { acceptTerms: ({ termsVersion }) => acceptTerms(termsVersion, shell.version) });
};
