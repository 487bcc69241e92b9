/**
 * How a provider's refusal of an account without credit begins, whoever the provider is. Many send it as a rate limit,
 * and no waiting ends it.
 */
export const NO_CREDIT = 'API error: The account at the AI provider has no credit.';

export function saysNoCredit(error: string): boolean {
  return error.startsWith(NO_CREDIT);
}
