import { useEffect, useState } from 'react';

/** How long the screen says that something was done. */
const MOMENT_MS = 4000;

/** Whether `done`, another object each time that something has come to a good end, is still news. */
export function useMoment(done: object | null): boolean {
  const [past, setPast] = useState(done);
  useEffect(() => {
    const timer = setTimeout(() => setPast(done), MOMENT_MS);
    return () => clearTimeout(timer);
  }, [done]);
  return done !== null && done !== past;
}
