import { isIP } from 'node:net';
import type { FetchMessageObject, ImapFlow, SearchObject } from 'imapflow';
import type { Transporter } from 'nodemailer';
import { publicAddressOf } from '../../base/fetch-outside.ts';
import { TokenRefused } from '../../managers/outside-tools/OutsideToolAdapter.ts';
import { Refusal } from '../../Refusal.ts';

export interface MailSignIn {
  readonly address: string;
  readonly password: string;
  /** The servers with their ports, as imap.example.com:993. */
  readonly imap: string;
  readonly smtp: string;
}

export interface Letter {
  readonly uid: number;
  readonly messageId: string;
  /** When it came, in milliseconds. */
  readonly at: number;
  readonly source: Buffer;
}

/** In bytes: the text of a letter comes before what is attached. */
const longestSource = 300_000;
const patience = 15_000;
/** All that is asked of a server at once ends by then, also where it keeps sending a little. */
const longestWork = 90_000;
/** All that a server may send meanwhile, in bytes, and how often that is looked at, in milliseconds. */
const [mostReceived, pause] = [64_000_000, 50];

/** The address of a mail server. One on this machine need not encrypt, as nothing leaves it. */
async function serverOf(place: string) {
  const [, host = '', port = ''] = /^([a-z\d.-]+):(\d{1,5})$/i.exec(place) ?? [];
  if (!host) throw new Refusal(`“${place}” is no mail server. Write it as mail.example.com.`);
  const address = await publicAddressOf(host, Number(port));
  const isLocal = address === '::1' || address.startsWith('127.');
  return { address, port: Number(port), isLocal, servername: isIP(host) ? undefined : host };
}

/** Works in the mailbox, and leaves it. */
export async function inMailbox<Answer>(signIn: MailSignIn, work: (client: ImapFlow) => Promise<Answer>): Promise<Answer> {
  const [{ ImapFlow }, { address, port, isLocal, servername }] = await Promise.all([import('imapflow'), serverOf(signIn.imap)]);
  const secure = port === 993;
  const client = new ImapFlow({
    host: address,
    port,
    secure,
    servername,
    logger: false,
    disableAutoIdle: true,
    ...(!secure && !isLocal && { doSTARTTLS: true }),
    auth: { user: signIn.address, pass: signIn.password },
    tls: { rejectUnauthorized: !isLocal },
    connectionTimeout: patience,
    greetingTimeout: patience,
    socketTimeout: 2 * patience,
    maxLiteralSize: 2_000_000,
    maxResponseSize: 16_000_000,
  });
  const timer = setTimeout(() => client.close(), longestWork);
  const meter = setInterval(() => client.stats().received > mostReceived && client.close(), pause);
  // Whatever waits for the server fails by itself, and an event without a listener would end the service.
  client.on('error', () => {});
  let hasEnded = false;
  client.on('close', () => {
    hasEnded = true;
  });
  try {
    await client.connect();
    const answer = await work(client);
    // What was cut off ends like all of it.
    if (hasEnded) throw new Error('The connection has ended.');
    return answer;
  } catch (error) {
    if (error instanceof Refusal) throw error;
    const { authenticationFailed, serverResponseCode = '' } = error as { authenticationFailed?: boolean; serverResponseCode?: string };
    const isBusy = ['UNAVAILABLE', 'INUSE', 'LIMIT', 'SERVERBUG'].includes(serverResponseCode);
    if (authenticationFailed && !isBusy) throw new TokenRefused('The mail server does not accept this password.');
    throw new Refusal(`${signIn.imap} cannot be reached.`);
  } finally {
    await client.logout().catch(() => client.close());
    clearTimeout(timer);
    clearInterval(meter);
  }
}

/** Finds the letters that match all the searches, the latest first. */
export async function findLetters(client: ImapFlow, searches: readonly SearchObject[], count: number): Promise<Letter[]> {
  let uids: number[] | undefined;
  for (const search of searches) {
    const found = new Set((await client.search(search, { uid: true })) || []);
    uids = uids?.filter((uid) => found.has(uid)) ?? [...found];
  }
  return fetchLetters(client, uids?.sort((one, other) => other - one).slice(0, count) ?? []);
}

export async function fetchLetters(client: ImapFlow, uids: readonly number[]): Promise<Letter[]> {
  if (uids.length === 0) return [];
  const query = { uid: true, envelope: true, internalDate: true, source: { maxLength: longestSource } };
  const letters = await client.fetchAll(uids.join(), query, { uid: true });
  return letters.map(toLetter).sort((one, other) => other.uid - one.uid);
}

const toLetter = ({ uid, envelope, internalDate, source }: FetchMessageObject): Letter => ({
  uid,
  messageId: envelope?.messageId ?? '',
  at: new Date(internalDate ?? 0).getTime(),
  source: source ?? Buffer.alloc(0),
});

/** Rejects when a mail server takes too long. What it was asked may still be done. */
export async function withTimeLimit<Answer>(work: Promise<Answer>): Promise<Answer> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The server takes too long.')), longestWork);
  });
  return Promise.race([work, late]).finally(() => clearTimeout(timer));
}

/** Sends through the user's own server. */
export async function withPost<Answer>(signIn: MailSignIn, work: (post: Transporter) => Promise<Answer>): Promise<Answer> {
  const [{ createTransport }, { address, port, isLocal, servername }] = await Promise.all([import('nodemailer'), serverOf(signIn.smtp)]);
  const post = createTransport({
    host: address,
    port,
    secure: port === 465,
    requireTLS: !isLocal,
    tls: { servername, rejectUnauthorized: !isLocal },
    auth: { user: signIn.address, pass: signIn.password },
    disableFileAccess: true,
    disableUrlAccess: true,
    connectionTimeout: patience,
    greetingTimeout: patience,
    socketTimeout: 4 * patience,
  });
  try {
    await withTimeLimit(post.verify()).catch(({ code, responseCode = 0 }: { code?: string; responseCode?: number }) => {
      // From 400 to 499 it is busy, and may take the same password later.
      if (code === 'EAUTH' && (responseCode < 400 || responseCode > 499))
        throw new TokenRefused('The mail server does not accept this password.');
      throw new Refusal(`${signIn.smtp} cannot be reached.`);
    });
    return await work(post);
  } finally {
    post.close();
  }
}
