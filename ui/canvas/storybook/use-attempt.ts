import { useState } from 'react';

/** Runs what the designer asks for; `failure` says why it failed, until the next attempt. */
export function useAttempt() {
  const [failure, setFailure] = useState<string | null>(null);
  /** Answers whether it went well. */
  const attempt = async (work: () => Promise<void>): Promise<boolean> => {
    setFailure(null);
    try {
      await work();
      return true;
    } catch (error) {
      setFailure((error as Error).message);
      return false;
    }
  };
  return { failure, attempt };
}
