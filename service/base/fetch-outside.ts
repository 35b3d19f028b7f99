import { type LookupAddress, lookup } from 'node:dns';
import { writeFile } from 'node:fs/promises';
import { type IncomingHttpHeaders, type IncomingMessage, request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';
import { isDiskFull, Refusal } from '../Refusal.ts';

export interface FetchLimits {
  /** In bytes. */
  largest: number;
  /** A longer answer is cut instead of refused. */
  mayCut?: boolean;
  /** In milliseconds, for all redirects and the whole answer. */
  patience?: number;
  accept?: string;
  headers?: Readonly<Record<string, string>>;
  /** Keys are taken only from the address that is known to be safe. */
  refusesRedirects?: boolean;
  /** Allows private addresses, for one that the operator of the service has set. */
  mayBePrivate?: boolean;
  /** Hears of all bytes that come, also of an answer that fails in the end. */
  onBytes?(count: number): void;
}

export interface Fetched {
  /** The address at which the redirects ended. */
  url: string;
  /** The whole Content-Type. */
  type: string;
  body: Buffer;
}

interface Post {
  headers: Record<string, string>;
  body: Buffer | null;
}

const mostRedirects = 5;

/**
 * The one way in which the service reads an address that a user names. It never reaches this machine or its private network, but for the web
 * sites at its public addresses, unless `QZ_FETCH_PRIVATE` is "true". Whatever goes wrong is a `Refusal`. What others wrote is read by `reading/`, not here.
 */
export const fetchOutside = (address: string, limits: FetchLimits): Promise<Fetched> =>
  follow(address, limits, async (response, url) => ({
    url,
    type: response.headers['content-type'] ?? '',
    body: await read(response, limits),
  }));

/** Writes what it reads into a new file, where that would take memory for long. */
export const fetchIntoFile = (address: string, location: string, limits: FetchLimits): Promise<IncomingHttpHeaders> =>
  follow(address, limits, async (response) => {
    // It ends once the file is closed, also where that fails: whoever removes it then leaves nothing.
    await writeFile(location, partsOf(response, limits), { mode: 0o600 });
    return response.headers;
  });

type Take<Result> = (response: IncomingMessage, url: string) => Promise<Result>;

async function follow<Result>(address: string, limits: FetchLimits, take: Take<Result>): Promise<Result> {
  const signal = AbortSignal.timeout(limits.patience ?? 15_000);
  try {
    let url = new URL(address);
    for (let redirects = 0; redirects <= mostRedirects; redirects++) {
      const response = await ask(url, limits, signal);
      const { statusCode = 0, headers } = response;
      if (statusCode === 200) return await take(response, url.href);
      response.destroy();
      if (statusCode < 300 || statusCode > 399 || !headers.location || limits.refusesRedirects)
        throw new Refusal(`This address answers with status ${statusCode}.`);
      url = new URL(headers.location, url);
    }
    throw new Refusal('This address redirects too often.');
  } catch (error) {
    if (error instanceof Refusal || isDiskFull(error)) throw error;
    throw new Refusal(signal.aborted ? 'This address takes too long to answer.' : 'This address cannot be reached.');
  }
}

/** Sends to an address that a user names, under the same rule; answers the status. */
export async function postOutside(address: string, post: Post): Promise<number> {
  const response = await ask(new URL(address), { largest: 0 }, AbortSignal.timeout(15_000), post);
  response.destroy();
  return response.statusCode ?? 0;
}

function ask(url: URL, { accept = '*/*', headers, mayBePrivate }: FetchLimits, signal: AbortSignal, post?: Post): Promise<IncomingMessage> {
  if (url.protocol !== 'http:' && url.protocol !== 'https:') throw new Refusal('This is no web address.');
  const host = url.hostname.replace(/^\[|\]$/g, '');
  const port = Number(url.port) || (url.protocol === 'https:' ? 443 : 80);
  // A numeric host is never looked up.
  if (!mayBePrivate && isIP(host) && !mayReach(host, port)) throw new Refusal(notPublic);
  const options = {
    signal,
    agent: false,
    lookup: mayBePrivate ? undefined : lookUpPublic(port),
    method: post ? 'POST' : 'GET',
    headers: { accept, 'user-agent': 'Quazel', ...headers, ...post?.headers },
  };
  const request = url.protocol === 'https:' ? secureRequest : plainRequest;
  return new Promise((resolve, reject) => request(url, options, resolve).on('error', reject).end(post?.body));
}

async function read(response: IncomingMessage, limits: FetchLimits): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of partsOf(response, limits)) parts.push(part);
  return Buffer.concat(parts);
}

async function* partsOf(response: AsyncIterable<Buffer>, { largest, mayCut, onBytes }: FetchLimits): AsyncGenerator<Buffer> {
  let room = largest;
  for await (const part of response) {
    onBytes?.(part.length);
    if (part.length > room && !mayCut) throw new Refusal('What this address holds is too large.');
    yield part.subarray(0, room);
    room -= part.length;
    if (room < 0) return;
  }
}

/** The connection goes to the very addresses that were checked, so a name cannot answer differently the second time. */
const lookUpPublic =
  (port: number): LookupFunction =>
  (host, options, answer) =>
    lookup(host, { ...options, all: true }, (error, found) => {
      if (error) return answer(error, []);
      if (!found.every(({ address }) => mayReach(address, port))) return answer(new Refusal(notPublic), []);
      const [{ address, family }] = found as [LookupAddress];
      return options.all ? answer(null, found) : answer(null, address, family);
    });

/** An address of a host that a user names, to connect to under the same rule. */
export async function publicAddressOf(host: string, port: number): Promise<string> {
  return new Promise((resolve, reject) =>
    lookUpPublic(port)(host, {}, (error, address) => {
      if (!error) resolve(String(address));
      else reject(error instanceof Refusal ? error : new Refusal(`${host} cannot be found.`));
    }),
  );
}

const notPublic = 'This address is not public.';
const familyOf = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4');

function mayReach(address: string, port: number): boolean {
  if (process.env.QZ_FETCH_PRIVATE === 'true') return true;
  return !reserved.check(address, familyOf(address)) && (port === 80 || port === 443 || !isOwn(address));
}

/** At one of this machine's own addresses no firewall stands before what is meant for the machine alone. */
function isOwn(address: string): boolean {
  const own = new BlockList();
  for (const each of Object.values(networkInterfaces()).flat()) if (each) own.addAddress(each.address, familyOf(each.address));
  return own.check(address, familyOf(address));
}

const reserved = new BlockList();
for (const range of [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '224.0.0.0/3',
  '::/96',
  '64:ff9b::/32',
  '2001::/32',
  '2002::/16',
  'fc00::/7',
  'fe80::/9',
  'ff00::/8',
]) {
  const [start = '', bits] = range.split('/');
  reserved.addSubnet(start, Number(bits), familyOf(start));
}
