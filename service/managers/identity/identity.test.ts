/*
 * Runs sign-in, team membership and account claiming against a real test service and a test
 * identity provider, both started once for all tests. Most tests go through a helper that begins
 * an attempt, has the provider sign a token with its nonce, and hands both back. For teams,
 * another helper signs up an owner, names the provider, publishes the domain's record in a stubbed
 * DNS and returns a SCIM client. Since accounts, domains and environment stubs outlive a test, the
 * tests use addresses of their own and depend on the order of their steps.
 */
import dns from 'node:dns/promises';
import { generateKeyPair, type JWTPayload, UnsecuredJWT } from 'jose';
import { afterAll, expect, test, vi } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestProvider } from '../../startTestProvider.ts';
import { startTestService } from '../../startTestService.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';

const [service, provider] = await Promise.all([startTestService(), startTestProvider()]);
const authentication = service.manager<QZ_Authentication>('QZ_Authentication');
const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
// The service runs in this process and reads these variables at each call, so setting them after
// its start is early enough.
vi.stubEnv('QZ_GOOGLE_ISSUER', provider.issuer);
vi.stubEnv('QZ_GOOGLE_CLIENT_ID', provider.clientId);
afterAll(async () => {
  provider.close();
  await service.close();
});

/**
 * The claims are spread last, so a test can override any default, even the nonce. The team is
 * given as the address somebody would type, not as an id; without one the sign-in goes through
 * Google.
 */
async function signIn(email: string, claims: JWTPayload = {}, sign = provider.sign, team = '') {
  const { ticket, nonce } = await authentication.beginProviderSignIn(team ? 'sso' : 'google', team);
  return authentication.checkProviderToken(ticket, await sign({ sub: email, email, email_verified: true, nonce, ...claims }));
}

/**
 * Signing with this key gives a token with the usual claims but a signature that does not match
 * the provider's own key.
 */
const { privateKey: otherKey } = await generateKeyPair('RS256');

// Each row spoils one part of a token. A row without a sign function passes undefined, which
// selects the default of signIn. The end of 1000 counts in seconds, so it lies in the first hour
// of 1970.
test.each([
  { fault: 'another key', sign: (claims: JWTPayload) => provider.sign(claims, otherKey) },
  {
    fault: 'no signature',
    // This bypasses provider.sign, so the issuer and audience have to be filled in here.
    sign: async (claims: JWTPayload) => new UnsecuredJWT({ ...claims, iss: provider.issuer, aud: 'quazel' }).encode(),
  },
  { fault: 'another issuer', claims: { iss: 'https://other.example' } },
  { fault: 'another audience', claims: { aud: 'other' } },
  { fault: 'another party', claims: { aud: ['quazel', 'other'], azp: 'other' } },
  { fault: 'another nonce', claims: { nonce: 'other' } },
  { fault: 'an end in the past', claims: { exp: 1000 } },
])('a token with $fault signs nobody in', async ({ claims, sign }) => {
  // A bad token answers null instead of throwing, so the caller does not learn which check failed.
  expect(await signIn('ada@example.com', claims, sign)).toBeNull();
});

test('a token counts once, and not for who only knows its nonce', async () => {
  const { ticket, nonce } = await authentication.beginProviderSignIn('google', '');
  const token = await provider.sign({ sub: 'once', email: 'once@example.com', email_verified: true, nonce });
  // The nonce used as a ticket is hashed once more and matches no attempt. The ticket then works
  // once, and its second use finds the attempt gone. Wrapping the calls keeps them from starting
  // yet.
  const tries = [nonce, ticket, ticket].map((key) => () => authentication.checkProviderToken(key, token));
  const answers = [];
  // One after the other, since the expected answers depend on which try comes first.
  for (const run of tries) answers.push((await run())?.username);
  expect(answers).toEqual([undefined, 'once@example.com', undefined]);
});

test('a provider that names the address only to who shows an access token is asked there, about the same person', async () => {
  const signInWith = async (access: string) => {
    const { ticket, nonce } = await authentication.beginProviderSignIn('google', '');
    // The token names a subject but no address, so the address has to come from what the access
    // token opens.
    return authentication.checkProviderToken(ticket, await provider.sign({ sub: 'hedy@example.com', nonce }), access);
  };
  // The access token belongs to somebody other than the subject of the signed token, so the two
  // may not be combined.
  expect(await signInWith(await provider.accessFor('mallory@example.com'))).toBeNull();
  // A name cut from the address would be "hedy"; "Grace" shows that the given name was read from
  // the provider.
  expect(await signInWith(await provider.accessFor('hedy@example.com'))).toMatchObject({
    username: 'hedy@example.com',
    firstName: 'Grace',
  });
});

