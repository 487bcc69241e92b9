import { useEffect, useEffectEvent, useState } from 'react';

/**
 * What the services know, asked again whenever one of the occasions changes. Until they answer, and where they can't, it
 * is what was known before.
 */
export function useAnswer<Answer>(ask: () => Promise<Answer>, first: Answer, ...occasions: unknown[]): Answer {
  const [answer, setAnswer] = useState(first);
  const askNow = useEffectEvent(ask);
  useEffect(() => {
    let isNewest = true;
    askNow().then(
      (found) => isNewest && setAnswer(() => found),
      () => {},
    );
    return () => {
      isNewest = false;
    };
  }, [...occasions]);
  return answer;
}
