/*
 * Plays the account side of a control plane from memory: sign-in by browser redirect or by device
 * code, teams, feedback and accepted terms. Connecting, an approved device poll and a team switch
 * all end in openSession, which files a random token with its team. The routes wrapped in signedIn
 * look that token up again, so the stored team decides what a request sees. A device sign-in has
 * to run in order: start, approve, poll. The public maps show what has arrived without another
 * request.
 */
import { randomUUID } from 'node:crypto';
import type { Team } from '../common/account/account.ts';
import { type Answer, type ReceivedRequest, StandInServer, tokenOf } from './stand-in-server.ts';

type Member = Required<Pick<Team, 'slug' | 'name' | 'roleLabel'>>;

/** The control plane's account side: one user, in two teams. Its sign-in page approves by itself. */
export class ControlPlane extends StandInServer {
  /**
   * While the avatar is null, the connect redirect leaves it out, but the JSON of a session still
   * carries it as null.
   */
  readonly user = { name: 'Mira Okafor', email: 'mira@northwind.example', avatar: null as string | null };
  /**
   * Order counts: the connect page and the device poll both sign in to the first team. The connect
   * page takes its token from openSession's default slug, so that default and the first entry must
   * name the same team.
   */
  readonly teams: Member[] = [
    { slug: 'northwind', name: 'Northwind', roleLabel: 'Owner' },
    { slug: 'harbour-labs', name: 'Harbour Labs', roleLabel: 'Member' },
  ];
  /** What came in, by the id that a repeated send bears again. */
  readonly feedback = new Map<string, Record<string, unknown>>();
  /**
   * The key joins install id and terms version with a space, so the same pair sent again replaces
   * its record instead of adding one.
   */
  readonly acceptances = new Map<string, Record<string, unknown>>();
  /** Device sign-ins under way; approved ones answer the next poll with a session. */
  readonly devices = new Map<string, { approved: boolean }>();
  /**
   * Leads from a token to the team it is signed in to. An entry goes away only when its session
   * switches teams.
   */
  readonly #sessions = new Map<string, Member>();

