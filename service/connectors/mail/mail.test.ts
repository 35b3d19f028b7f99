/*
 * Tries the mail adapter against a test mail server, and the limits of inMailbox against a small
 * server made of a bare socket. The tests share one server and one sign-in, and the letters they
 * put stay in the mailbox. So a test that asks for the latest letters first puts its own, and
 * whatever a test changes on the server or in the environment it sets back at its end.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AppTrigger, Reading } from '../../automations/apps.ts';
import { inMailbox, type MailSignIn } from './Mailbox.ts';
import { mail } from './mail.ts';
import { startTestMail } from './startTestMail.ts';

let server: Awaited<ReturnType<typeof startTestMail>>;
let signIn: MailSignIn;

beforeAll(async () => {
  // It has to be set before the sign-in below, which would otherwise be refused because the
  // address is not public.
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
  server = await startTestMail();
  signIn = await mail.signIn(server.signIn);
});

beforeEach(() => server.setPassword('secret'));

afterAll(() => server.close());

const arrives = { kind: 'app', app: 'mail', event: 'arrives' } as const;
/**
 * Answers the new place next to the subjects, as a caller has to hand that place back to get only
 * what came later.
 */
const news = async (place: string | undefined, parts?: Partial<AppTrigger>) => {
  const found = await mail.news?.(signIn, { ...arrives, ...parts }, place);
  return { place: found?.place, subjects: found?.events.map(({ fields }) => fields.subject) };
};

test('each letter is news once, also after the server has numbered all of them anew', async () => {
  await server.put('Old', 'Long ago');
  // Without a place there is nothing to compare with, so the first call answers no letters and
  // only says where to go on.
  let { place, subjects } = await news(undefined);
  expect(subjects).toEqual([]);
  await server.put('One', 'First');
  // The id marks this letter as one that an automation has sent. It is left out of the news, or an
  // automation could start itself without end.
  await server.put('Ours', 'It must not start what has sent it.', { id: 'run1@quazel' });
  await server.put('Two', 'Second', { from: 'bob@example.com' });
  ({ place, subjects } = await news(place));
  expect(subjects).toEqual(['One', 'Two']);
  expect(await news(place)).toEqual({ place, subjects: [] });
  // The place from before belongs to the old numbers. Only “Three” may follow: the older letters
  // must not come again, nor may the new one be missed.
  server.renumber();
  await server.put('Three', 'Third');
  ({ place, subjects } = await news(place));
  expect(subjects).toEqual(['Three']);
  await server.put('Four', 'Fourth');
  await server.put('Five', 'Fifth', { from: 'bob@example.com' });
  expect((await news(place, { config: { from: 'BOB@' } })).subjects).toEqual(['Five']);
});

const read = async (read: Reading['read'], when: Reading['when'] = { kind: 'manual' }) =>
  (await mail.read(signIn, { when, read, source: '', signal: new AbortController().signal })).map(({ fields }) => fields.subject);

test('each search finds what it says, the latest first', async () => {
  await server.open(async (client) => void (await client.mailboxCreate('Customers')));
  await server.put('Prices', 'What does the blue one cost?', { folder: 'Customers' });
  for (const subject of ['Lamps', 'Shelves']) await server.put(subject, 'When do they come?', { from: 'carol@example.com' });
  await server.put('Blue chairs', 'Could we have ten of them by May?');
  await server.put('Grüße', 'Ein blauer Tag');
  expect(await read({ query: 'latest', count: 2 })).toEqual(['Grüße', 'Blue chairs']);
  // Each word has to occur, in whatever order and place: “Blue” is in the subject here and “May”
  // in the text.
  expect(await read({ query: 'search', text: 'may blue' })).toEqual(['Blue chairs']);
  expect(await read({ query: 'search', text: 'grüße' })).toEqual(['Grüße']);
  expect(await read({ query: 'from', text: 'carol' })).toEqual(['Shelves', 'Lamps']);
  expect(await read({ query: 'folder', value: { id: 'Customers', name: 'Customers' } })).toEqual(['Prices']);
  // When a reading takes its letters from the event, the watched folder is read and not the inbox.
  expect(await read({ fromEvent: true }, { ...arrives, watch: { id: 'Customers', name: 'Customers' } })).toEqual(['Prices']);
  await expect(news(undefined, { watch: { id: 'Gone', name: 'Gone' } })).rejects.toThrow('no longer there');
  expect((await mail.pick?.(signIn, { picker: 'folders', parent: '', q: 'cust' }))?.map(({ id }) => id)).toEqual(['Customers']);
});

