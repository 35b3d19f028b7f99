import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { Mails } from './Mails.ts';
import { startTestPost } from './startTestPost.ts';
import { startTestService } from './startTestService.ts';
import { AccountChanges } from './store/AccountChanges.ts';

const userOf = (name: string) => ({ username: `${name}@example.com`, accountId: name });

function newOutbox(patience?: ConstructorParameters<typeof Mails>[3]) {
  const outbox = mkdtempSync(join(tmpdir(), 'quazel-outbox-'));
  onTestFinished(() => rmSync(outbox, { recursive: true }));
  const [failed, report] = [vi.fn(), vi.fn()];
  const startAnew = () => new Mails(outbox, report, { taken: () => {}, failed }, patience);
  const mails = startAnew();
  return {
    outbox,
    failed,
    report,
    startAnew,
    mails,
    mail: (to: string) => mails.send({ to, subject: 'Grüße\u2028Ada', text: 'Line one\n\nLine two' }, userOf('ada')),
  };
}

/** The service looks at the mail server again. */
function letMinutePass() {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
}

/** Answers what the page then reads of mails. */
async function forgetPassword(url: string, uname: string): Promise<string> {
  await fetch(`${url}forgotPassword.jsp`, { method: 'POST', body: new URLSearchParams({ uname }) });
  return (await (await fetch(`${url}about`)).json()).mail;
}

test('a mail goes to the server; what it cannot take waits in the outbox, and what it refuses stays there', async () => {
  const { outbox, mails, mail } = newOutbox();
  mail('first@example.com');
  expect([mails.state, readFileSync(join(outbox, readdirSync(outbox)[0] ?? ''), 'utf8')]).toEqual([
    'kept',
    expect.stringContaining('first'),
  ]);
  const post = await startTestPost();
  post.mood = 'busy';
  mail('second@example.com');
  expect(await mails.fateOf('second@example.com', userOf('ada'))).toEqual({ state: 'delayed' });

  post.mood = 'ready';
  mail('third@example.com');
  await expect.poll(() => post.taken.length).toBe(2);
  // A service that has a mail server now has started anew.
  await mails.sendWaiting();
  mail('nobody@example.com');
  await expect.poll(() => readdirSync(outbox)).toEqual([expect.stringMatching(/\.eml\.refused$/)]);
  const taken = ['first', 'second', 'third'].map((name) => ({
    to: `${name}@example.com`,
    subject: 'Grüße Ada',
    text: 'Line one\n\nLine two',
  }));
  expect(post.taken.sort((one, other) => one.to.localeCompare(other.to))).toEqual(taken);
});

test('whoever has sent a mail hears what has become of this very one', async () => {
  const { mails, mail } = newOutbox();
  const fateOf = async (to: string) => {
    mail(to);
    return mails.fateOf(to.toUpperCase(), userOf('ada'));
  };
  expect(await fateOf('bert@example.com')).toEqual({ state: 'kept' });
  const post = await startTestPost();
  expect(await fateOf('bert@example.com')).toEqual({ state: 'sent' });
  expect(await fateOf('nobody@example.com')).toEqual({ state: 'refused', reply: '550 No such user' });
  expect(await mails.fateOf('nobody@example.com', userOf('eve')), 'for somebody else').toEqual({ state: 'sent' });
  post.mood = 'busy';
  expect(await fateOf('bert@example.com')).toEqual({ state: 'delayed' });
  post.mood = 'ready';
  expect(await fateOf('bert@example.com')).toEqual({ state: 'sent' });
  post.mood = 'silent';
  expect(await fateOf('bert@example.com')).toEqual({ state: 'delayed' });
});

