import { readFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FastifyReply } from 'fastify';
import { sandboxHostOf } from '../../base/embed-hosts.ts';
import { inTime } from '../../base/in-time.ts';
import { packageFile } from '../../base/packages.ts';
import { sendPublic } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { familiesIn, fontOfFile, readShelfFile, ruleOf, shelfFaces } from '../fonts/shelf.ts';
import type { WrittenArtifact } from './Artifacts.ts';
import { aroundFile, aroundPage, fontStyles, libraryHosts, threeFiles, withArtifactRuntime } from './page.ts';

/** Holds for a page that is opened by itself, too: it never runs as one of the service. */
const policy = 'sandbox allow-scripts';

/** What people share in an application goes nowhere else. */
function atHome(own: string): string {
  const code = `${own} ${libraryHosts.join(' ')} data: blob: 'unsafe-inline' 'unsafe-eval'`;
  return `default-src ${own} data: blob:; script-src ${code}; style-src ${code}; font-src ${code}`;
}

/**
 * Sends a file of an application. Its own site has its page and the libraries, ours only the way there. `pictures` answers any other file.
 */
export async function sendArtifactPage(
  service: Service,
  reply: FastifyReply,
  { site, file }: { readonly site: string; readonly file: string },
  version: WrittenArtifact | undefined,
  pictures?: () => unknown,
): Promise<unknown> {
  const { hostname, url } = reply.request;
  const host = sandboxHostOf(site);
  reply.header('Cache-Control', 'no-store');
  if (hostname !== host) {
    const address = new URL(url, service.url);
    address.hostname = host;
    return reply.header('Content-Security-Policy', policy).redirect(address.href);
  }
  const own = `${new URL(service.url).protocol}//${reply.request.host}`;
  reply.headers({ 'Content-Security-Policy': `${policy}; ${atHome(own)}`, 'Access-Control-Allow-Origin': '*' });
  if (threeFiles.includes(file)) return reply.type('text/javascript').send(await readFile(join(dirname(packageFile('three')), file)));
  if (file === fontStyles) return reply.type('text/css').send(await stylesOf(new URL(url, service.url).searchParams.getAll('family')));
  if (file.endsWith('.woff2')) return sendPublic(reply, 'font/woff2', await readShelfFile(fontOfFile(file), file));
  if (!version) throw new Refusal('This artifact is not there any more.', 404);
  // As it was written, for whoever changes it.
  if (file === 'source.txt') return reply.type('text/plain; charset=utf-8').send(version.page);
  if (file === aroundFile) {
    const rules = `${policy}; default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'; frame-src ${own}`;
    return reply.header('Content-Security-Policy', rules).type('text/html; charset=utf-8').send(aroundPage);
  }
  if (file.endsWith('.html')) {
    const { page } = version;
    return reply.type('text/html; charset=utf-8').send(inTime(() => withArtifactRuntime(page, version, familiesIn(page))));
  }
  if (!pictures) throw new Refusal('There is no such file.', 404);
  return pictures();
}

/** The rules for the fonts. The files lie beside the application, as no other host gives it any. */
async function stylesOf(families: readonly string[]): Promise<string> {
  const rules = families.map(async (family) => {
    const faces = (await shelfFaces(family, '')) ?? [];
    return faces.map((face) => ruleOf(family, { ...face, url: `./${basename(face.url)}` }));
  });
  return (await Promise.all(rules)).flat().join('\n');
}
