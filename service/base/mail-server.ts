import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { connect } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { isOnThisMachine } from '#contract/records/ProviderRecord.ts';
import { publicAddress } from './origins.ts';

type MailError = Error & {
  code?: string;
  command?: string;
  response?: string;
  responseCode?: number;
  timeoutType?: string;
  /** The server has let somebody in with this mail, and may even have taken it. */
  hasBegun?: boolean;
};

interface Post extends Record<'to' | 'subject' | 'text' | 'date', string> {
  /** By this a mail program knows one that arrives again, as after a line that was cut. */
  messageId: string | undefined;
}

/** The mail server refuses this mail, does not take it now, or takes none now. */
type Obstacle = 'refusal' | 'mail' | 'server';

const hostname = publicAddress?.hostname ?? 'localhost';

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

/** Says nothing of how many mails there are: strangers get some, too. */
export const createMessageId = (): string => `<${randomUUID()}@${hostname}>`;

/** Hands a mail to the mail server. */
export async function post(
  { to, subject, text, date, messageId }: Post,
  patience: { ofGreeting: number; ofReading: number },
): Promise<void> {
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
  let hasBegun = false;
  server.use('stream', ({ message }, done) => {
    // It is written down only once the server has let us in.
    message.processFunc((text) => {
      hasBegun = true;
      return text;
    });
    done();
  });
  const from = process.env.QZ_MAIL_SENDER || `Quazel <quazel@${hostname}>`;
  const send = () => server.sendMail({ from, to: { name: '', address: to }, subject, text, date, messageId });
  try {
    await send().catch(async (error: MailError) => {
      if (hasBegun || !isTurnedAway(error)) throw error;
      await pause(untilFree);
      await send();
    });
  } catch (error) {
    throw Object.assign(error as MailError, { hasBegun });
  } finally {
    server.close();
  }
}

/** Why the mail server has not taken a mail, from the error of `post`, and what it has said. */
export function readFailure(error: unknown): { obstacle: Obstacle; reply: string } {
  const { message, code, command, response: reply = message, responseCode = 0, timeoutType, hasBegun } = error as MailError;
  // Some servers end the line where they take no more for a mailbox. One that is busy says so in its greeting, which has another code.
  const isCutOff = code === 'ECONNECTION' && command === 'CONN' && responseCode === 421;
  if (code === 'EENVELOPE' || code === 'EMESSAGE' || isCutOff) return { obstacle: responseCode >= 500 ? 'refusal' : 'mail', reply };
  // One at which the server hangs up, or which it never answers, is no sign that others fail, nor is one whose file is gone.
  return { obstacle: hasBegun || !command || timeoutType === 'SOCKET_TIMEOUT' ? 'mail' : 'server', reply };
}

function findServer() {
  const url = new URL(process.env.QZ_MAIL_SERVER ?? '');
  const secure = url.protocol === 'smtps:';
  return { url, secure, host: url.hostname, port: Number(url.port) || (secure ? 465 : 587) };
}

/** One that takes few lines at a time greets the next with this, or hangs up, also while the last is ending. */
const isTurnedAway = ({ code, responseCode }: MailError) =>
  responseCode === 421 ? code === 'EPROTOCOL' : code === 'ECONNECTION' && !responseCode;
