/*
 * Hands both team operations on to the account library; a switch passes just the slug.
 */
import { teams } from '../common/contract/teams.ts';
import { listTeams, switchTeam } from '../lib/account/teams.ts';
import { serve } from './serve.ts';

export const registerTeamHandlers = () =>
  serve(teams, {
    listCorvalenTeams: listTeams,
    switchCorvalenTeam: ({ slug }) => switchTeam(slug),
  });