test('what is sent arrives whole, and who is refused is told', async () => {
  const picture = Buffer.from('a picture');
  const sending = {
    action: 'send',
    key: 'run1',
    board: { title: 'Plan für Mai', address: 'http://localhost/#/board/1' },
    picture,
    config: { to: 'bob@example.com; eve@example.com', note: 'Here it is.\n.\nYours' },
    signal: new AbortController().signal,
  };
  await mail.send(signIn, sending);
  const [letter] = server.state.sent;
  expect(letter).toMatchObject({ subject: 'Plan für Mai', to: [{ address: 'bob@example.com' }, { address: 'eve@example.com' }] });
  // In SMTP a dot alone on a line ends the message. The lines after it arrive only if that dot is
  // escaped on the way.
  expect(letter?.text).toContain('Here it is.\n.\nYours\n\nPlan für Mai\nhttp://localhost/#/board/1');
  expect(Buffer.from(letter?.attachments[0]?.content as ArrayBuffer)).toEqual(picture);
  // Commas part addresses as semicolons do, and one bad address is enough to refuse the whole
  // sending.
  await expect(mail.send(signIn, { ...sending, config: { to: 'bob@example.com, bob' } })).rejects.toThrow('“bob” is no email address.');
  server.state.refuses = true;
  await expect(mail.send(signIn, sending)).rejects.toThrow('The mail server refused it');
  server.state.refuses = false;
});

test('a password is tried at both servers, and neither may be a private address', async () => {
  await expect(mail.signIn({ ...server.signIn, password: 'wrong' })).rejects.toThrow('does not accept this password');
  // The same sign-in worked before the tests, so only the address can be what is refused now.
  vi.stubEnv('QZ_FETCH_PRIVATE', '');
  await expect(mail.signIn(server.signIn)).rejects.toThrow('not public');
  vi.stubEnv('QZ_FETCH_PRIVATE', 'true');
});

test('a letter that is made to be slow to read holds up nobody', async () => {
  // Each of the 4000 lines has 70 signs and a line end, which makes 288,000 bytes. That stays
  // under the 300,000 that are read of a letter, so the reader gets all of it.
  const letter = `From: Eve <eve@acme.example>\r\nSubject: Slow\r\nContent-Type: text/html\r\n\r\n${`${'<'.repeat(70)}\r\n`.repeat(4000)}`;
  await server.open((client) => client.append('INBOX', letter));
  // Not by the clock: other programs may be at work.
  const start = process.cpuUsage();
  expect(await read({ query: 'latest', count: 1 })).toEqual(['Slow']);
  // cpuUsage counts in microseconds, so this allows 20 seconds of computing.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(20_000);
});

test('a server that sends without end is left soon, however fast it is', async () => {
  let sent = 0;
  const flood = createServer((socket) => {
    const line = `* LIST () "/" "${'x'.repeat(60_000)}"\r\n`;
    const send = () => {
      // Writes until the socket's buffer is full; the drain event then calls this again. That
      // sends as fast as the client reads without filling the memory.
      while (socket.writable) {
        sent += line.length;
        if (!socket.write(line)) return;
      }
    };
    socket.write('* OK Ready\r\n');
    // The client cuts the connection in the middle of a write, and an error event without a
    // listener would end the test process.
    socket.on('error', () => {});
    socket.on('drain', send);
    socket.on('data', (data) => {
      const [, tag, command = ''] = /^(\S+) (\w+)/.exec(String(data)) ?? [];
      // The flood starts once the sign-in has been answered, so it meets a client that is already
      // at work.
      if (/^(LOGIN|AUTHENTICATE)$/i.test(command)) socket.write(`${tag} OK [CAPABILITY IMAP4rev1] Welcome\r\n`, send);
      else if (sent === 0) socket.write(`* CAPABILITY IMAP4rev1\r\n${tag} OK Done\r\n`);
    });
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(flood, 'listening');
  onTestFinished(() => void flood.close());
  const imap = `127.0.0.1:${(flood.address() as AddressInfo).port}`;
  await expect(inMailbox({ ...signIn, imap }, (client) => client.list())).rejects.toThrow('cannot be reached');
  // The client leaves after 64,000,000 bytes. The lower bound shows that the amount ended it and
  // not an early failure; the upper one leaves room for what arrives between two checks and for
  // what still waits in buffers.
  expect(sent).toBeGreaterThan(50_000_000);
  expect(sent).toBeLessThan(400_000_000);
});