test('only a verified address joins its account, and the person is known from then on', async () => {
  const { username, company } = await service.signUp('bert@example.com');
  // The string 'false' is truthy in JavaScript, so a plain truth test on the claim would let it
  // through.
  for (const email_verified of [false, 'false', undefined])
    await expect(signIn(username, { email_verified })).rejects.toThrow('not verified');
  // The same company shows that the existing account was joined and no second one made.
  expect(await signIn(username)).toMatchObject({ company });
  // The address is new but the subject is the one stored a line earlier, and the subject decides.
  const user = (await signIn('moved@example.com', { sub: username })) as UserRecord;
  expect(user.username).toBe(username);
  // Two successful sign-ins with one subject leave a single entry, because the array must match in
  // length too.
  expect(await service.manager<QZ_DerezManager>('QZ_DerezManager').listConnectedApps(user)).toMatchObject([{ name: 'Google' }]);
});

test('an account that a provider made has no password, and is deleted by its credential', async () => {
  const user = (await signIn('cleo@example.com')) as UserRecord;
  // An account without a password must not open to an empty one.
  expect(await authentication.checkUser(user.username, '')).toBeNull();
  // With no password to type, the credential in the signed-in record takes its place.
  expect(await accounts.deleteAccount(user, user.password)).toBe('success');
});

test('a provider that is not set up says so', async () => {
  // No variables are stubbed for Apple, so the attempt is refused at its beginning, before any
  // ticket exists.
  await expect(authentication.beginProviderSignIn('apple', '')).rejects.toThrow('Signing in with Apple is not set up');
});

/**
 * TXT records by domain, each a list of pieces, which is the form resolveTxt answers with.
 */
const domains = new Map<string, string[][]>();
// Teams.ts calls the method on this same default export, so the spy reaches it. A domain that is
// not in the map fails with NOTFOUND, which counts there as having no records.
vi.spyOn(dns, 'resolveTxt').mockImplementation(async (domain) => domains.get(domain) ?? Promise.reject({ code: dns.NOTFOUND }));

/** Makes a team with the domain of its owner's address. */
async function createTeam(address: string) {
  // The test provider can be reached only with this set. It is set for each team because one test
  // below empties it.
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  const owner = await service.signUp(address);
  await accounts.saveSSOSettings(owner, provider.issuer, provider.clientId);
  // An unrelated record comes first, so the team's own has to be searched for. A later team of the
  // same domain replaces the record, and the domain then names that team alone.
  domains.set(address.replace(/^.*@/, ''), [['v=spf1 -all'], [(await accounts.getSSOSettings(owner)).domainRecord]]);
  const headers = { authorization: `Bearer ${await accounts.generateSCIMToken(owner)}`, 'content-type': 'application/scim+json' };
  const scim = async (method: string, path: string, body?: object) => {
    const response = await fetch(`${service.url}scim/v2/Users${path}`, { method, headers, body: body && JSON.stringify(body) });
    // A 204 has no body to parse. The status goes last, so the number of the response wins over a
    // status field in an error body.
    return { ...(response.status === 204 ? {} : await response.json()), status: response.status };
  };
  // The owner's address is typed each time, so this team's provider is asked whoever the token is
  // about.
  return { owner, scim, signInAs: (email: string) => signIn(email, {}, provider.sign, address) };
}

