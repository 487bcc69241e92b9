const amount = (text: string | undefined) => Number((text ?? '').replace(/[,_]/g, ''));

/**
 * The limit by the minute or the day that a refusal names where no waiting helps: 0 for a model that the account may not use,
 * else a number of tokens that is smaller than the request. Null for a limit that passes.
 */
export function fixedLimit(refusal: string): number | null {
  const limit = /\blimit:?\s+(\d[\d,_]*)/i.exec(refusal)?.[1];
  if (limit === undefined) return null;
  if (amount(limit) === 0) return 0;
  const requested = /\brequested:?\s+(\d[\d,_]*)/i.exec(refusal)?.[1];
  const isTooLarge = requested === undefined ? /request too large/i.test(refusal) : amount(requested) > amount(limit);
  return isTooLarge ? amount(limit) : null;
}
