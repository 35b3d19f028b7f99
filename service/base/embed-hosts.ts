import { createHash } from 'node:crypto';

// Pasted code runs under a name of this machine that is its alone, and so another site than the service, the application
// and every other embed. Under such a name the service answers this one route.

export const embedRoute = '/embedded/:ticket';

export const embedHostOf = (id: string): string => `embed-${createHash('sha256').update(id).digest('hex').slice(0, 32)}.localhost`;

export const isEmbedHost = (hostname: string): boolean => /^embed-\w+\.localhost$/.test(hostname);
