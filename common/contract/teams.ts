/*
 * Declares the team operations. Outside the desktop app, listing answers an empty list and
 * switching fails with a message; a switch needs a filled slug.
 */
import type { Team } from '../account/account.ts';
import { family, operation, outside } from './operation.ts';
import { filled, record, saying } from './shapes.ts';

export const teams = family({
  listCorvalenTeams: operation<{ teams?: Team[] }>(outside.answers({ teams: [] })),
  switchCorvalenTeam: operation<{ team: { name: string | null; slug: string } }>(
    outside.fails('Switching teams is only available in the desktop app.'),
  ).taking(record({ slug: saying('No team was chosen.', filled) })),
});
