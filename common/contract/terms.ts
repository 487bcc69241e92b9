/*
 * Declares the one operation that posts an accepted `termsVersion`, which its argument shape
 * requires to be filled.
 */
import { family, operation, outside } from './operation.ts';
import { filled, record, saying } from './shapes.ts';

export const terms = family({
  acceptTerms: operation<{ ok: true }>(
    outside.post('/api/accept-terms', 'fixed', 'Failed to record terms acceptance'),
  ).taking(record({ termsVersion: saying('termsVersion is required', filled) })),
});
