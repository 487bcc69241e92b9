/** How the hosted AI's refusal of an ended session is told. There is no key that the designer could look at. */
export const SESSION_ENDED = 'API error: Your Corvalen session has ended. Log in again.';

export const saysSessionEnded = (error: string): boolean => error.startsWith(SESSION_ENDED);
