import { scripts } from '../../common/contract/scripts.ts';
import { client } from './client.ts';

const stopCommand = client(scripts.stopCommand);

/** Asks a service for work that ends with the signal. `ask` hands on the name by which the service then stops it. */
export async function untilAborted<Answer>(
  signal: AbortSignal | undefined,
  ask: (stopAs?: string) => Promise<Answer>,
): Promise<Answer> {
  if (!signal) return ask();
  signal.throwIfAborted();
  const stopAs = crypto.randomUUID();
  const stop = () => void stopCommand({ stopAs }).catch(() => {});
  signal.addEventListener('abort', stop);
  try {
    return await ask(stopAs);
  } finally {
    signal.removeEventListener('abort', stop);
  }
}
