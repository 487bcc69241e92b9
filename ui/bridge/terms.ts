/*
 * Sends the accepted version of the terms as the request's only field.
 */
import { terms } from '../../common/contract/terms.ts';
import { client, nothing } from './client.ts';

export const acceptTerms = client(terms.acceptTerms, (termsVersion: string) => ({ termsVersion }), nothing);
