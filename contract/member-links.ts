import { readHash, writeHash } from './address-hash.ts';
import { decoded } from './decoded.ts';

/** What a link leads to that members send each other. */
export interface MemberLink {
  kind: 'board' | 'space';
  id: string;
  /** The hash of the editor's address: the page, the mode and the component alone in sight that the link names. Empty for a board as it opens. */
  hash: string;
  /** The origin of the team's service that has it, when the link brings that along. */
  service?: string;
}

/** Reads the link to a project or a workspace, of the web or of the application itself. Undefined for anything else. */
export function readMemberLink(text: string): MemberLink | undefined {
  const address = text.trim();
  if (/\s/.test(address) || !URL.canParse(address)) return undefined;
  const { protocol, host, pathname, searchParams, hash } = new URL(address);
  const inHash = /^#\/(board|space)\/([^/]+)$/.exec(hash);
  const inPath = /\/(?:board|wire)\/([^/]+)$/.exec(pathname)?.[1];
  const inQuery = /\/(?:mindcove-)?editor\.jsp$/.test(pathname) ? searchParams.get('projectid') : undefined;
  const place = placeIn(hash, searchParams);
  if (`${protocol}//` === applicationScheme) {
    const id = decoded(pathname.slice(1));
    const service = searchParams.get('service') ?? '';
    // Whoever follows the link types a password into a page of that service, so it has to be encrypted.
    const isSafe = URL.canParse(service) && new URL(service).protocol === 'https:';
    return (host === 'board' || host === 'space') && id
      ? { kind: host, id, hash: place, ...(isSafe && { service: new URL(service).origin }) }
      : undefined;
  }
  if (!/^https?:$/.test(protocol)) return undefined;
  if (inHash) return { kind: inHash[1] as MemberLink['kind'], id: decoded(inHash[2] ?? ''), hash: '' };
  const id = inQuery || decoded(inPath ?? '');
  return id ? { kind: 'board', id, hash: place } : undefined;
}

/** Whatever else the address of a window holds is of no use to others. Older links have the mode in their query. */
function placeIn(hash: string, query: URLSearchParams): string {
  const { page, mode = query.get('mode'), focus } = readHash(hash);
  return writeHash({ page, mode: mode === 'play' ? mode : '', focus });
}

/** The system opens the application for these. */
export const applicationScheme = 'quazel://';

/** The same link for the application on this machine. */
export function toApplication({ kind, id, hash, service }: MemberLink): string {
  const query = service ? `?${new URLSearchParams({ service })}` : '';
  return `${applicationScheme}${kind}/${encodeURIComponent(id)}${query}${hash}`;
}

/** The address of the service for a member link, when other computers can reach it: the application may not know it yet. */
export const serviceOf = ({ protocol, origin }: Location): Pick<MemberLink, 'service'> =>
  protocol === 'https:' ? { service: origin } : {};
