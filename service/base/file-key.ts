import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { hashSecret } from '../store/secrets.ts';
import { Caller } from './Caller.ts';
import { application } from './origins.ts';

// An `img` or a `video` sends no header. So every answer to a batch leaves a cookie that reads files, and does nothing else,
// for as long as its sign-in lasts. Addresses hold no secret, and can be stored and shared.

export function giveFileKey(reply: FastifyReply, { credentials }: Caller): void {
  // The application is another site than the service; partitioned, the cookie serves no third one.
  reply.header('Set-Cookie', `fileKey=${hashSecret(credentials.password)}; Path=/files/; HttpOnly; Secure; SameSite=None; Partitioned`);
}

export function readerOfFiles(service: Service, { method, routeOptions, headers }: FastifyRequest): Caller | undefined {
  // An embed can leave out the address of its page, but cannot show one of ours.
  const { referer = '' } = headers;
  const page = URL.canParse(referer) ? new URL(referer).origin : '';
  if (page !== application && page !== `http://${headers.host}`) return undefined;
  const [, key] = /(?:^|; )fileKey=([\w-]+)/.exec(headers.cookie ?? '') ?? [];
  if (!key || !['GET', 'HEAD'].includes(method) || !routeOptions.url?.startsWith('/files/')) return undefined;
  const user = service.database.get<UserRow>(
    'SELECT users.* FROM credentials JOIN users USING (username) WHERE hash = ? AND NOT needsCode',
    key,
  );
  return user && new Caller(service, user, { username: user.username, password: '' });
}
