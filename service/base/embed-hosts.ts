import { createHash } from 'node:crypto';

// What others wrote, pasted code and the pages of power-ups, runs under a name of this machine that is its alone, and so another
// site than the service, the application and everything else of its kind. Under such a name the service answers these routes alone.

export const embedRoute = '/embedded/:ticket';
/** What an application on a board consists of. */
export const artifactRoute = '/artifact/:cid/:file';
/** What an application of the library consists of. */
export const libraryRoute = '/artifact-lib/:id/:version/:file';
/** The pages of a prototype. */
export const prototypeRoute = '/prototype/:cid/:version/:file';
/** What the page of a power-up consists of. */
export const powerupRoute = '/powerup/:installationid/*';

export const isEmbedRoute = (route = ''): boolean =>
  [embedRoute, artifactRoute, libraryRoute, prototypeRoute, powerupRoute].includes(route);

export const embedHostOf = (id: string): string => `embed-${createHash('sha256').update(id).digest('hex').slice(0, 32)}.localhost`;

/** Each installation is a site of its own: what it keeps in the browser, no other reads. */
export const powerupHostOf = (installationid: string): string => embedHostOf(`powerup ${installationid}`);

export const isEmbedHost = (hostname: string): boolean => /^embed-\w+\.localhost$/.test(hostname);
