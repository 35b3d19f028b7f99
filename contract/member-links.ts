import { decoded } from './decoded.ts';

/** What a link leads to that members send each other. */
export interface MemberLink {
  kind: 'board' | 'space';
  id: string;
  /** The page of a board; empty for the one that it opens with. */
  pageId: string;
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
  const pageId = decoded(/\/page\/([^/]+)/.exec(hash)?.[1] ?? '');
  if (`${protocol}//` === applicationScheme) {
    const id = decoded(pathname.slice(1));
    const service = searchParams.get('service') ?? '';
    // Whoever follows the link types a password into a page of that service, so it has to be encrypted.
    const isSafe = URL.canParse(service) && new URL(service).protocol === 'https:';
    return (host === 'board' || host === 'space') && id
      ? { kind: host, id, pageId, ...(isSafe && { service: new URL(service).origin }) }
      : undefined;
  }
  if (!/^https?:$/.test(protocol)) return undefined;
  if (inHash) return { kind: inHash[1] as MemberLink['kind'], id: decoded(inHash[2] ?? ''), pageId: '' };
  const id = inQuery || decoded(inPath ?? '');
  return id ? { kind: 'board', id, pageId } : undefined;
}

/** The system opens the application for these. */
export const applicationScheme = 'quazel://';

/** The same link for the application on this machine. */
export function toApplication({ kind, id, pageId, service }: MemberLink): string {
  const query = service ? `?${new URLSearchParams({ service })}` : '';
  return `${applicationScheme}${kind}/${encodeURIComponent(id)}${query}${pageId && `#/page/${encodeURIComponent(pageId)}`}`;
}

/** The address of the service for a member link, when other computers can reach it: the application may not know it yet. */
export const serviceOf = ({ protocol, origin }: Location): Pick<MemberLink, 'service'> =>
  protocol === 'https:' ? { service: origin } : {};