test("a team's provider adds members, signs them in and shuts them out", async () => {
  const { owner, scim, signInAs } = await createTeam('owner@team.example');
  const { id, status } = await scim('POST', '', { userName: 'dora@team.example', name: { givenName: 'Dora' } });
  // The filter is written in capitals to show that case does not matter in a username.
  expect([status, (await scim('GET', '?filter=userName eq "DORA@team.example"')).totalResults]).toEqual([201, 1]);
  const member = (await signInAs('dora@team.example')) as UserRecord;
  expect(member).toMatchObject({ firstName: 'Dora', company: owner.company, teamLicenseOwner: owner.username });

  await accounts.update2FA(owner, true);
  // The second value shows that the member's call leaves the owner's setting alone.
  expect([await accounts.update2FA(member, false), await accounts.get2FA(owner)]).toEqual([false, true]);
  for (const call of [accounts.generateSCIMToken, accounts.getSSOSettings]) await expect(call(member)).rejects.toThrow('Only the owner');

  // A capitalised operation and a boolean sent as text both have to be understood.
  await scim('PATCH', `/${id}`, { Operations: [{ op: 'Replace', path: 'active', value: 'False' }] });
  await expect(accounts.get2FA(member)).rejects.toThrow('Please sign in again.');
  // The token itself still holds; it is the deactivated account that is not admitted.
  expect(await signInAs(member.username)).toBeNull();
  // The entries are awaited in order: the member is deleted first, and the same address can then
  // be added again as active.
  expect([(await scim('DELETE', `/${id}`)).status, (await scim('POST', '', { userName: member.username })).active]).toEqual([204, true]);
});

test('a provider learns what it may ask, and hears of each change that was not made', async () => {
  // Sent without a token, so a provider can read these descriptions before it has one.
  const ask = async (path: string) => (await fetch(`${service.url}scim/v2/${path}`)).json();
  expect(await ask('ServiceProviderConfig')).toMatchObject({ patch: { supported: true }, bulk: { supported: false } });
  const [{ endpoint, schema }] = (await ask('ResourceTypes')).Resources;
  expect([endpoint, (await ask(`Schemas/${schema}`)).attributes.map(({ name }: { name: string }) => name)]).toEqual([
    '/Users',
    ['userName', 'name', 'active', 'emails'],
  ]);

  const { scim } = await createTeam('owner@generic.example');
  // The unknown title does not prevent the creation, whereas changing it further down is refused.
  const { id, meta } = await scim('POST', '', { userName: 'ida@generic.example', title: 'Engineer' });
  expect(meta.location).toBe(`${service.url}scim/v2/Users/${id}`);
  // JSON.stringify drops an undefined path, which gives the form of operation whose value is an
  // object of attributes.
  const change = (op: string, path: string | undefined, value?: unknown) => scim('PATCH', `/${id}`, { Operations: [{ op, path, value }] });
  // The path carries the schema as a prefix and a name in capitals; both must lead to the family
  // name.
  expect(await change('replace', `${schema}:NAME.familyName`, 'Rhodes')).toMatchObject({ status: 200, name: { familyName: 'Rhodes' } });
  expect(await change('remove', 'name.familyName')).toMatchObject({ name: { familyName: '' } });
  expect(await change('add', 'externalId', 'staff-7')).toMatchObject({ status: 200, externalId: 'staff-7' });
  expect(await scim('GET', '?filter=externalId eq "staff-7"')).toMatchObject({ totalResults: 1, Resources: [{ id }] });
  // A filter compares the whole value: "staff" does not find "staff-7".
  expect(await scim('GET', '?filter=externalId eq "staff"')).toMatchObject({ totalResults: 0 });
  expect(await change('remove', 'externalId')).not.toHaveProperty('externalId');
  const refused = { status: 400, schemas: ['urn:ietf:params:scim:api:messages:2.0:Error'] };
  expect(await change('replace', 'title', 'Boss')).toMatchObject({ ...refused, scimType: 'invalidPath' });
  // One attribute here could be changed and the other not. The operation is refused as a whole,
  // and the last check of this test finds the person still active.
  expect(await change('replace', undefined, { active: false, title: 'Boss' })).toMatchObject({ ...refused, scimType: 'invalidPath' });
  expect(await change('remove', 'userName')).toMatchObject({ ...refused, scimType: 'mutability' });
  expect(await change('replace', 'active', 'perhaps')).toMatchObject({ ...refused, scimType: 'invalidValue' });
  expect(await change('remove', 'active')).toMatchObject(refused);
  expect(await scim('POST', '', { userName: 'no address' })).toMatchObject({ ...refused, scimType: 'invalidValue' });
  expect(await scim('POST', '', { userName: 'ida@generic.example' })).toMatchObject({ status: 409, scimType: 'uniqueness' });
  // No given name was sent, so it comes from the part of the address before the @.
  expect(await scim('GET', `/${id}`)).toMatchObject({ active: true, name: { givenName: 'ida' } });
});

