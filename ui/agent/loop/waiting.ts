/** The one failure that runs pass on: whoever started them cancelled them. */
export function abortFailure(): Error {
  return new DOMException('Aborted', 'AbortError');
}

export async function abortableSleep(seconds: number, signal?: AbortSignal): Promise<void> {
  if (signal?.aborted) throw abortFailure();
  await new Promise<void>((resolve, reject) => {
    const abort = () => {
      clearTimeout(timer);
      reject(abortFailure());
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', abort);
      resolve();
    }, seconds * 1000);
    signal?.addEventListener('abort', abort, { once: true });
  });
}
