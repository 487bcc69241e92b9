/**
 * The body of an answer, or null when it is larger than it may be: then the rest is not read. Counts what comes out of
 * a packed body, which can be a thousand times what was sent.
 */
export async function readUpTo(most: number, { body }: Pick<Response, 'body'>): Promise<Buffer | null> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body ?? []) {
    size += chunk.length;
    if (size > most) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
