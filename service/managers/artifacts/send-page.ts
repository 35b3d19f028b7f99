import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { FastifyReply } from 'fastify';
import { embedHostOf } from '../../base/embed-hosts.ts';
import { inTime } from '../../base/in-time.ts';
import { packageFile } from '../../base/packages.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { WrittenArtifact } from './Artifacts.ts';
import { threeFiles, withRuntime } from './page.ts';

/** Also for one that is opened by itself: it never runs as a page of the service. */
const policy = 'sandbox allow-scripts';

/** Under the name of its own site an application has its page and the libraries; under ours only the way there. `pictures` answers any other file. */
export async function sendPage(
  service: Service,
  reply: FastifyReply,
  { site, file }: { readonly site: string; readonly file: string },
  version: WrittenArtifact | undefined,
  pictures?: () => unknown,
): Promise<unknown> {
  const { hostname, url } = reply.request;
  const host = embedHostOf(site);
  reply.header('Cache-Control', 'no-store');
  if (hostname !== host) {
    const address = new URL(url, service.url);
    address.hostname = host;
    return reply.header('Content-Security-Policy', policy).redirect(address.href);
  }
  reply.headers({ 'Content-Security-Policy': policy, 'Access-Control-Allow-Origin': '*' });
  if (threeFiles.includes(file)) return reply.type('text/javascript').send(await readFile(join(dirname(packageFile('three')), file)));
  if (!version) throw new Refusal('This artifact is not there any more.', 404);
  // As it was written, for whoever changes it.
  if (file === 'source.txt') return reply.type('text/plain; charset=utf-8').send(version.page);
  if (file.endsWith('.html')) return reply.type('text/html; charset=utf-8').send(inTime(() => withRuntime(version.page, version)));
  if (!pictures) throw new Refusal('There is no such file.', 404);
  return pictures();
}
