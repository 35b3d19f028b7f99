import { createHmac } from 'node:crypto';
import { createSecret } from '../../store/secrets.ts';

/** In seconds. */
const lifetime = 3600;

/** Let a board's members and visitors use the outside servers of this service. Each has four parts; the second says when it ends. */
export class MapTokens {
  /** A window that holds one from before a restart gets another. */
  private readonly secret = createSecret();

  issue(project: string, now = Date.now()): string {
    return this.sign(String(Math.floor(now / 1000) + lifetime), project);
  }

  holds(token = '', now = Date.now()): boolean {
    const [, end = '', project = ''] = token.split('.');
    return Number(end) > now / 1000 && token === this.sign(end, project);
  }

  private sign(end: string, project: string): string {
    return ['map', end, project, createHmac('sha256', this.secret).update(`${end} ${project}`).digest('base64url')].join('.');
  }
}
