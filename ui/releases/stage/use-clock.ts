import { useEffect, useState } from 'react';

const TICK_MS = 5000;

/** Has what says how long ago something was follow the time, also while nothing else happens. */
export function useClock(): void {
  const [, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, []);
}
