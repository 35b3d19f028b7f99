import { afterAll, expect, test, vi } from 'vitest';
import { defaultRedirect } from '#contract/records/ProviderRecord.ts';
import { startTestProvider } from '#service/startTestProvider.ts';
import { AuthFlow } from './AuthFlow.ts';

const provider = await startTestProvider();
afterAll(provider.close);

async function signIn(browse: (address: string, cancel: () => void) => unknown, redirect = defaultRedirect): Promise<AuthFlow> {
  const waiting = new AbortController();
  const open = (address: string) => Boolean(Promise.resolve(browse(address, () => waiting.abort())));
  const flow = new AuthFlow({ ...provider, redirect, scope: 'openid email', nonce: 'nonce' }, open, waiting.signal);
  await flow.fetchServiceConfiguration();
  await flow.makeAuthorizationRequest('ada@example.com');
  return flow;
}

test('a held token is used without a request, and renewed once it is forgotten', async () => {
  const flow = await signIn((address) => provider.visit(address, 'ada@example.com'));
  const requests = vi.spyOn(globalThis, 'fetch');
  const held = await flow.performWithFreshTokens();
  expect(requests).not.toHaveBeenCalled();
  flow.signOut();
  expect([flow.loggedIn(), (await flow.performWithFreshTokens()) === held, flow.loggedIn()]).toEqual([false, false, true]);
});

test.each([
  { user: 'refuses', browse: (address: string) => provider.visit(address) },
  { user: 'cancels', browse: (_address: string, cancel: () => void) => cancel() },
])('when the user $user there is no token, and no text stands in for one', async ({ browse }) => {
  const flow = await signIn(browse);
  expect(flow.tokens).toBeUndefined();
  await expect(flow.performWithFreshTokens()).rejects.toThrow('Missing refreshToken.');
});

test('a forged response neither signs in nor ends the wait', async () => {
  const flow = await signIn(async (address) => {
    await fetch(`${new URL(address).searchParams.get('redirect_uri')}?code=forged&state=guess`);
    await provider.visit(address, 'ada@example.com');
  });
  expect(flow.loggedIn()).toBe(true);
});

test('a port that is taken fails before the browser opens', async () => {
  const browse = vi.fn();
  await expect(signIn(browse, `${provider.issuer}/callback`)).rejects.toThrow('EADDRINUSE');
  expect(browse).not.toHaveBeenCalled();
});
