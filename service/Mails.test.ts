import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import PostalMime from 'postal-mime';
import { SMTPServer } from 'smtp-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Mails } from './Mails.ts';

async function startPost() {
  const state = { isBusy: false, taken: [] as string[] };
  const post = new SMTPServer({
    authOptional: true,
    allowInsecureAuth: true,
    onConnect: (_session, answer) => answer(state.isBusy ? Object.assign(new Error('Busy'), { responseCode: 421 }) : null),
    onRcptTo: ({ address }, _session, answer) =>
      answer(address.startsWith('nobody') ? Object.assign(new Error('No such user'), { responseCode: 550 }) : null),
    onData: async (stream, _session, answer) => {
      const { to, subject, text } = await PostalMime.parse(Buffer.concat(await stream.toArray()));
      state.taken.push(`${to?.[0]?.address} ${subject} ${text?.trim()}`);
      answer();
    },
  });
  await new Promise<void>((resolve) => post.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => new Promise<void>((resolve) => post.close(() => resolve())));
  return { state, url: `smtp://127.0.0.1:${(post.server.address() as AddressInfo).port}` };
}

test('a mail goes to the server; what it cannot take waits in the outbox, and what it refuses stays there', async () => {
  const outbox = mkdtempSync(join(tmpdir(), 'quazel-outbox-'));
  onTestFinished(() => rmSync(outbox, { recursive: true }));
  const mails = new Mails(outbox, () => {});
  const mail = (to: string) => mails.send({ to, subject: 'Grüße', text: 'Line one\n\nLine two' });

  mail('first@example.com');
  expect([mails.state, readFileSync(join(outbox, readdirSync(outbox)[0] ?? ''), 'utf8')]).toEqual([
    'kept',
    expect.stringContaining('first'),
  ]);
  const { state, url } = await startPost();
  vi.stubEnv('QZ_MAIL_SERVER', url);
  onTestFinished(() => void vi.unstubAllEnvs());
  state.isBusy = true;
  mail('second@example.com');
  await expect.poll(() => mails.state).toBe('delayed');

  state.isBusy = false;
  mail('nobody@example.com');
  await mails.sendWaiting();
  await expect.poll(() => readdirSync(outbox)).toEqual([expect.stringMatching(/\.eml\.refused$/)]);
  expect(mails.state).toBe('sent');
  expect(state.taken.sort()).toEqual(['first', 'second'].map((name) => `${name}@example.com Grüße Line one\n\nLine two`));
});
