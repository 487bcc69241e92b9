const UNIT_SECONDS: Record<string, number> = { second: 1, minute: 60, hour: 3600 };

/** The seconds that a sentence names after the first of the given phrases, as in "retry after 2 minutes". */
export function statedWait(text: string, ...phrases: string[]): number | undefined {
  const pattern = new RegExp(`(?:${phrases.join('|')})\\s+(\\d+)\\s*(second|minute|hour)?`, 'i');
  const [, count, unit = 'second'] = pattern.exec(text) ?? [];
  return count === undefined ? undefined : Number(count) * (UNIT_SECONDS[unit.toLowerCase()] as number);
}
