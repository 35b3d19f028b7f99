import type { AddressInfo, Socket } from 'node:net';
import PostalMime from 'postal-mime';
import { SMTPServer, type SMTPServerSession } from 'smtp-server';
import { onTestFinished, vi } from 'vitest';

/** Starts a mail server for the rest of a test. */
export async function startTestPost() {
  const post = {
    /** It has no time for the next who come, or says nothing at all. */
    mood: 'ready' as 'ready' | 'busy' | 'silent',
    /** An address that has no mailbox there. */
    refused: 'nobody@example.com',
    /** The command at which it says that it has no room now. */
    full: '' as '' | 'MAIL FROM' | 'RCPT TO' | 'DATA',
    /** The code with which it says so: after 421 it ends the line, and with 0 it does without a word. */
    fullCode: 452,
    taken: [] as { to: string; subject: string; text: string }[],
    /** What it does with a mail before it takes it. */
    read: async () => {},
    /** How many may have a line at once; one more is turned away. */
    mostLines: Number.POSITIVE_INFINITY,
    /** How many it had no time for. Each comes twice. */
    turnedAway: 0,
    url: '',
  };
  const lines = new Map<number | undefined, Socket>();
  const sayFull = ({ remotePort }: SMTPServerSession, answer: (error: Error) => void) => {
    if (post.fullCode === 0) lines.get(remotePort)?.destroy();
    else answer(refusal(post.fullCode, 'Not now'));
  };
  const server = new SMTPServer({
    authOptional: true,
    allowInsecureAuth: true,
    closeTimeout: 1,
    onConnect: (_session, answer) => {
      const isBusy = post.mood === 'busy' || server.connections.size > post.mostLines;
      if (isBusy) post.turnedAway++;
      if (post.mood !== 'silent') answer(isBusy ? refusal(421, 'Busy') : null);
    },
    onMailFrom: (_address, session, answer) => (post.full === 'MAIL FROM' ? sayFull(session, answer) : answer()),
    onRcptTo({ address }, session, answer) {
      if (post.full === 'RCPT TO') sayFull(session, answer);
      else answer(address === post.refused ? refusal(550, 'No such user') : null);
    },
    onData: async (stream, session, answer) => {
      const { to, subject = '', text = '' } = await PostalMime.parse(Buffer.concat(await stream.toArray()));
      await post.read();
      if (post.full === 'DATA') return sayFull(session, answer);
      post.taken.push({ to: to?.[0]?.address ?? '', subject, text: text.trim() });
      answer();
    },
  });
  server.server.on('connection', (socket: Socket) => void lines.set(socket.remotePort, socket));
  // On a busy machine its code comes later than whoever has sent the first mail waits.
  await import('nodemailer');
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  post.url = `smtp://127.0.0.1:${(server.server.address() as AddressInfo).port}`;
  vi.stubEnv('QZ_MAIL_SERVER', post.url);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await new Promise<void>((resolve) => server.close(() => resolve()));
  });
  return post;
}

const refusal = (responseCode: number, message: string) => Object.assign(new Error(message), { responseCode });
