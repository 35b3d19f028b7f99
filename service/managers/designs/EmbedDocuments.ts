import type { FastifyReply } from 'fastify';
import type { DesignEmbedRecord } from '../../../contract/records/DesignFileRecord.ts';
import { embedHostOf, embedRoute } from '../../base/embed-hosts.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { createSecret } from '../../store/secrets.ts';

const corners = 'border-radius: 9px 9px 0 0';
/** Players need their origin; what is left out is above all leading the window around them elsewhere. */
const sandbox = 'sandbox allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox allow-presentation allow-forms';

/** The documents in which embed codes run. Their hosts get no cookie of the service, so a ticket carries the right there, once. */
export class EmbedDocuments {
  readonly #waiting = new Map<string, DesignEmbedRecord>();

  constructor(private readonly service: Service) {}

  /** For a caller who may see the embed. */
  leadTo(reply: FastifyReply, embed: DesignEmbedRecord): FastifyReply {
    const ticket = createSecret();
    this.#waiting.set(ticket, embed);
    setTimeout(() => this.#waiting.delete(ticket), 60_000).unref();
    const address = new URL(embedRoute.replace(':ticket', ticket), this.service.url);
    address.hostname = embedHostOf(embed.id);
    return reply.header('Cache-Control', 'no-store').redirect(address.href);
  }

  send(reply: FastifyReply, ticket: string): string {
    const embed = this.#waiting.get(ticket);
    if (!embed || reply.request.hostname !== embedHostOf(embed.id)) throw new Refusal('Open this embed again.', 404);
    this.#waiting.delete(ticket);
    reply.type('text/html; charset=utf-8').headers({ 'Content-Security-Policy': sandbox, 'Cache-Control': 'no-store' });
    const code = embed.embedCode.replace(/\sstyle\s*=\s*["']/i, `$&position: absolute; border: none; overflow: hidden; ${corners}; `);
    const filling = 'body > iframe:only-child { width: 100% !important; height: 100% !important; border: 0 }';
    return `<!doctype html><style>html, body { height: 100%; overflow: hidden; margin: 0; ${corners} } ${filling}</style>${code}`;
  }
}