const post = (path: string, fields: Record<string, string>) =>
  fetch(service.url + path, { method: 'POST', body: new URLSearchParams(fields) });

/**
 * Takes the key out of the last mail the service sent, so no other mail may go out between the two
 * requests. The new password differs from the one used at sign-up, which lets tests tell them
 * apart.
 */
async function setPasswordByMail(uname: string) {
  await post('forgotPassword.jsp', { uname });
  await post('password', { key: /key=(\S+)/.exec(service.lastMail())?.[1] ?? '', password: 'battery staple' });
  return authentication.checkUser(uname, 'battery staple');
}

// Whichever way the address is proved, the same things have to be closed. Called with the address
// alone, signIn goes through Google.
test.each([
  { way: 'provider', prove: signIn },
  { way: 'link', prove: setPasswordByMail },
])("who signed up with a stranger's address keeps no way in once its owner comes by a $way", async ({ way, prove }) => {
  const address = `taken.${way}@example.com`;
  const { owner: squatter, scim, signInAs } = await createTeam(address);
  // Signing in by a provider that the account's owner named must not count as proof of the
  // address. If it did, claimAccount would return early and close nothing.
  const byOwnProvider = (await signInAs(address)) as UserRecord;
  const { database } = service.inside;
  // Written straight into the database, as only what becomes of the rows matters. The way serves
  // as an id that differs between the two runs.
  database.run("INSERT INTO automations (id, username, record, active, createDate) VALUES (?, ?, '{}', 1, 0)", way, address);
  database.run("INSERT INTO appConnections (username, app, since) VALUES (?, 'mail', 0)", address);
  const owner = (await prove(address)) as UserRecord;

  expect(database.all('SELECT 1 FROM automations WHERE username = ? AND active', address)).toEqual([]);
  expect(database.all('SELECT 1 FROM appConnections WHERE username = ?', address)).toEqual([]);
  expect(await authentication.checkUser(address, 'correct horse')).toBeNull();
  for (const former of [squatter, byOwnProvider]) await expect(accounts.get2FA(former)).rejects.toThrow('Please sign in again.');
  // The team's issuer was cleared with the claim, so the attempt fails at its beginning.
  await expect(signInAs(address)).rejects.toThrow('no single sign-on');
  // The former SCIM token is refused, while the credential of the rightful owner works.
  expect([(await scim('GET', '')).status, await accounts.get2FA(owner)]).toEqual([401, false]);
});

test('an address that was proved before keeps its password and sign-ins when a provider joins', async () => {
  const { username } = await service.signUp('proved@example.com');
  const user = (await setPasswordByMail(username)) as UserRecord;
  await signIn(username);
  // The address was verified already, so claimAccount changes nothing: the earlier credential and
  // the password both hold.
  expect([await accounts.get2FA(user), (await authentication.checkUser(username, 'battery staple'))?.username]).toEqual([false, username]);
});

test('a team takes everybody of its domain, also who is there already with boards of their own', async () => {
  const { inside } = service;
  const [squatted, early] = [await service.signUp('squatted@corp.example'), await service.signUp('early@corp.example')];
  // The difference between the two accounts: early has proved the address, squatted has not, and
  // only the latter loses its sign-in when the team takes it.
  inside.accounts.markVerified(early.username);
  const { owner, scim } = await createTeam('boss@corp.example');
  // Here everybody types their own address, so the team is found by the domain's record and not by
  // the owner's account.
  const signInAs = (email: string) => signIn(email, {}, provider.sign, email);
  const isIn = ({ username }: { username: string }) => inside.use(TeamMembers).isInTeam({ username }, owner.company);
  expect([isIn(early), isIn({ username: 'fresh@corp.example' })]).toEqual([false, false]);
  // Somebody with a company of their own keeps it and still becomes a member, as the later check
  // of isIn shows.
  expect(await signInAs(early.username)).toMatchObject({ company: early.company });
  expect(await accounts.get2FA(early)).toBe(false);
  expect(await signInAs('fresh@corp.example')).toMatchObject({ company: owner.company });
  const typed = await signIn(' fresh@corp.example', {}, provider.sign, owner.username);
  expect(typed).toMatchObject({ username: 'fresh@corp.example' });
  expect((await scim('POST', '', { userName: squatted.username })).status).toBe(201);
  await expect(accounts.get2FA(squatted)).rejects.toThrow('Please sign in again.');
  expect([isIn(early), isIn({ username: 'fresh@corp.example' }), isIn(squatted)]).toEqual([true, true, true]);
  await expect(signInAs('nobody@elsewhere.example')).rejects.toThrow('no single sign-on');

  // Whom whoever runs the service has closed stays so, and brings nobody in.
  const [{ id }] = (await scim('GET', `?filter=userName eq "${early.username}"`)).Resources;
  const setActive = async (active: boolean) => (await scim('PUT', `/${id}`, { active })).status;
  // What the team has closed itself, it may open again.
  expect([await setActive(false), await setActive(true)]).toEqual([200, 200]);
  // Closes an account from inside the service and not through the team.
  const close = (username: string) =>
    inside.rooms.changeRights(() => inside.accounts.setActive(inside.accounts.find(username) as UserRow, false));
  await close(early.username);
  // The team can neither reopen such an account nor sign in to it.
  expect([await setActive(true), await signInAs(early.username)]).toEqual([403, null]);
  await close(owner.username);
  // The token still exists, but findByToken ignores it once nobody active runs the team.
  expect((await scim('GET', '')).status).toBe(401);
  // The domain still names the team, so the attempt begins; the refusal comes when a new person
  // would be taken in.
  await expect(signInAs('late@corp.example')).rejects.toThrow('was closed');
});

