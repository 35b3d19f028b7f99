import { once } from 'node:events';
import { connect } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { isOnThisMachine } from '#contract/records/ProviderRecord.ts';
import { publicAddress } from './origins.ts';

export type MailError = Error & { code?: string; command?: string; response?: string; responseCode?: number; timeoutType?: string };

type Post = Record<'to' | 'subject' | 'text' | 'date', string>;

/** In milliseconds, until the mail server has heard that a line has ended. */
const untilFree = 500;

/**
 * Whether the mail server can be reached. What it says is not heard: while it reads a mail, it may turn the next line away, or let it wait, and
 * strangers would learn that there is one.
 */
export async function canReach(patience: number): Promise<boolean> {
  const { host, port } = findServer();
  const line = connect({ host, port, signal: AbortSignal.timeout(patience) });
  try {
    await once(line, 'connect');
  } catch {
    return false;
  }
  // Unlike a usual end, the server notices this one before it reads.
  line.resetAndDestroy();
  return true;
}

/** Hands a mail to the mail server. */
export async function post({ to, subject, text, date }: Post, patience: { ofGreeting: number; ofReading: number }): Promise<void> {
  const { createTransport } = await import('nodemailer');
  const { url, host, port, secure } = findServer();
  const isSecret = (secure || url.username !== '') && !isOnThisMachine(url);
  const server = createTransport({
    host,
    port,
    secure,
    // No password goes over the network in the clear, or to somebody else.
    requireTLS: isSecret,
    tls: { rejectUnauthorized: isSecret },
    ...(url.username && { auth: { user: decodeURIComponent(url.username), pass: decodeURIComponent(url.password) } }),
    disableFileAccess: true,
    disableUrlAccess: true,
    connectionTimeout: patience.ofGreeting,
    greetingTimeout: patience.ofGreeting,
    socketTimeout: patience.ofReading,
  });
  const from = process.env.QZ_MAIL_SENDER || `Quazel <quazel@${publicAddress?.hostname ?? 'localhost'}>`;
  const send = () => server.sendMail({ from, to: { name: '', address: to }, subject, text, date });
  try {
    await send().catch(async (error: MailError) => {
      if (!isTurnedAway(error)) throw error;
      await pause(untilFree);
      await send();
    });
  } finally {
    server.close();
  }
}

function findServer() {
  const url = new URL(process.env.QZ_MAIL_SERVER ?? '');
  const secure = url.protocol === 'smtps:';
  return { url, secure, host: url.hostname, port: Number(url.port) || (secure ? 465 : 587) };
}

/** One that takes few lines at a time greets the next with this, or hangs up, also while the last is ending. */
const isTurnedAway = ({ code, responseCode }: MailError) =>
  responseCode === 421 ? code === 'EPROTOCOL' : code === 'ECONNECTION' && !responseCode;
