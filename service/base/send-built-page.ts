import { open, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import type { FastifyReply } from 'fastify';
import { fileTypeOf } from '#contract/file-type.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';

const missing = () => new Refusal('There is no such page.', 404);

/** Answers a file from the folder of the built pages. */
export async function sendBuiltPage({ pagesFolder }: Service, reply: FastifyReply, file: string): Promise<Buffer> {
  const content = pagesFolder && (await readFile(join(pagesFolder, file)).catch(() => undefined));
  if (!content) throw missing();
  describe(reply, file);
  return content;
}

/** Answers what pages load. Many may ask at once, so what is not packed comes from the disk as fast as each of them reads. */
export async function sendAsset({ pagesFolder }: Service, reply: FastifyReply, name: string): Promise<Buffer | Readable> {
  const path = join(pagesFolder ?? '', 'assets', name);
  const file = pagesFolder && (await open(path).catch(() => undefined));
  if (!file) throw missing();
  describe(reply, name);
  // The build names these files after their content.
  reply.header('Cache-Control', 'public, max-age=31536000, immutable').header('Vary', 'Origin, Accept-Encoding');
  if (/\.(js|css)$/.test(name) && /\bbr\b/.test(String(reply.request.headers['accept-encoding']))) {
    await file.close();
    reply.header('Content-Encoding', 'br');
    return packedText(path);
  }
  reply.header('Content-Length', (await file.stat()).size);
  return file.createReadStream();
}

const packed = new Map<string, Promise<Buffer>>();

/** A text as slow lines carry it, in a third of its size. It is packed once: what is built never changes. */
function packedText(path: string): Promise<Buffer> {
  // More would take ten times as long for a tenth less.
  const params = { [constants.BROTLI_PARAM_QUALITY]: 5 };
  const text = packed.get(path) ?? readFile(path).then((content) => promisify(brotliCompress)(content, { params }));
  packed.set(path, text);
  text.catch(() => packed.delete(path));
  return text;
}

function describe(reply: FastifyReply, file: string): void {
  // A worker is under the policy of its script, and the one for PDFs compiles its decoders.
  reply.header(
    'Content-Security-Policy',
    "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; img-src 'self' data:; font-src 'self' data:; frame-src quazel:; style-src 'self' 'unsafe-inline'; frame-ancestors 'none'",
  );
  // The address of a page can hold the key of a mailed link; files are only read for pages that show theirs to the service.
  reply.header('Referrer-Policy', 'same-origin').type(fileTypeOf(file));
}
