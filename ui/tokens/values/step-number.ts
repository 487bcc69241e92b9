/** The text with its leading number changed; null for text that begins with none. Decimals stay as fine as they were. */
export function stepNumber(text: string, by: number): string | null {
  const [, number, rest] = /^([+-]?(?:\d+\.?\d*|\.\d+))([a-z%]*)$/i.exec(text.trim()) ?? [];
  if (number === undefined) return null;
  const decimals = number.split('.')[1]?.length ?? 0;
  return `${(Number(number) + by / 10 ** decimals).toFixed(decimals)}${rest}`;
}
