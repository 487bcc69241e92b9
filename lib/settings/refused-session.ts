/**
 * The session that a Corvalen service has refused. It has no date of its own, so only the services know that it has ended;
 * logging in brings another one.
 */
let refused: string | null = null;

export function noteSession(token: string, isAccepted: boolean): void {
  if (!isAccepted) refused = token;
  else if (refused === token) refused = null;
}

export const isRefusedSession = (token: string | null): boolean => token !== null && token === refused;
