import type { OAuthClientProvider, OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js';
import type { OAuthClientMetadata, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js';
import { readSettings, writeSettings } from '../settings/settings-store.ts';
import type { AuthCallback } from './auth-callback.ts';
import type { FigmaMcpClientInfo } from './client-credentials.ts';

export const FIGMA_SCOPE = 'mcp:connect';

/** What the sign-in under way has to remember, for every provider object. Never written to disk. */
const memory: { verifier: string; discovery?: OAuthDiscoveryState } = { verifier: '' };

export const clearFigmaMcpTokens = () =>
  writeSettings({ figmaMcpAccessToken: '', figmaMcpRefreshToken: '', figmaMcpExpiresIn: undefined });

export interface SignInMeans {
  callback: AuthCallback;
  clientInfo: () => Promise<FigmaMcpClientInfo | null>;
  /** In the system browser. */
  openAddress: (address: string) => Promise<void>;
}

/** What the protocol's own library asks and keeps while it signs in to Figma, and each time that it connects. */
export class FigmaMcpAuthProvider implements OAuthClientProvider {
  readonly #means: SignInMeans;
  readonly #state: string;

  /** `state` is the sign-in's, for the one that the user begins. */
  constructor(means: SignInMeans, state = '') {
    this.#means = means;
    this.#state = state;
  }

  state(): string {
    return this.#state;
  }

  get redirectUrl(): string {
    return this.#means.callback.address;
  }

  get clientMetadata(): OAuthClientMetadata {
    return {
      client_name: 'loom-desk',
      redirect_uris: [this.redirectUrl],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
    };
  }

  async clientInformation() {
    const found = await this.#means.clientInfo();
    return found ? { client_id: found.clientId, client_secret: found.clientSecret } : undefined;
  }

  async tokens(): Promise<OAuthTokens | undefined> {
    const { figmaMcpAccessToken, figmaMcpRefreshToken, figmaMcpExpiresIn } = await readSettings();
    if (!figmaMcpAccessToken) return undefined;
    return {
      access_token: figmaMcpAccessToken,
      token_type: 'Bearer',
      refresh_token: figmaMcpRefreshToken,
      expires_in: figmaMcpExpiresIn,
    };
  }

  async saveTokens({ access_token, refresh_token = '', expires_in }: OAuthTokens): Promise<void> {
    await writeSettings({
      figmaMcpAccessToken: access_token,
      figmaMcpRefreshToken: refresh_token,
      figmaMcpExpiresIn: expires_in,
    });
  }

  async redirectToAuthorization(address: URL): Promise<void> {
    await this.#means.openAddress(address.href);
  }

  saveCodeVerifier(verifier: string): void {
    memory.verifier = verifier;
  }

  codeVerifier(): string {
    return memory.verifier;
  }

  saveDiscoveryState(discovery: OAuthDiscoveryState): void {
    // Without a network the library would go on with a guess, and keep to it for good.
    if (!discovery.authorizationServerMetadata) {
      throw new Error('Figma doesn’t say where to sign in. Check your connection, then connect Figma again.');
    }
    memory.discovery = discovery;
  }

  discoveryState(): OAuthDiscoveryState | undefined {
    return memory.discovery;
  }

  async invalidateCredentials(scope: 'all' | 'client' | 'tokens' | 'verifier' | 'discovery'): Promise<void> {
    if (scope === 'all' || scope === 'tokens') await clearFigmaMcpTokens();
    if (scope === 'all' || scope === 'verifier') memory.verifier = '';
    if (scope === 'all' || scope === 'discovery') memory.discovery = undefined;
  }
}

/**
 * For connections in the middle of other work. Nobody waits for a sign-in there: no browser opens, and the sign-in that
 * may be under way in Settings keeps its verifier.
 */
export class ConnectionAuthProvider extends FigmaMcpAuthProvider {
  override async redirectToAuthorization(): Promise<void> {}
  override saveCodeVerifier(): void {}
}
