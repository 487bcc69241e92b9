import { useEffect, useState } from 'react';

const PAUSE_MS = 700;

/** Whether the text has just changed. What is half typed has no fault yet that would be worth telling. */
export function useIsTyping(text: string): boolean {
  const [rested, setRested] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setRested(text), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return rested !== text;
}
