import { abortFailure } from './stream-failures.ts';

/** The whole lines of a body as they come. Whoever stops reading ends the request behind it. */
export async function* textLines(response: Response, signal?: AbortSignal): AsyncGenerator<string> {
  const reader = response.body?.getReader();
  if (!reader) return;
  const decoder = new TextDecoder();
  let rest = '';
  try {
    while (true) {
      if (signal?.aborted) throw abortFailure();
      const { done, value } = await reader.read();
      if (done) return;
      const lines = (rest + decoder.decode(value, { stream: true })).split('\n');
      rest = lines.pop() ?? '';
      yield* lines;
    }
  } catch (error) {
    throw signal?.aborted ? abortFailure() : error;
  } finally {
    reader.cancel().catch(() => {});
  }
}
