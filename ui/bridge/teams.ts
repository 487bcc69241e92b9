/*
 * Lists the teams, as an empty list when the reply has none, and switches by slug.
 */
import { teams } from '../../common/contract/teams.ts';
import { client } from './client.ts';

export const listCorvalenTeams = client(
  teams.listCorvalenTeams,
  () => undefined,
  (reply) => reply.teams ?? [],
);
export const switchCorvalenTeam = client(teams.switchCorvalenTeam, (slug: string) => ({ slug }));
