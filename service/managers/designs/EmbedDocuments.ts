import type { FastifyReply } from 'fastify';
import type { EmbeddedHeight } from '#contract/embedded-code.ts';
import type { DesignEmbedRecord } from '#contract/records/DesignFileRecord.ts';
import { codeHostOf, embedRoute } from '../../base/embed-hosts.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { createSecret } from '../../store/secrets.ts';

const corners = 'border-radius: 9px 9px 0 0';
/** Players need their origin; what is left out is above all leading the window around them elsewhere. */
const sandbox = 'sandbox allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox allow-presentation allow-forms';
const mostWaiting = 1000;

interface Waiting {
  readonly host: string;
  readonly page: string;
}

/** The documents in which embed codes run. Their hosts get no cookie of the service, so a ticket carries the right there, once. */
export class EmbedDocuments {
  readonly #waiting = new Map<string, Waiting>();

  constructor(private readonly service: Service) {}

  /** For a caller who may see the embed. */
  leadTo(reply: FastifyReply, embed: DesignEmbedRecord): FastifyReply {
    return reply.header('Cache-Control', 'no-store').redirect(this.offer(embed.id, pageOf(embed)));
  }

  /** Where a piece of HTML runs that somebody has written on a board. The same code has the same host. */
  run(code: string): string {
    return this.offer(code, `<!doctype html>${code}<script>${tellHeight}</script>`);
  }

  send(reply: FastifyReply, ticket: string): string {
    const waiting = this.#waiting.get(ticket);
    if (!waiting || reply.request.hostname !== waiting.host) throw new Refusal('Open this embed again.', 404);
    this.#waiting.delete(ticket);
    reply.type('text/html; charset=utf-8').headers({ 'Content-Security-Policy': sandbox, 'Cache-Control': 'no-store' });
    return waiting.page;
  }

  private offer(id: string, page: string): string {
    const [ticket, host] = [createSecret(), codeHostOf(id)];
    const [oldest] = this.#waiting.keys();
    if (this.#waiting.size >= mostWaiting && oldest) this.#waiting.delete(oldest);
    this.#waiting.set(ticket, { host, page });
    setTimeout(() => this.#waiting.delete(ticket), 60_000).unref();
    const address = new URL(embedRoute.replace(':ticket', ticket), this.service.url);
    address.hostname = host;
    return address.href;
  }
}

/** The frame becomes as high as what it shows. */
const tellHeight = `new ResizeObserver(() => parent.postMessage({ ${'embeddedHeight' satisfies keyof EmbeddedHeight}: document.documentElement.getBoundingClientRect().height }, '*')).observe(document.documentElement)`;

function pageOf({ embedCode }: DesignEmbedRecord): string {
  const code = embedCode.replace(/\sstyle\s*=\s*["']/i, `$&position: absolute; border: none; overflow: hidden; ${corners}; `);
  const filling = 'body > iframe:only-child { width: 100% !important; height: 100% !important; border: 0 }';
  return `<!doctype html><style>html, body { height: 100%; overflow: hidden; margin: 0; ${corners} } ${filling}</style>${code}`;
}
