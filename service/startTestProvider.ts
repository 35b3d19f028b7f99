import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { exportJWK, generateKeyPair, type JWTPayload, SignJWT } from 'jose';
import Provider from 'oidc-provider';
import { defaultRedirect } from '#contract/records/ProviderRecord.ts';

/** Starts a real OpenID provider on this machine, for tests. Whoever `visit` names signs in there, with a verified address. */
export async function startTestProvider() {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const [issuer, clientId] = [`http://127.0.0.1:${(server.address() as AddressInfo).port}`, 'quazel'];
  const { privateKey } = await generateKeyPair('RS256', { extractable: true });
  const provider = new Provider(issuer, {
    clients: [
      {
        client_id: clientId,
        application_type: 'native',
        token_endpoint_auth_method: 'none',
        redirect_uris: [defaultRedirect],
        grant_types: ['authorization_code', 'refresh_token'],
      },
    ],
    jwks: { keys: [await exportJWK(privateKey)] },
    cookies: { keys: [crypto.randomUUID()] },
    claims: { email: ['email', 'email_verified'], profile: ['given_name'] },
    features: { devInteractions: { enabled: false } },
    ttl: { AccessToken: 600, IdToken: 600, RefreshToken: 600, Interaction: 600, Session: 600, Grant: 600 },
    issueRefreshToken: () => true,
    findAccount: (_context, sub) => ({ accountId: sub, claims: () => ({ sub, email: sub, email_verified: true, given_name: 'Grace' }) }),
  });
  const answer = provider.callback();
  server.on('request', async (request, response) => {
    if (!request.url?.startsWith('/interaction/')) return answer(request, response);
    const accountId = String(request.headers.from);
    if (!accountId) return provider.interactionFinished(request, response, { error: 'access_denied' });
    const grant = new provider.Grant({ accountId, clientId });
    grant.addOIDCScope('openid email profile');
    return provider.interactionFinished(request, response, { login: { accountId }, consent: { grantId: await grant.save() } });
  });

  return {
    issuer,
    clientId,
    /** What the user does in the browser; without an address they refuse. */
    async visit(address: string, email = ''): Promise<void> {
      const cookies = new Map<string, string>();
      for (let next: string | null = address; next; ) {
        const headers = { from: email, cookie: [...cookies.values()].join('; ') };
        const response: Response = await fetch(new URL(next, issuer), { redirect: 'manual', headers });
        for (const cookie of response.headers.getSetCookie()) cookies.set(cookie.replace(/=.*/, ''), cookie.replace(/;.*/, ''));
        next = response.headers.get('location');
      }
    },
    /** A token for which the provider tells the address of this user. */
    async accessFor(accountId: string): Promise<string> {
      const grant = new provider.Grant({ accountId, clientId });
      grant.addOIDCScope('openid email profile');
      const client = await provider.Client.find(clientId);
      if (!client) throw new Error('The provider knows no Quazel');
      return new provider.AccessToken({
        accountId,
        client,
        grantId: await grant.save(),
        scope: 'openid email profile',
        gty: 'authorization_code',
      }).save();
    },
    /** A token that the provider would never give, with its key or another. */
    sign(claims: JWTPayload, key = privateKey): Promise<string> {
      const now = Math.floor(Date.now() / 1000);
      return new SignJWT({ iss: issuer, aud: clientId, iat: now, exp: now + 600, ...claims })
        .setProtectedHeader({ alg: 'RS256' })
        .sign(key);
    },
    close: () => void server.close().closeAllConnections(),
  };
}
