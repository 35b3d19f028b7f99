import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Mails } from './Mails.ts';
import { startTestPost } from './startTestPost.ts';

function newOutbox() {
  const outbox = mkdtempSync(join(tmpdir(), 'quazel-outbox-'));
  onTestFinished(() => rmSync(outbox, { recursive: true }));
  const mails = new Mails(outbox, () => {});
  return { outbox, mails, mail: (to: string) => mails.send({ to, subject: 'Grüße', text: 'Line one\n\nLine two' }, 'ada@example.com') };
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
  await expect.poll(() => mails.state).toBe('delayed');

  post.mood = 'ready';
  mail('nobody@example.com');
  await mails.sendWaiting();
  await expect.poll(() => readdirSync(outbox)).toEqual([expect.stringMatching(/\.eml\.refused$/)]);
  expect(mails.state).toBe('sent');
  const taken = ['first', 'second'].map((name) => ({ to: `${name}@example.com`, subject: 'Grüße', text: 'Line one\n\nLine two' }));
  expect(post.taken.sort((one, other) => one.to.localeCompare(other.to))).toEqual(taken);
});

test('whoever has sent a mail hears what has become of this very one', async () => {
  const { mails, mail } = newOutbox();
  const fateOf = async (to: string) => {
    mail(to);
    return mails.fateOf(to.toUpperCase(), 'ada@example.com');
  };
  expect(await fateOf('bert@example.com')).toEqual({ state: 'kept' });
  const post = await startTestPost();
  expect(await fateOf('bert@example.com')).toEqual({ state: 'sent' });
  expect(await fateOf('nobody@example.com')).toEqual({ state: 'refused', reply: '550 No such user' });
  expect(await mails.fateOf('nobody@example.com', 'eve@example.com'), 'for somebody else').toEqual({ state: 'sent' });
  post.mood = 'busy';
  expect(await fateOf('bert@example.com')).toEqual({ state: 'delayed' });
  post.mood = 'ready';
  expect(await fateOf('bert@example.com')).toEqual({ state: 'sent' });
  post.mood = 'silent';
  expect(await fateOf('bert@example.com')).toEqual({ state: 'delayed' });
});
