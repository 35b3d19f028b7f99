import { open, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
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

/** Answers what pages load. Many may ask at once, so it comes from the disk as fast as each of them reads. */
export async function sendAsset({ pagesFolder }: Service, reply: FastifyReply, name: string): Promise<Readable> {
  const file = pagesFolder && (await open(join(pagesFolder, 'assets', name)).catch(() => undefined));
  if (!file) throw missing();
  describe(reply, name);
  // The build names these files after their content.
  reply.header('Cache-Control', 'public, max-age=31536000, immutable').header('Content-Length', (await file.stat()).size);
  return file.createReadStream();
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
