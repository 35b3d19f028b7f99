import { buffer } from 'node:stream/consumers';
import type { FastifyReply } from 'fastify';
import { z } from 'zod';
import { id, text } from '#contract/shapes.ts';
import { embedHostOf, prototypeRoute } from '../../base/embed-hosts.ts';
import { anybody, formPath, type Manager } from '../../base/manager.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { Artifacts } from '../artifacts/Artifacts.ts';
import { FrameKeys } from '../artifacts/FrameKeys.ts';
import { finishedPage } from './page.ts';
import { withPrototypeRuntime } from './with-prototype-runtime.ts';

/** The policy of a prototype. Under a host of its own it may keep what one types into it, and reaches nothing else. */
const policy = 'sandbox allow-scripts allow-forms allow-same-origin';
const gone = 'This prototype is not there any more, or opens only for signed-in members of its project.';
const version = z.coerce.number().int().nonnegative();

interface Wanted {
  readonly cid: string;
  readonly version: number;
  readonly file: string;
  readonly t: string;
  readonly k: string;
  readonly title: string;
  readonly reply: FastifyReply;
}

/** Prototypes that one can click through. Their versions lie beside those of artifacts, which are kept and copied alike. */
export default {
  paths: {
    [`GET ${prototypeRoute}` as const]: formPath(
      { cid: id, version, file: z.string().regex(/^[\w.-]{1,80}$/), t: text.default(''), k: text.default(''), title: text.default('') },
      anybody((service, wanted) => send(service, wanted)),
    ),
    /** Sends the code of a prototype. All of it shows to whoever sees the prototype, so they may take it. */
    'POST /call/api/prototypelite/export/code': formPath(
      {
        cid: id,
        version,
        entry: text,
        screens: z.array(text).max(100).default([]),
        token: text,
        k: text.default(''),
        title: text.default(''),
      },
      anybody((service, { cid, version, token, k, title }) => {
        if (!find(service, { cid, version, t: token, k })) return { success: false, error: gone };
        const url = new URL(`prototype/${cid}/${version}/${zip}`, service.url);
        url.search = new URLSearchParams({ t: token, k, title }).toString();
        return { success: true, url: url.href };
      }),
    ),
  },
} satisfies Manager;

const zip = 'code.zip';

/** Answers a request for a prototype. Under its own name it has its pages and pictures; under ours only its code, and the way there. */
async function send(service: Service, wanted: Wanted): Promise<unknown> {
  const { cid, file, t: token, k: key, reply } = wanted;
  const { hostname, url } = reply.request;
  const found = find(service, wanted);
  if (!found) throw new Refusal(gone, 404);
  reply.header('Cache-Control', 'no-store');
  if (file === zip) return sendCode(service, wanted, found.page);
  // What one types into it, no page reads that somebody has stored under its name elsewhere.
  const host = embedHostOf(`prototype ${cid} ${found.site}`);
  reply.header('Content-Security-Policy', policy);
  if (hostname !== host) {
    const address = new URL(url, service.url);
    address.hostname = host;
    return reply.redirect(address.href);
  }
  if (!file.endsWith('.html')) {
    const picture = service.use(Artifacts).picture(cid, token, file, service.use(FrameKeys).sightOf(key));
    if (!picture) throw new Refusal(gone, 404);
    return reply.type(picture.type).header('Content-Length', picture.size).send(picture.read());
  }
  const page = await finishedPage(found.page, (picture) => `${picture}?${new URLSearchParams({ t: token, k: key })}`);
  return reply.type('text/html; charset=utf-8').send(withPrototypeRuntime(page, file === 'index.html' ? '' : file.slice(0, -5)));
}

/** An application is none: here it would have storage of its own. */
function find(service: Service, { cid, version, t: token, k: key }: Pick<Wanted, 'cid' | 'version' | 't' | 'k'>) {
  const found = service.use(FrameKeys).admits(key, cid, token) ? service.use(Artifacts).page(cid, token, version) : undefined;
  return found?.isPrototype ? found : undefined;
}

/** An export needs no account, and holds all pictures of a prototype in memory: so there is one at a time. */
const exporting = inTurns(1, 1000);

async function sendCode(service: Service, { cid, t: token, k: key, title, reply }: Wanted, page: string): Promise<unknown> {
  const admits = service.use(FrameKeys).sightOf(key);
  const { exportPrototype: exportCode } = await import('./export-prototype.ts');
  const code = await exporting(async () => {
    const pictures = new Map<string, Uint8Array>();
    for (const [, name = ''] of page.matchAll(/"qzlib:([\w.-]+)"/g)) {
      const picture = pictures.has(name) ? undefined : service.use(Artifacts).picture(cid, token, name, admits);
      if (picture) pictures.set(name, await buffer(picture.read()));
    }
    return exportCode(page, pictures);
  }, cid);
  const name = title.replaceAll(/[^\w .-]/g, '').trim() || 'prototype';
  return reply.type('application/zip').header('Content-Disposition', `attachment; filename="${name}.zip"`).send(Buffer.from(code));
}
