/*
 * Lists the user's teams and switches between them. Both start from `accountAccess`, which fails
 * with the same sentence when nobody is signed in. A switch asks the control plane for a session
 * of the other team and writes the settings only once a usable one has come back.
 */
import type { Team } from '../../common/account/account.ts';
import { isHostedProvider } from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { accountAccess, askControlPlane } from './control-plane.ts';

const SIGNED_OUT = 'Sign in to Corvalen to switch teams.';

export async function listTeams(): Promise<{ teams: Team[] }> {
  const access = await accountAccess(SIGNED_OUT);
  const { teams } = await askControlPlane(access, '/api/teams', { failure: 'Could not load your teams.' });
  // Anything but a list counts as no teams; the entries themselves aren't checked.
  return { teams: Array.isArray(teams) ? (teams as Team[]) : [] };
}

/** A session belongs to one team: the other team's takes the place of the present one, which ends with the answer. */
export async function switchTeam(wanted: string): Promise<{ team: { name: string | null; slug: string } }> {
  const slug = wanted.trim();
  const access = await accountAccess(SIGNED_OUT);
  // The empty body makes this a POST. The slug is encoded, so `studio five` asks for
  // `/api/teams/studio%20five/session`.
  const answer = await askControlPlane(access, `/api/teams/${encodeURIComponent(slug)}/session`, {
    body: {},
    failure: 'Could not switch teams.',
  });
  const sessionToken = filledText(answer.sessionToken);
  if (!sessionToken) throw new Error('The control plane did not return a session for that team.');
  const team = fieldsOf(answer.team);
  const user = fieldsOf(answer.user);
  // When the answer lacks a slug, the one asked for is kept, so `slug` is always text.
  const chosen = { name: filledText(team.name), slug: filledText(team.slug) ?? slug };
  // Missing texts are written as empty ones. Left out, the former team's or user's values would
  // stay beside the new session.
  await writeSettings({
    corvalenSessionToken: sessionToken,
    corvalenTeamName: chosen.name ?? '',
    corvalenTeamSlug: chosen.slug,
    corvalenUserName: filledText(user.name) ?? '',
    corvalenUserEmail: filledText(user.email) ?? '',
    corvalenUserAvatar: filledText(user.avatar) ?? '',
    // Older installations kept the session here, and that one has just ended.
    ...(isHostedProvider(access.settings.provider) && { apiKey: '' }),
  });
  return { team: chosen };
}
