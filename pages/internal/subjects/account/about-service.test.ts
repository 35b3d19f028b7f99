import { afterAll, expect, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { MailFate } from '#contract/mails.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { wordsOfMail } from './about-service.ts';

afterAll(() => void vi.unstubAllGlobals());

const refused: MailFate = { state: 'refused', reply: '550 No such user' };

test.each<[string, MailFate[], string]>([
  ['that all were taken', [{ state: 'sent' }, { state: 'sent' }], 'Sent'],
  ['that one waits', [{ state: 'sent' }, { state: 'delayed' }], 'The mail server does not take mails now. Yours goes as soon as it does.'],
  [
    'whose was refused, before all else',
    [{ state: 'delayed' }, refused],
    'The mail server refuses the mail to bert@x.org: “550 No such user”',
  ],
  ['all that were refused', [refused, refused], 'The mail server refuses the mail to ada@x.org and bert@x.org: “550 No such user”'],
])('whoever has sent mails reads %s', async (_, fates, words) => {
  QZ_UserSession.getUser().username = 'eve@x.org';
  fakeService({ listMailFates: () => fates });
  expect(await wordsOfMail('Sent', ['ada@x.org', 'bert@x.org'], 'Plan')).toBe(words);
});
