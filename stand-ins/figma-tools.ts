/*
 * Puts an OAuth code flow with PKCE in front of a JSON-RPC tool endpoint, all in memory. A client
 * reads the two discovery documents, gets a code from the authorize route, trades it for tokens,
 * and sends the access token with its calls. The private stores link these steps: the request
 * filed under a code is checked at the exchange, and only access tokens recorded there open the
 * tool endpoint. The public switches and answers are read per request, so they can be changed
 * while the server runs.
 */
import { createHash, randomBytes } from 'node:crypto';
import { type Answer, StandInServer } from './stand-in-server.ts';

interface Call {
  name: string;
  arguments: Record<string, unknown>;
}

const text = (words: string) => ({ content: [{ type: 'text', text: words }] });

/**
 * Figma's tool server with its sign-in, which demands what the real one does: a client that it knows, PKCE, and the
 * scope. Its consent page agrees at once.
 */
export class FigmaToolServer extends StandInServer {
  readonly clientId = 'corvalen-desktop';
  /** What the tools were asked, in order. */
  readonly calls: Call[] = [];
  /** What they answer, by name. */
  readonly answers: Record<string, unknown> = {
    get_design_context: text('const TicketCard = { fontFamily: "Inter", color: "#0A5CD6", padding: 16 }'),
    get_metadata: text('<canvas id="0:1" name="Page"><frame id="12:34" name="Ticket card" /></canvas>'),
    get_variable_defs: text('{"color/primary":"#0a5cd6","space/small":"8px"}'),
    get_screenshot: { content: [{ type: 'image', data: 'iVBORw0KGgo=', mimeType: 'image/png' }] },
    whoami: text('Mara Lind, Full seat'),
  };
  /** How long the access tokens last that it gives out, in seconds. 0: they have expired when they arrive. */
  lifetime = 3600;
  /** Refuses to renew, as for an account that was closed. */
  isAccountClosed = false;
  /** Gives out no tokens, whatever code it gets. */
  isTokenless = false;
  /** The user refuses on the consent page. */
  isRefusing = false;
  /**
   * Keeps the whole authorize query under its code, because the exchange needs the challenge from
   * it.
   */
  readonly #codes = new Map<string, URLSearchParams>();
  /**
   * Holds no times: a token works as long as it is in this set.
   */
  readonly #accessTokens = new Set<string>();
  readonly #refreshTokens = new Set<string>();

  constructor() {
    super();
    // The pattern has no end anchor, so it also matches when a resource path follows. The address
    // is read when a request comes, not while the constructor runs.
    this.on('GET', /^\/\.well-known\/oauth-protected-resource/, () => ({
      body: {
        resource: `${this.address}/mcp`,
        authorization_servers: [this.address],
        scopes_supported: ['mcp:connect'],
      },
    }));
    this.on('GET', /^\/\.well-known\/oauth-authorization-server/, () => ({
      body: {
        issuer: this.address,
        authorization_endpoint: `${this.address}/authorize`,
        token_endpoint: `${this.address}/token`,
        response_types_supported: ['code'],
        code_challenge_methods_supported: ['S256'],
        token_endpoint_auth_methods_supported: ['none', 'client_secret_post'],
      },
    }));
    this.on('GET', '/authorize', ({ query }) => this.#authorize(new URLSearchParams(query)));
    this.on('POST', '/token', ({ body }) => this.#exchange(new URLSearchParams(String(body))));
    this.on('POST', '/mcp', ({ headers, body }) => this.#serve(headers.authorization, body as Message));
  }

  #authorize(asked: URLSearchParams): Answer {
    const isSound =
      asked.get('client_id') === this.clientId &&
      asked.get('scope') === 'mcp:connect' &&
      asked.get('code_challenge_method') === 'S256';
    // Answered directly, without a redirect, when client, scope or challenge method differs.
    if (!isSound) return { status: 400, body: { error: 'invalid_request' } };
    const code = randomBytes(8).toString('hex');
    this.#codes.set(code, asked);
    // A refusal travels by the same redirect as a code, so the client learns of it at its
    // callback.
    const answer = this.isRefusing ? 'error=access_denied' : `code=${code}`;
    const state = asked.has('state') ? `&state=${asked.get('state')}` : '';
    return { status: 302, headers: { location: `${asked.get('redirect_uri')}?${answer}${state}` } };
  }

  #exchange(form: URLSearchParams): Answer {
    const refused = { status: 400, body: { error: 'invalid_grant' } };
    // Deleting looks the token up and spends it in one step. It runs before the check for a closed
    // account, so a refused renewal uses the token up too. Renewed access tokens get 3600 seconds
    // whatever the lifetime field says, so a lifetime of 0 affects only the first one.
    if (form.get('grant_type') === 'refresh_token') {
      // Each can be used once.
      const isKnown = this.#refreshTokens.delete(form.get('refresh_token') ?? '');
      return isKnown && !this.isAccountClosed ? this.#tokens(3600) : refused;
    }
    const asked = this.#codes.get(form.get('code') ?? '');
    // PKCE's S256: the base64url form of the verifier's SHA-256 has to equal the challenge sent
    // earlier. For an unknown code there is no challenge to compare, so the result is a refusal.
    const challenge = createHash('sha256')
      .update(form.get('code_verifier') ?? '')
      .digest('base64url');
    return asked?.get('code_challenge') === challenge && !this.isTokenless ? this.#tokens(this.lifetime) : refused;
  }

  #tokens(lifetime: number): Answer {
    const [access, refresh] = [randomBytes(8).toString('hex'), randomBytes(8).toString('hex')];
    // With a lifetime of 0 the token is handed out but not recorded. Its first use gets a 401, and
    // the client has to renew with the refresh token, which is recorded either way.
    if (lifetime > 0) this.#accessTokens.add(access);
    this.#refreshTokens.add(refresh);
    return {
      body: { access_token: access, refresh_token: refresh, token_type: 'Bearer', expires_in: lifetime },
    };
  }

  #serve(authorization: string | undefined, { id, method, params }: Message): Answer {
    // Comes before everything else, so even initialize and notifications need a valid access
    // token.
    if (!this.#accessTokens.has(authorization?.replace('Bearer ', '') ?? '')) {
      return { status: 401, headers: { 'www-authenticate': 'Bearer error="invalid_token"' } };
    }
    // A JSON-RPC message without an id is a notification, which gets no result.
    if (id === undefined) return { status: 202, body: '' };
    if (method === 'initialize') {
      const result = {
        protocolVersion: '2025-06-18',
        capabilities: { tools: {} },
        serverInfo: { name: 'stand-in', version: '1' },
      };
      return { body: { jsonrpc: '2.0', id, result } };
    }
    // Any other method with an id is read as a tool call. It is recorded before the lookup, so
    // calls to unknown tools show up in the list as well.
    const call = params as unknown as Call;
    this.calls.push(call);
    const result = this.answers[call.name];
    return result
      ? { body: { jsonrpc: '2.0', id, result } }
      : { body: { jsonrpc: '2.0', id, error: { code: -32602, message: `Unknown tool: ${call.name}` } } };
  }
}

/**
 * The id is absent in notifications, and #serve tells them apart by that.
 */
interface Message {
  id?: number;
  method: string;
  params: Record<string, unknown>;
}