test('the provider that a former owner has named is believed about the domain alone, and not about whoever runs the team next', async () => {
  const { owner, signInAs } = await createTeam('eve@left.example');
  const next = (await signInAs('next@left.example')) as UserRecord;
  expect(await signInAs(owner.username)).toMatchObject({ username: owner.username });
  // Deleting the owner also clears ssoNamedBy, so the provider stays set while nobody who runs the
  // team has named it.
  expect(await accounts.deleteAccount(owner, 'correct horse')).toBe('success');
  // Without the record, only having named the provider can vouch for an address.
  domains.delete('left.example');
  await expect(signIn(next.username, {}, provider.sign, next.username)).rejects.toThrow('Show that left.example belongs to the team');
  // Saving the same values again is enough, as setProvider records the present owner as the one
  // who named them.
  await accounts.saveSSOSettings(next, provider.issuer, provider.clientId);
  expect(await signIn(next.username, {}, provider.sign, next.username)).toMatchObject({ username: next.username });
});

test("a team's provider is no way into the service's own network", async () => {
  const { owner, signInAs } = await createTeam('prober@example.com');
  // Emptied only after the team is complete, so that the sign-in is what fails.
  vi.stubEnv('QZ_FETCH_PRIVATE', '');
  await expect(signInAs(owner.username)).rejects.toThrow('cannot reach the identity provider');
});

test('a team reaches nobody outside it, and a replaced token nothing', async () => {
  const [{ owner, scim, signInAs }, other] = [await createTeam('mallory@other.example'), await createTeam('emil@example.com')];
  const { id } = await other.scim('POST', '', { userName: 'finn@example.com' });
  // The token comes from the provider of one team but names the owner of another, and the record
  // of example.com speaks for the other team.
  await expect(signInAs('emil@example.com')).rejects.toThrow('Show that example.com belongs to the team');
  // An invitation proves nothing, nor does a seat that was accepted.
  const grace = await service.signUp('grace@example.com');
  service.addToTeam(owner, grace);
  await expect(signInAs(grace.username)).rejects.toThrow('Show that example.com belongs to the team');
  // The address is verified, but the account belongs to a team, so Google is no way in.
  await expect(signIn('finn@example.com')).rejects.toThrow('sign in with SSO');
  const add = async (userName: string) => (await scim('POST', '', { userName })).status;
  // One domain names another team and the other has no records; both are refused alike, and no
  // account is left behind.
  expect(await Promise.all(['free@example.com', 'free@nowhere.example'].map(add))).toEqual([403, 403]);
  expect(service.inside.accounts.find('free@example.com')).toBeUndefined();
  // A member of another team is reported as not found.
  expect((await scim('DELETE', `/${id}`)).status).toBe(404);
  // The new token replaces the stored hash, while the client keeps sending the header it was made
  // with.
  await accounts.generateSCIMToken(owner);
  expect((await scim('GET', '')).status).toBe(401);
});