test('whoever has sent a mail that waited and is refused then finds that among their alerts, also after a new start and under another address', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const post = await startTestPost();
  post.mood = 'busy';
  const ada = await service.signUp('ada@example.com');
  const account = service.manager<QZ_AccountManager>('QZ_AccountManager', ada);
  await account.changeID(ada, post.refused, 'correct horse');
  expect(await account.listMailFates(ada, [post.refused])).toEqual([{ state: 'delayed' }]);
  const { rooms, mails } = service.inside;
  await rooms.changeRights(() => service.inside.use(AccountChanges).rename(ada.username, 'ada@new.example'));
  const next = await service.signUp(ada.username);
  // This one is older than the mails, only has the address of somebody else now, and has signed in there anew.
  const mate = await service.signUp('bert@example.com');
  await service.changeRights('UPDATE users SET createDate = 0 WHERE username = ?', mate.username);
  service.inside.accounts.signOut(mate);
  await rooms.changeRights(() => service.inside.use(AccountChanges).rename(mate.username, 'cleo@example.com'));
  const cleo = (await service
    .manager<QZ_Authentication>('QZ_Authentication')
    .checkUserDesktop('cleo@example.com', 'correct horse', true)) as UserRecord;
  const [file = ''] = readdirSync(mails.folder);
  const anHourAgo = new Date(Date.now() - 3_600_000).toUTCString();
  const written = readFileSync(join(mails.folder, file), 'utf8').replace(/^Date: .*$/m, `Date: ${anHourAgo}`);
  writeFileSync(join(mails.folder, file), written);
  for (const sender of [ada.username, 'cleo@example.com'])
    writeFileSync(join(mails.folder, `of-earlier-version-${sender}.eml`), written.replace(/^Sender: .*$/m, `Sender: ${sender}`));
  post.mood = 'ready';
  await service.restart();
  const alerts = async (user: UserRecord) =>
    (await service.manager<QZ_AccountManager>('QZ_AccountManager', user).getDashboardListing(user)).logshared.map(
      ({ creatorName, logMessage }) => [creatorName, logMessage],
    );
  const words = 'The mail server refuses the mail to nobody@example.com: “550 No such user”';
  await expect.poll(() => alerts(ada)).toEqual([['Quazel', words]]);
  await expect.poll(() => readdirSync(mails.folder).filter((name) => name.endsWith('.eml'))).toEqual([]);
  expect([await alerts(next), await alerts(cleo)]).toEqual([[], []]);
});

test('a mailbox that refuses links to a new password gets them once it takes mails again, and never more than five', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const post = await startTestPost();
  const { username: uname } = await service.signUp('bert@example.com');
  const ask = async (times: number) => {
    for (let time = 0; time < times; time++)
      await fetch(`${service.url}forgotPassword.jsp`, { method: 'POST', body: new URLSearchParams({ uname }) });
    const isQuiet = () => readdirSync(service.inside.mails.folder).every((name) => name.endsWith('.refused'));
    await expect.poll(isQuiet).toBe(true);
  };
  post.refused = uname;
  await ask(6);
  expect(post.taken).toEqual([]);
  post.refused = '';
  await ask(7);
  expect(post.taken).toHaveLength(5);
});

test('whoever asks for a new password reads whether mails leave, also for an address without an account', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const post = await startTestPost();
  const ask = () => forgetPassword(service.url, 'stranger@example.com');
  post.leave();
  expect([await ask(), await ask()]).toEqual(['delayed', 'delayed']);
  post.comeBack();
  letMinutePass();
  expect(await ask()).toBe('sent');
});

test.each([
  [452, '452 Not now'],
  [421, '421 Not now'],
  [0, 'Connection closed'],
])('strangers do not learn from a mail server without room who has an account: %i', async (code, reason) => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const post = await startTestPost();
  const { username } = await service.signUp('cleo@example.com');
  post.fullCode = code;
  for (const full of ['MAIL FROM', 'RCPT TO', 'DATA'] as const) {
    post.full = full;
    const failed = vi.spyOn(console, 'error').mockImplementation(() => {});
    await forgetPassword(service.url, username);
    await expect.poll(() => failed.mock.calls.join()).toContain(reason);
    failed.mockRestore();
    expect(await forgetPassword(service.url, 'stranger@example.com')).toBe('sent');
  }
  post.full = '';
  await expect.poll(() => service.inside.mails.sendWaiting().then(() => post.taken)).toHaveLength(3);
});

test('nor from one that is back since it was last asked, and has taken the mail', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const post = await startTestPost();
  const { username } = await service.signUp('cleo@example.com');
  const ask = (uname: string) => forgetPassword(service.url, uname);
  post.leave();
  await ask('stranger@example.com');
  post.comeBack();
  await ask(username);
  await expect.poll(() => post.taken).toHaveLength(1);
  expect([await ask(username), await ask('stranger@example.com')]).toEqual(['delayed', 'delayed']);
});

