import { useEffect, useState } from 'react';

const PROMPT_KEY = 'corvalen:beta-feedback-prompt';

/** Whether to ask, once ever, how it went: after the first preview that was ready. */
export function useFeedbackPrompt() {
  const [isTriggered, setTriggered] = useState(false);
  useEffect(() => {
    const trigger = () => {
      if (!wasAnswered()) setTriggered(true);
    };
    window.addEventListener('corvalen:first-value', trigger);
    return () => window.removeEventListener('corvalen:first-value', trigger);
  }, []);

  const answer = () => {
    try {
      localStorage.setItem(PROMPT_KEY, 'dismissed');
    } catch {
      // Then it is only hidden until the next start.
    }
    setTriggered(false);
  };
  return { isTriggered, answer };
}

/** A storage that can't be read can't keep the answer either, so nothing is asked. */
function wasAnswered(): boolean {
  try {
    return localStorage.getItem(PROMPT_KEY) !== null;
  } catch {
    return true;
  }
}
