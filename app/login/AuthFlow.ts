import * as client from 'openid-client';
import { isOnThisMachine, type ProviderSettings, type ProviderTokens } from '#contract/records/ProviderRecord.ts';
import { listenForRedirect } from './listen-for-redirect.ts';

type Tokens = client.TokenEndpointResponse & client.TokenEndpointResponseHelpers;

/** One sign-in with an OpenID provider, in the user's own browser. */
export class AuthFlow {
  private configuration?: client.Configuration;
  private refreshToken?: string;
  private accessTokenResponse?: Tokens;

  constructor(
    private readonly settings: ProviderSettings & { nonce: string },
    private readonly openBrowser: (address: string) => boolean,
    /** Aborting it cancels the wait for the user. */
    private readonly lifetime: AbortSignal,
  ) {}

  /** The provider's signed word for who has signed in, and the token by which it tells more about them. */
  get tokens(): ProviderTokens | undefined {
    const { id_token: token, access_token: access } = this.accessTokenResponse ?? {};
    return token && access ? { token, access } : undefined;
  }

  async fetchServiceConfiguration(): Promise<void> {
    const { issuer, clientId, clientSecret } = this.settings;
    const address = new URL(issuer);
    const execute = isOnThisMachine(address) ? [client.allowInsecureRequests] : [];
    this.configuration = await client.discovery(address, clientId, clientSecret, undefined, { execute, timeout: 15 });
    console.debug('Fetched service configuration');
  }

  /** Opens the browser and waits until the provider has answered; when the user has not consented, no tokens are held after it. */
  async makeAuthorizationRequest(username?: string): Promise<void> {
    const configuration = this.knownConfiguration();
    const { redirect, scope, nonce } = this.settings;
    const [state, codeVerifier] = [client.randomState(), client.randomPKCECodeVerifier()];
    const challenge = { code_challenge: await client.calculatePKCECodeChallenge(codeVerifier), code_challenge_method: 'S256' };
    const listener = await listenForRedirect(redirect, state, this.lifetime);
    try {
      const extras = { prompt: 'consent', access_type: 'offline', ...(username && { login_hint: username }) };
      const request = client.buildAuthorizationUrl(configuration, {
        redirect_uri: listener.address,
        scope,
        state,
        nonce,
        ...challenge,
        ...extras,
      });
      console.debug('Making authorization request ');
      if (!this.openBrowser(request.href)) throw new Error('The provider has no page to sign in on');
      const response = await listener.response;
      if (response && response.searchParams.get('error') !== 'access_denied') await this.makeRefreshTokenRequest(response, codeVerifier);
    } finally {
      listener.close();
    }
  }

  /** The access token, renewed when it has run out. @public */
  async performWithFreshTokens(): Promise<string> {
    const configuration = this.knownConfiguration();
    if (!this.refreshToken) throw new Error('Missing refreshToken.');
    if (this.accessTokenResponse && this.loggedIn()) return this.accessTokenResponse.access_token;
    return this.keep(await client.refreshTokenGrant(configuration, this.refreshToken)).access_token;
  }

  loggedIn(): boolean {
    return this.accessTokenResponse !== undefined && this.accessTokenResponse.expiresIn() !== 0;
  }

  /** The refresh token stays. */
  signOut(): void {
    this.accessTokenResponse = undefined;
  }

  /** Exchanges the code that the provider's response holds. */
  private async makeRefreshTokenRequest(response: URL, codeVerifier: string): Promise<void> {
    // The listener takes no response with another state.
    const checks = { pkceCodeVerifier: codeVerifier, expectedState: client.skipStateCheck, expectedNonce: this.settings.nonce } as const;
    this.keep(await client.authorizationCodeGrant(this.knownConfiguration(), response, checks));
  }

  private keep(tokens: Tokens): Tokens {
    this.accessTokenResponse = tokens;
    this.refreshToken = tokens.refresh_token ?? this.refreshToken;
    return tokens;
  }

  private knownConfiguration(): client.Configuration {
    if (!this.configuration) throw new Error('Unknown service configuration');
    return this.configuration;
  }
}
