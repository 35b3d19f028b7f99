import { z } from 'zod';
import { cutText } from '#contract/cut-text.ts';
import { isSecureAddress, type ProviderSettings, type ProviderTokens } from '#contract/records/ProviderRecord.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { Refusal } from '../../Refusal.ts';

const safeAddress = z.string().refine(isSecureAddress);
const discovery = z.object({ issuer: z.string(), jwks_uri: safeAddress, userinfo_endpoint: safeAddress.optional() });
type Discovery = z.output<typeof discovery>;
const name = z.string().transform((text) => cutText(text.trim(), 100));
/** Some providers write it as a text, and many a team's own says nothing. */
const isTrue = z.union([z.boolean(), z.stringbool()]).optional();
const claims = z.object({
  iss: z.string(),
  sub: z.string().min(1),
  nonce: z.string(),
  azp: z.string().optional(),
  /** Directories keep blanks that somebody has typed there: with one it would name another account. */
  email: z.string().trim().default(''),
  email_verified: isTrue,
  /** Microsoft's word for the same. */
  xms_edov: isTrue,
  given_name: name.catch(''),
  family_name: name.catch(''),
});
export type Claims = z.output<typeof claims>;

/** What the provider says about the user; undefined unless it has signed this lately, for Quazel and for this very sign-in. */
export async function readIdToken(
  { token, access }: ProviderTokens,
  { issuer, clientId, nonce }: ProviderSettings & { nonce: string },
  isNamedByUser: boolean,
): Promise<Claims | undefined> {
  const { createLocalJWKSet, jwtVerify } = await import('jose');
  const ask = async (address: string, headers = {}) => {
    const limits = { largest: 2 ** 20, patience: 10_000, refusesRedirects: true, mayBePrivate: !isNamedByUser, headers };
    return JSON.parse(String((await fetchOutside(address, limits)).body));
  };
  const unreachable = () => Promise.reject(new Refusal('The service cannot reach the identity provider.'));
  const provider = await discover(issuer, ask).catch(unreachable);
  const keys = await ask(provider.jwks_uri).catch(unreachable);
  try {
    const expected = {
      issuer: spellings(issuer),
      audience: clientId,
      maxTokenAge: '15 minutes',
      clockTolerance: 60,
      requiredClaims: ['exp'],
    };
    const { payload } = await jwtVerify(token, createLocalJWKSet(keys), expected);
    const said = claims.parse(payload);
    if (said.nonce !== nonce || (said.azp ?? clientId) !== clientId) return undefined;
    if (said.email || !access || !provider.userinfo_endpoint) return said;
    // Most providers tell the address only to whoever shows the access token.
    const more = await ask(provider.userinfo_endpoint, { authorization: `Bearer ${access}` });
    return more.sub === said.sub ? claims.parse({ ...more, ...payload }) : undefined;
  } catch {
    return undefined;
  }
}

async function discover(issuer: string, ask: (address: string) => Promise<unknown>): Promise<Discovery> {
  const found = discovery.parse(await ask(`${spellings(issuer)[0]}/.well-known/openid-configuration`));
  if (!spellings(issuer).includes(found.issuer)) throw new Error('Another provider has answered');
  return found;
}

/** The address of an issuer without and with a slash at its end: providers use both. */
const spellings = (issuer: string) => ['', '/'].map((end) => issuer.replace(/\/$/, '') + end);
