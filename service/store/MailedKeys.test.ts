import { afterAll, expect, test } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_UserManager } from '#contract/managers/QZ_UserManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestPost } from '../startTestPost.ts';
import { startTestService } from '../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const ada = await service.signUp('ada@example.com');
const account = service.manager<QZ_AccountManager>('QZ_AccountManager', ada);

async function inviteDora() {
  const id = crypto.randomUUID();
  const data = '<tree/><page eid="p" pageName="P"></page>';
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await projects.create(ada, { id, title: 'Plan', projectType: 'uidrawing', drawingType: '', data });
  await projects.addCollaborator(ada, id, 'dora@example.com', 'Editor');
  return () => service.manager<QZ_UserManager>('QZ_UserManager', ada).sendInvite('', ada, { id }, 'dora@example.com', '', false);
}

const links = [
  { path: 'invitation', to: 'dora@example.com', start: inviteDora },
  {
    path: 'newaddress',
    to: 'lovelace@example.com',
    start: async () => () => account.changeID(ada, 'lovelace@example.com', 'correct horse'),
  },
];

test.for(links)('the link of an $path mail holds until the mail server has taken a later one', async ({ path, to, start }) => {
  const post = await startTestPost();
  const ask = await start();
  const arrived = async (count: number) => {
    await expect.poll(() => post.taken.length).toBe(count);
    return post.taken.map(({ text }) => /key=(\S+)/.exec(text)?.[1] ?? '');
  };
  const opens = async (keys: string[]) =>
    Promise.all(keys.map(async (key) => (await fetch(`${service.url}${path}?${new URLSearchParams({ key })}`)).ok));
  if (path === 'newaddress') await ask();
  const first = await arrived(1);

  post.mood = 'busy';
  await ask();
  await ask();
  await expect.poll(() => post.turnedAway).toBe(4);
  await service.restart();
  expect(await opens(first)).toEqual([true]);
  // The new start has tried both again: else the later one could arrive first.
  await expect.poll(() => post.turnedAway).toBe(8);

  post.mood = 'ready';
  await expect.poll(() => service.inside.mails.sendWaiting().then(() => post.taken.length)).toBe(3);
  const keys = await arrived(3);
  // The mail server has the last one a moment before the service hears of it.
  await expect.poll(() => opens(keys)).toEqual([false, false, true]);

  post.refused = to;
  await ask();
  expect(await account.listMailFates(ada, [to])).toEqual([{ state: 'refused', reply: '550 No such user' }]);
  expect(await opens(keys)).toEqual([false, false, true]);
});

test('a login code holds when the next one is refused, and whoever waits for that hears it', async () => {
  const post = await startTestPost();
  await account.update2FA(ada, true);
  const authentication = service.manager<QZ_Authentication>('QZ_Authentication');
  const waiting = (await authentication.checkUserDesktop('ada@example.com', 'correct horse', true)) as UserRecord;
  await authentication.addSecureKeyHash(waiting, 'window', 'private');
  await authentication.send2faOTP(waiting);
  const [code = ''] = /\d{6}/.exec(post.taken[0]?.text ?? '') ?? [];
  post.refused = 'ada@example.com';
  await expect(authentication.send2faOTP(waiting)).rejects.toThrow('refuses the mail with your login code: 550 No such user');
  expect(await authentication.verifyOTP('ada@example.com', 'window', code)).toMatchObject({ username: 'ada@example.com' });
});

test('the ten minutes of a login code begin when the mail server takes it', async () => {
  const post = await startTestPost();
  const { database, mailedKeys, mails } = service.inside;
  const eve = await service.signUp('eve@example.com');
  await service.manager<QZ_AccountManager>('QZ_AccountManager', eve).update2FA(eve, true);
  const authentication = service.manager<QZ_Authentication>('QZ_Authentication');
  const waiting = (await authentication.checkUserDesktop('eve@example.com', 'correct horse', true)) as UserRecord;
  await authentication.addSecureKeyHash(waiting, 'hers', 'private');
  const letMinutesPass = (minutes: number) => database.run('UPDATE mailedKeys SET endDate = endDate - ?', minutes * 60_000);
  const verify = () => authentication.verifyOTP('eve@example.com', 'hers', /\d{6}/.exec(post.taken[0]?.text ?? '')?.[0] ?? '');

  post.mood = 'busy';
  expect(await authentication.send2faOTP(waiting)).toEqual({ state: 'delayed' });
  letMinutesPass(15);
  mailedKeys.add('something else', 'hash', 1000, undefined);
  post.mood = 'ready';
  await expect.poll(() => mails.sendWaiting().then(() => post.taken.length)).toBe(1);
  letMinutesPass(11);
  expect(await verify()).toBeNull();
  letMinutesPass(-2);
  expect(await verify()).toMatchObject({ username: 'eve@example.com' });
});
