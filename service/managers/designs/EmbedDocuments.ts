import type { IncomingHttpHeaders } from 'node:http';
import type { FastifyReply } from 'fastify';
import type { EmbeddedHeight } from '#contract/embedded-code.ts';
import type { DesignEmbedRecord } from '#contract/records/DesignFileRecord.ts';
import { codeHostOf, embedRoute } from '../../base/embed-hosts.ts';
import { application } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { createSecret } from '../../store/secrets.ts';

const corners = 'border-radius: 9px 9px 0 0';
/**
 * Players need their origin; what is left out is above all leading the window around them elsewhere. To the other services of a company a page
 * with that origin is one of its own, which may write cookies for them and send them forms: it has it in our frames only.
 */
const inFrame = 'sandbox allow-scripts allow-same-origin allow-popups allow-presentation allow-forms';
/** What somebody previews in the browser. */
const alone = 'sandbox allow-scripts allow-popups allow-forms';
/** What a visitor has sent says nothing under the team's name, and asks for nothing: in a window of its own it only shows. */
const asPicture = 'sandbox';
/** Pages, and letters in all of them. */
const mostWaiting = [1000, 2 ** 26] as const;

interface Waiting {
  readonly host: string;
  readonly page: string;
  readonly isMembers: boolean;
}

/** The documents in which embed codes run. Their hosts get no cookie of the service, so a ticket carries the right there, once. */
export class EmbedDocuments {
  readonly #waiting = new Map<string, Waiting>();
  #letters = 0;

  constructor(private readonly service: Service) {}

  /** Redirects a caller who may see the embed to its page. */
  leadTo(reply: FastifyReply, embed: DesignEmbedRecord): FastifyReply {
    return reply.header('Cache-Control', 'no-store').redirect(this.offer(embed.id, pageOf(embed), true));
  }

  /** The address at which a piece of HTML runs that somebody has written on a board. The same code has the same host. */
  run(code: string, isMembers: boolean): string {
    return this.offer(code, `<!doctype html>${code}<script>${tellHeight}</script>`, isMembers);
  }

  send(reply: FastifyReply, ticket: string): string {
    const waiting = this.#waiting.get(ticket);
    if (!waiting || reply.request.hostname !== waiting.host) throw new Refusal('Open this embed again.', 404);
    this.#take(ticket);
    const policy = isInOurFrame(reply.request.headers) ? inFrame : waiting.isMembers ? alone : asPicture;
    reply.type('text/html; charset=utf-8').headers({ 'Content-Security-Policy': policy, 'Cache-Control': 'no-store' });
    return waiting.page;
  }

  #take(ticket: string): void {
    this.#letters -= this.#waiting.get(ticket)?.page.length ?? 0;
    this.#waiting.delete(ticket);
  }

  private offer(id: string, page: string, isMembers: boolean): string {
    const [ticket, host] = [createSecret(), codeHostOf(id)];
    this.#waiting.set(ticket, { host, page, isMembers });
    this.#letters += page.length;
    for (const [oldest] of this.#waiting) {
      if (this.#waiting.size <= mostWaiting[0] && this.#letters <= mostWaiting[1]) break;
      this.#take(oldest);
    }
    setTimeout(() => this.#take(ticket), 60_000).unref();
    const address = new URL(embedRoute.replace(':ticket', ticket), this.service.url);
    address.hostname = host;
    return address.href;
  }
}

/** A browser says itself who loads a page, and where it is to show. Ours are those of the application, and of the service for visitors. */
function isInOurFrame({ referer = '', ...headers }: IncomingHttpHeaders): boolean {
  const isOurs = headers['sec-fetch-site'] === 'same-site' || URL.parse(referer)?.origin === application;
  return isOurs && headers['sec-fetch-dest'] === 'iframe';
}

/** The frame becomes as high as what it shows. */
const tellHeight = `new ResizeObserver(() => parent.postMessage({ ${'embeddedHeight' satisfies keyof EmbeddedHeight}: document.documentElement.getBoundingClientRect().height }, '*')).observe(document.documentElement)`;

function pageOf({ embedCode }: DesignEmbedRecord): string {
  const code = embedCode.replace(/\sstyle\s*=\s*["']/i, `$&position: absolute; border: none; overflow: hidden; ${corners}; `);
  const filling = 'body > iframe:only-child { width: 100% !important; height: 100% !important; border: 0 }';
  return `<!doctype html><style>html, body { height: 100%; overflow: hidden; margin: 0; ${corners} } ${filling}</style>${code}`;
}
