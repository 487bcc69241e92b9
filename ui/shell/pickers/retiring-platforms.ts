import { useState } from 'react';
import { useAttempt } from '../../store/attempt.ts';

/** A platform that the project's cloud copy holds and this machine has no library for. */
export interface CloudOnlyPlatform {
  id: string;
  name: string;
}

export type Retiring = ReturnType<typeof useRetiring>;

/** Lives in the picker, not in its list: a removal goes on while the list is closed. */
export function useRetiring(onRetire: ((id: string) => Promise<void>) | undefined) {
  const [confirming, setConfirming] = useState<string | null>(null);
  const [removing, setRemoving] = useState<string | null>(null);
  const { error, attempt, clearError } = useAttempt();
  const ask = (id: string | null) => {
    clearError();
    setConfirming(id);
  };
  const remove = async (id: string) => {
    if (!onRetire) return;
    setRemoving(id);
    if (await attempt(() => onRetire(id))) setConfirming(null);
    setRemoving(null);
  };
  return { confirming, removing, error, ask, remove, reset: () => ask(null) };
}
