/*
 * Talks to a running service over HTTP and through its managers to see who gets an account, how an
 * address is confirmed and when password guesses are cut off. The tests share one service and
 * build on each other: the first makes its first account, and the last guesses at the account that
 * the one before it has made. Only the second starts a service of its own, because it needs one
 * without accounts.
 */
import { request } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { publicAddress } from '../../base/origins.ts';
import { startTestService } from '../../startTestService.ts';
import { Newcomers } from './Newcomers.ts';

// These tests are about who gets into a service that other computers reach.
const report = vi.spyOn(console, 'error').mockReturnValue();
/**
 * The spy has to be in place before this start, because the first test finds its key in what the
 * spy has recorded.
 */
const service = await startTestService();
afterAll(() => service.close());
const testForTeams = test.runIf(publicAddress);
const { checkUserDesktop } = service.manager<QZ_Authentication>('QZ_Authentication');
const password = 'correct horse';

/** Posts fields as the proxy that speaks TLS passes them on. */
function post(path: string, fields: Record<string, string>, address = '203.0.113.1'): Promise<string> {
  const headers = { 'X-Forwarded-For': `198.51.100.9, ${address}`, 'Content-Type': 'application/x-www-form-urlencoded' };
  return new Promise((resolve, reject) => {
    const asking = request(service.url.replace('localhost', '127.0.0.1') + path, { method: 'POST', headers });
    // Status and body become one string, so a single pattern checks both; an empty body leaves
    // '204 ' with its space.
    asking
      .on('response', (response) => text(response).then((answer) => resolve(`${response.statusCode} ${answer}`), reject))
      .on('error', reject);
    asking.end(String(new URLSearchParams(fields)));
  });
}

const signUp = (username: string, key = '') => post('signup', { username, firstName: 'Ada', password, key });
const keyIn = (text: string) => /key=(\S+)/.exec(text)?.[1] ?? '';

testForTeams('the first account needs the key that the service prints, and then there is nobody without an invitation', async () => {
  const key = keyIn(report.mock.calls.flat().join('\n'));
  expect(await signUp('ada@example.com', 'guess')).toMatch(/^403 The first account/);
  expect(await signUp('ada@example.com', key)).toBe('204 ');
  // The key worked one line earlier. With an account in place it no longer helps, and the answer
  // speaks of an invitation instead.
  expect(await signUp('eve@elsewhere.example', key)).toMatch(/^403 .*invitation/);
  const ada = (await checkUserDesktop('ada@example.com', password, true)) as UserRecord;

  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
  await projects.addCollaborator(ada, 'board', 'grace@elsewhere.example', 'Editor');
  // The key comes from the latest mail, so nothing that sends another may be put between the
  // invitation and this line.
  expect(await post('join', { key: keyIn(service.lastMail()), firstName: 'Grace', password })).toBe('204 ');
  expect(await checkUserDesktop('grace@elsewhere.example', password, true)).toMatchObject({ firstName: 'Grace' });
});

testForTeams('whoever was alone with the service on one computer is known when its data comes to a server, and nobody else', async () => {
  const moved = await startTestService();
  onTestFinished(() => moved.close());
  const { accounts } = moved.inside;
  const arrive = (firstName: string) => {
    accounts.create({ username: `${firstName}@elsewhere.example`, firstName, lastName: '' });
    // Runs after each new account, yet only the second gets the mark: Ida was alone when it first
    // ran, Eve was not.
    moved.inside.use(Newcomers).greetFirst();
    return accounts.find(`${firstName}@elsewhere.example`)?.firstName;
  };
  expect([arrive('Ida'), arrive('Eve')]).toEqual(['Ida', 'Eve (not confirmed)']);
});

testForTeams(
  'an address of a domain that a setting names gets an account by its mail, however often a stranger has asked for it',
  async () => {
    const ask = (word: string) => post('signup', { username: 'emil@example.com', firstName: 'Emil', password: word }, '192.0.2.1');
    for (let time = 0; time < 8; time++) await ask('known to Eve');
    expect(await signUp('emil@example.com')).toMatch(/^200 .*emil@example.com.* Its link makes your account\.$/);
    expect(await checkUserDesktop('emil@example.com', password, true)).toBeNull();
    const key = keyIn(service.lastMail());
    expect(await post('confirm', { key, password })).toBe('204 ');
    expect(await post('confirm', { key, password })).toMatch(/^422 This link was used/);
    // The password that counts is the one sent with the link, not one from the requests before it.
    expect(await checkUserDesktop('emil@example.com', 'known to Eve', true)).toBeNull();
    expect(await checkUserDesktop('emil@example.com', password, true)).toMatchObject({ username: 'emil@example.com' });
    // A second request does not tell that there is an account; its owner gets a mail.
    expect(await signUp('emil@example.com')).toMatch(/^200 .*Its link/);
    expect(service.lastMail()).toMatch(/^To: emil@example.com\nSubject: Set a new/);
  },
);

testForTeams('who guesses a password closes the door to their own network, and to nobody else', async () => {
  // Parameters travel as JSON text, hence the inner quotes around the address and the
  // JSON.stringify for the password.
  const call = { 'c0-id': '0', 'c0-scriptName': 'QZ_Authentication', 'c0-methodName': 'checkUserDesktop', 'c0-param2': 'true' };
  const guess = (address: string, word: string) =>
    post('remote/plain/x', { ...call, 'c0-param0': '"emil@example.com"', 'c0-param1': JSON.stringify(word) }, address);
  // If all were sent at once, a slow machine would cut the connection before the last one's turn.
  for (let time = 0; time < 100; time += 10)
    await Promise.all(Array.from({ length: 10 }, (_, place) => guess(`2001:db8:0:1::${time + place}`, 'guess')));
  // Written out, this is 2001:db8:0:1:0:0:0:1, in the same /64 as the addresses ::0 to ::99 that
  // guessed. Even the right password is refused from there.
  expect(await guess('2001:db8::1:0:0:0:1', password)).toContain('Too many attempts');
  expect(await guess('2001:db8:1:2::1', password)).toContain('"username":"emil@example.com"');
  expect(await guess('203.0.113.7', password)).toContain('"username":"emil@example.com"');
});
