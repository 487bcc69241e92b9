/** For a model: what is too long for it ends with a word on that. */
export function cutText(text: string, longest: number, note = '…(truncated)'): string {
  return text.length > longest ? `${text.slice(0, longest)}\n${note}` : text;
}