test.each(['turns away', 'hangs up on', 'lets wait'] as const)(
  'nor from one that reads a mail for long and %s whoever comes meanwhile',
  async (next) => {
    const service = await startTestService();
    onTestFinished(() => service.close());
    const post = await startTestPost();
    const { username } = await service.signUp('cleo@example.com');
    post.mostLines = 1;
    post.next = next;
    let endReading = () => {};
    post.read = vi.fn(() => new Promise<void>((resolve) => (endReading = resolve)));
    const ask = async (uname: string) => {
      const start = performance.now();
      const answer = await forgetPassword(service.url, uname);
      return performance.now() - start < 3000 ? answer : 'late';
    };
    post.leave();
    expect(await ask('stranger@example.com')).toBe('delayed');
    post.comeBack();
    letMinutePass();
    expect(await ask(username)).toBe('sent');
    await expect.poll(() => post.read).toHaveBeenCalled();
    letMinutePass();
    expect(await ask('stranger@example.com')).toBe('sent');
    // Behind some firewalls nobody else gets through to it meanwhile.
    await post.hide();
    letMinutePass();
    expect(await ask('stranger@example.com')).toBe('sent');
    post.leave();
    endReading();
    await expect.poll(() => readdirSync(service.inside.mails.folder)).toEqual([]);
    letMinutePass();
    expect(await ask('stranger@example.com')).toBe('delayed');
  },
);

test.each([Number.POSITIVE_INFINITY, 1])(
  'a mail that is never answered holds up the others once, where the mail server takes %d lines at a time',
  async (mostLines) => {
    const { mails, mail } = newOutbox({ ofStrangers: 100, ofUsers: 100, ofGreeting: 20_000, ofReading: 3000 });
    const post = await startTestPost();
    const arrived = () => post.taken.map(({ to }) => to.split('@')[0]);
    post.mostLines = mostLines;
    post.read = vi.fn(async () => {}).mockReturnValueOnce(new Promise(() => {}));
    mail('stuck@example.com');
    await expect.poll(() => post.read).toHaveBeenCalled();
    const start = performance.now();
    mail('first@example.com');
    await expect.poll(arrived).toEqual(['first']);
    if (mostLines > 1) expect(performance.now() - start).toBeLessThan(3000);
    await expect.poll(() => readdirSync(mails.folder)).toHaveLength(1);
    mail('second@example.com');
    await expect.poll(arrived).toEqual(['first', 'second']);
    expect(post.read).toHaveBeenCalledTimes(3);
    await expect.poll(() => mails.sendWaiting().then(arrived)).toEqual(['first', 'second', 'stuck']);
  },
);

test.each([
  ['it has a mail', 'DATA', 24 * 30],
  ['it has a mail, of a service that starts anew twice a day,', 'DATA', 12],
  ['it hears whom a mail is for', 'RCPT TO', 24 * 30],
] as const)(
  'a mail server that always hangs up when %s gets it a few times, less and less often, and the sender hears it',
  async (_when, full, hoursUp) => {
    const { outbox, failed, report, mails, mail, startAnew } = newOutbox();
    const post = await startTestPost();
    post.full = full;
    post.fullCode = 0;
    mail('bert@example.com');
    expect(await mails.fateOf('bert@example.com', userOf('ada'))).toEqual({ state: 'delayed' });
    expect(report).toHaveBeenCalledOnce();
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const start = Date.now();
    let [minutes, running] = [0, mails];
    const letHoursPass = async (hours: number) => {
      for (const end = minutes + hours * 60; minutes < end; ) {
        minutes += 5;
        vi.setSystemTime(start + minutes * 60_000);
        if (minutes % (hoursUp * 60) === 0) running = startAnew();
        await running.sendWaiting();
      }
    };
    await letHoursPass(1);
    expect(report.mock.calls.length).toBeGreaterThan(2);
    await letHoursPass(24 * 5 - 2);
    expect([failed.mock.calls.length, report.mock.calls.length < 25]).toEqual([0, true]);
    await letHoursPass(2);
    // Mail programs show it once.
    expect([...new Set(post.ids)]).toEqual(full === 'DATA' ? [expect.stringMatching(/^<.+@.+>$/)] : []);
    expect(readdirSync(outbox)).toEqual([expect.stringMatching(/\.eml\.refused$/)]);
    expect(failed.mock.calls).toEqual([['ada', expect.stringMatching(/^For five days .* bert@example.com/)]]);
    // By the clock of the disk this one has waited for five days as well, but the server has not been asked yet.
    mail('cleo@example.com');
    expect(await mails.fateOf('cleo@example.com', userOf('ada'))).toEqual({ state: 'delayed' });
  },
);

