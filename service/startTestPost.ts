import { once } from 'node:events';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { Worker } from 'node:worker_threads';
import PostalMime from 'postal-mime';
import { SMTPServer, type SMTPServerSession } from 'smtp-server';
import { onTestFinished, vi } from 'vitest';
import { findTestPort } from './findTestPort.ts';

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
    /** By what mail programs know those that have arrived, whether or not it took them. */
    ids: [] as (string | undefined)[],
    /** What it does with a mail before it takes it. */
    read: async (): Promise<unknown> => undefined,
    /** How many may have a line at once, and what it does with the next. */
    mostLines: Number.POSITIVE_INFINITY,
    next: 'turns away' as 'turns away' | 'hangs up on' | 'lets wait',
    /** How many it had no time for. Each comes twice. */
    turnedAway: 0,
    /** Nobody can reach it until it comes back. */
    leave: () => void vi.stubEnv('QZ_MAIL_SERVER', nowhere),
    comeBack: () => void vi.stubEnv('QZ_MAIL_SERVER', url),
    /** No further line gets through to it, and none is refused. */
    hide: async () => vi.stubEnv('QZ_MAIL_SERVER', `smtp://127.0.0.1:${await findDeafPort()}`),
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
    onConnect: ({ remotePort }, answer) => {
      const isNext = server.connections.size > post.mostLines;
      const isBusy = post.mood === 'busy' || isNext;
      if (isBusy) post.turnedAway++;
      if (isNext && post.next === 'hangs up on') lines.get(remotePort)?.destroy();
      else if (post.mood !== 'silent' && !(isNext && post.next === 'lets wait')) answer(isBusy ? refusal(421, 'Busy') : null);
    },
    onMailFrom: (_address, session, answer) => (post.full === 'MAIL FROM' ? sayFull(session, answer) : answer()),
    onRcptTo({ address }, session, answer) {
      if (post.full === 'RCPT TO') sayFull(session, answer);
      else answer(address === post.refused ? refusal(550, 'No such user') : null);
    },
    onData: async (stream, session, answer) => {
      const { to, sender, subject = '', text = '', messageId } = await PostalMime.parse(Buffer.concat(await stream.toArray()));
      // Some servers take nothing in the name of an address that they do not know as the service's own.
      if (sender) return answer(refusal(554, 'Sender is not verified'));
      post.ids.push(messageId);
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
  const url = `smtp://127.0.0.1:${(server.server.address() as AddressInfo).port}`;
  const nowhere = `smtp://127.0.0.1:${await findTestPort()}`;
  post.comeBack();
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await new Promise<void>((resolve) => server.close(() => resolve()));
  });
  return post;
}

/** A port whose few places are taken, by lines that nobody ever answers. */
async function findDeafPort(): Promise<number> {
  const program = `
    const server = require('node:net').createServer().listen({ port: 0, host: '127.0.0.1', backlog: 1 }, () => {
      require('node:worker_threads').parentPort.postMessage(server.address().port);
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);
    });`;
  const worker = new Worker(program, { eval: true });
  const [port] = (await once(worker, 'message')) as [number];
  const lines = Array.from({ length: 4 }, () => connect({ port, host: '127.0.0.1' }).on('error', () => {}));
  onTestFinished(async () => {
    for (const line of lines) line.destroy();
    await worker.terminate();
  });
  await Promise.race(lines.map((line) => once(line, 'connect')));
  return port;
}

const refusal = (responseCode: number, message: string) => Object.assign(new Error(message), { responseCode });
