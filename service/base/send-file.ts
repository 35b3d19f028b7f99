import type { FastifyReply } from 'fastify';
import { readRange } from '#contract/byte-range.ts';
import { Refusal } from '../Refusal.ts';
import type { StoredFile } from '../store/Files.ts';

/** In bytes: what lies in the memory of a file that is read slowly, or not at all. With larger parts a few thousand such readers would fill it. */
export const readAhead = 2 ** 14;

/** Answers a stored file, or the range of it that a player asks for. */
export function sendFile(reply: FastifyReply, file: StoredFile | undefined): FastifyReply {
  if (!file) throw new Refusal('There is no such file.', 404);
  const { headers } = reply.request;
  const version = `"${file.updateDate}-${file.size}"`;
  reply.headers({
    // The right to it may end, so it is asked for every time.
    'Cache-Control': 'private, no-cache',
    ETag: version,
    'Accept-Ranges': 'bytes',
    // What a user uploaded never runs with the rights of the service's own pages.
    'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
    'X-Content-Type-Options': 'nosniff',
  });
  if (headers['if-none-match'] === version) return reply.code(304).send();
  const range = (headers['if-range'] ?? version) === version ? readRange(headers.range, file.size) : undefined;
  if (!range)
    return reply
      .type(file.type)
      .header('Content-Length', file.size)
      .send(file.read({ highWaterMark: readAhead }));
  const { start, end } = range;
  if (start > end) return reply.code(416).header('Content-Range', `bytes */${file.size}`).send();
  reply.code(206).headers({ 'Content-Range': `bytes ${start}-${end}/${file.size}`, 'Content-Length': end - start + 1 });
  return reply.type(file.type).send(file.read({ ...range, highWaterMark: readAhead }));
}

/** Answers what is the same for everybody and changes only with the service, such as an icon or a font. */
export function sendPublic(reply: FastifyReply, type: string, content: string | Uint8Array | undefined): FastifyReply {
  if (content === undefined) throw new Refusal('There is no such file.', 404);
  return reply.headers({ 'Cache-Control': 'public, max-age=86400', 'X-Content-Type-Options': 'nosniff' }).type(type).send(content);
}