test('a mail that an earlier version has left in the outbox goes, whatever its subject quotes', async () => {
  const { outbox, mails } = newOutbox();
  const post = await startTestPost();
  const headers =
    'To: bert@example.com\nSubject: Grüße\u2028Ada\nDate: Sat, 02 Jan 2027 09:00:00 GMT\nContent-Type: text/plain; charset=utf-8';
  writeFileSync(join(outbox, 'earlier.eml'), `${headers}\n\nLine one\n`);
  await mails.sendWaiting();
  expect(post.taken).toEqual([{ to: 'bert@example.com', subject: expect.stringMatching(/^Grüße\sAda$/), text: 'Line one' }]);
});

test('a file that was cut as it was written, as on a full disk, is set aside after five days', async () => {
  const { outbox, report, mails } = newOutbox();
  await startTestPost();
  const file = join(outbox, 'cut.eml');
  writeFileSync(file, 'To: bert@example.com\nSubj');
  await mails.sendWaiting();
  expect([report.mock.calls.length, readdirSync(outbox)]).toEqual([1, ['cut.eml']]);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 24 * 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  await mails.sendWaiting();
  expect(readdirSync(outbox)).toEqual(['cut.eml.refused']);
});

test('the hour of a link to a new password begins when the mail server takes the mail', async () => {
  const service = await startTestService();
  onTestFinished(() => service.close());
  const post = await startTestPost();
  const { username: uname } = await service.signUp('cleo@example.com');
  const send = (path: string, fields: Record<string, string>) =>
    fetch(service.url + path, { method: 'POST', body: new URLSearchParams(fields) });
  const letHoursPass = (hours: number) => service.inside.database.run('UPDATE mailedKeys SET endDate = endDate - ?', hours * 3_600_000);
  const setPassword = async (index: number) => {
    const key = /key=(\S+)/.exec(post.taken[index]?.text ?? '')?.[1] ?? '';
    return (await send('password', { key, password: 'new password' })).status;
  };
  post.mood = 'busy';
  await send('forgotPassword.jsp', { uname });
  await expect.poll(() => post.turnedAway).toBe(2);
  letHoursPass(2);
  await send('forgotPassword.jsp', { uname });
  await expect.poll(() => post.turnedAway).toBe(4);
  post.mood = 'ready';
  await expect.poll(() => service.inside.mails.sendWaiting().then(() => post.taken.length)).toBe(2);
  await expect.poll(() => readdirSync(service.inside.mails.folder)).toEqual([]);
  letHoursPass(2);
  expect(await setPassword(1)).toBe(422);
  letHoursPass(-2);
  expect(await setPassword(0)).toBe(204);
});

test('a login code waits neither for what others hear of somebody who does much, nor for those of many others', async () => {
  const { mails } = newOutbox();
  const post = await startTestPost();
  const mailTo = (to: string) => ({ to, subject: 'Hello', text: 'Hello' });
  for (let count = 0; count < 12; count++) mails.notify(mailTo(`mate${count}@example.com`), 'ada@example.com');
  for (let count = 0; count < 12; count++) mails.sendCode(mailTo(`other${count}@example.com`), userOf(`other${count}`));
  mails.sendCode(mailTo('bert@example.com'), userOf('bert'));
  await expect.poll(() => post.taken.length).toBe(25);
  expect(post.taken.findIndex(({ to }) => to === 'bert@example.com')).toBeLessThan(4);
});
