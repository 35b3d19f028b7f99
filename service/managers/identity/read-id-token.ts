import { z } from 'zod';
import { isSecureAddress, type ProviderSettings } from '#contract/records/ProviderRecord.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { Refusal } from '../../Refusal.ts';

const discovery = z.object({ issuer: z.string(), jwks_uri: z.string().refine(isSecureAddress) });
const name = z.string().transform((text) => text.trim().slice(0, 100));
/** Some providers write it as a text, and many a team's own says nothing. */
const isTrue = z.union([z.boolean(), z.stringbool()]).optional();
const claims = z.object({
  iss: z.string(),
  sub: z.string().min(1),
  nonce: z.string(),
  azp: z.string().optional(),
  email: z.string().default(''),
  email_verified: isTrue,
  /** Microsoft's word for the same. */
  xms_edov: isTrue,
  given_name: name.catch(''),
  family_name: name.catch(''),
});
export type Claims = z.output<typeof claims>;

/** What the provider says about the user; undefined unless it has signed this lately, for Quazel and for this very sign-in. */
export async function readIdToken(
  token: string,
  { issuer, clientId, nonce }: ProviderSettings & { nonce: string },
  isNamedByUser: boolean,
): Promise<Claims | undefined> {
  const { createLocalJWKSet, jwtVerify } = await import('jose');
  const keys = await fetchKeys(issuer, !isNamedByUser).catch(() =>
    Promise.reject(new Refusal('The service cannot reach the identity provider.')),
  );
  try {
    const expected = {
      issuer: spellings(issuer),
      audience: clientId,
      maxTokenAge: '15 minutes',
      clockTolerance: 60,
      requiredClaims: ['exp'],
    };
    const said = claims.parse((await jwtVerify(token, createLocalJWKSet(keys), expected)).payload);
    return said.nonce === nonce && (said.azp ?? clientId) === clientId ? said : undefined;
  } catch {
    return undefined;
  }
}

async function fetchKeys(issuer: string, mayBePrivate: boolean) {
  const limits = { largest: 2 ** 20, patience: 10_000, refusesRedirects: true, mayBePrivate };
  const fetchJSON = async (address: string) => JSON.parse(String((await fetchOutside(address, limits)).body));
  const found = discovery.parse(await fetchJSON(`${spellings(issuer)[0]}/.well-known/openid-configuration`));
  if (!spellings(issuer).includes(found.issuer)) throw new Error('Another provider has answered');
  return fetchJSON(found.jwks_uri);
}

/** Without and with a slash at its end. */
const spellings = (issuer: string) => ['', '/'].map((end) => issuer.replace(/\/$/, '') + end);