  constructor() {
    super();
    this.on('GET', '/corvalen/desktop/connect', ({ query }) => this.#connectPage(query));
    this.on('POST', '/corvalen/device/start', () => this.#startDevice());
    this.on('GET', '/corvalen/device', ({ query }) => this.#approveDevice(query.code ?? ''));
    this.on('POST', '/corvalen/device/poll', ({ body }) => this.#pollDevice(field(body, 'deviceCode')));
    this.on(
      'GET',
      '/api/teams',
      this.signedIn((team) => ({ body: { teams: this.#teamList(team) } })),
    );
    // The slug is known only once the path has matched, so the guard is built per request. The
    // same request goes to the guard and to #switchTeam, which needs its token to end the old
    // session.
    this.on('POST', /^\/api\/teams\/([^/]+)\/session$/, (request, [slug = '']) =>
      this.signedIn(() => this.#switchTeam(request, decodeURIComponent(slug)))(request),
    );
    this.on(
      'POST',
      '/api/feedback',
      this.signedIn((_team, { body }) => this.#takeFeedback(body)),
    );
    // Needs no session, so terms can be accepted before anybody signs in.
    this.on('POST', '/api/terms-acceptances', ({ body }) => {
      this.acceptances.set(
        `${field(body, 'install_id')} ${field(body, 'terms_version')}`,
        body as Record<string, unknown>,
      );
      return { status: 201 };
    });
    // A page in an ordinary browser asks from another origin.
    this.on('OPTIONS', /./, () => ({
      headers: { 'access-control-allow-headers': '*, authorization', 'access-control-allow-methods': '*' },
    }));
  }

  /** A session without the browser, for whoever only needs to be signed in. */
  openSession(slug = 'northwind'): string {
    // An unknown slug is a mistake of the caller and throws. #switchTeam looks the team up first,
    // so that a request gets a 404 instead.
    const team = this.teams.find((candidate) => candidate.slug === slug);
    if (!team) throw new Error(`No such team: ${slug}`);
    const token = `session-${randomUUID()}`;
    this.#sessions.set(token, team);
    return token;
  }

  /** Makes a route answer only requests that bear a session. */
  signedIn(answer: (team: Member, request: ReceivedRequest) => Answer): (request: ReceivedRequest) => Answer {
    return (request) => {
      // Looked up anew for each request, so a token that a team switch has removed gets a 401 from
      // then on.
      const team = this.#sessions.get(tokenOf(request));
      return team ? answer(team, request) : { status: 401, body: { error: 'Your session has ended. Sign in again.' } };
    };
  }

  #connectPage({ callback_url: callback = '', state = '' }: Record<string, string>): Answer {
    const [team] = this.teams as [Member];
    // The callback has to be an absolute URL, because the constructor throws on anything else.
    const target = new URL(callback);
    const { name, email, avatar } = this.user;
    const session = {
      state,
      session_token: this.openSession(),
      team_name: team.name,
      team_slug: team.slug,
      user_name: name,
      user_email: email,
      ...(avatar && { user_avatar: avatar }),
    };
    // Setting parameters on the parsed URL encodes the values and keeps whatever query the
    // callback already had, except for parameters of the same names.
    for (const [key, value] of Object.entries(session)) target.searchParams.set(key, value);
    return page(`<meta http-equiv="refresh" content="0;url=${escaped(target.href)}">
      <h1>Connecting Corvalen</h1><a href="${escaped(target.href)}">Continue</a>`);
  }

  #startDevice(): Answer {
    const deviceCode = randomUUID();
    this.devices.set(deviceCode, { approved: false });
    const verificationUrl = `${this.address}/corvalen/device?code=${deviceCode}`;
    return { body: { deviceCode, verificationUrl, expiresIn: 600, interval: 1 } };
  }

  #approveDevice(code: string): Answer {
    // An unknown code changes nothing and only gets a different page. Approving the same code
    // twice has no further effect.
    const device = this.devices.get(code);
    if (device) device.approved = true;
    return page(device ? '<h1>Corvalen connected</h1>' : '<h1>This code is not known</h1>');
  }

  #pollDevice(code: string): Answer {
    // Three outcomes for a polling client: 403 for an unknown code, 202 while approval is pending,
    // and a session once it is given.
    const device = this.devices.get(code);
    if (!device) return { status: 403, body: { error: 'This code is not known.' } };
    return device.approved ? { body: this.#session(this.teams[0] as Member) } : { status: 202 };
  }

  #teamList(current: Member): Team[] {
    // Copies each team, so that the mark for one session's current team doesn't end up in the
    // shared list.
    return this.teams.map((team) => ({ ...team, current: team.slug === current.slug }));
  }

  #switchTeam(request: ReceivedRequest, slug: string): Answer {
    const team = this.teams.find((candidate) => candidate.slug === slug);
    // Checked before the old token is deleted: a switch to an unknown team leaves the caller
    // signed in where it was.
    if (!team) return { status: 404, body: { error: 'You are not a member of that team.' } };
    this.#sessions.delete(tokenOf(request));
    return { body: this.#session(team) };
  }

  #session({ slug, name }: Member) {
    return { sessionToken: this.openSession(slug), team: { slug, name }, user: this.user };
  }

  #takeFeedback(body: unknown): Answer {
    const id = field(body, 'submission_id');
    // The first record under an id stays, and a repeat is answered like the original. Ids follow
    // insertion order, which a Map keeps: the first submission gets 1041, the second 1042, and the
    // first sent again still 1041. Removing entries would shift the later ids.
    if (!this.feedback.has(id)) this.feedback.set(id, body as Record<string, unknown>);
    return { status: 201, body: { id: 1041 + [...this.feedback.keys()].indexOf(id) } };
  }
}

export function controlPlane(): ControlPlane {
  return new ControlPlane();
}

function field(body: unknown, name: string): string {
  // A body that is null or undefined, or a field that is missing or null, gives an empty string.
  // Other values are turned into text, so 7 becomes "7".
  return String((body as Record<string, unknown> | null)?.[name] ?? '');
}

function page(content: string): Answer {
  return {
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: `<!doctype html><meta charset="utf-8"><title>Control plane stand-in</title>${content}`,
  };
}

function escaped(text: string): string {
  // The ampersand has to go first. Otherwise a quote, already turned into &quot;, would become
  // &amp;quot;.
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
}
