/*
 * Recognises which service an address belongs to and rewrites it into one that can stand in a
 * frame. Both steps first parse the address and then ask a list of providers, in order, by a
 * shortened host. Video addresses are finally wrapped in a page of the own server. Reading the id
 * and start time of a video is a separate path that uses the same parsing.
 */
import { isUnderDomain, isVideoHost, videoHosts } from '#contract/link-preview.ts';
import { QZ_Global } from '../QZ_Global.ts';

/**
 * Both functions are taken off the object before they are called, so they must not use `this`.
 */
interface Provider {
  readonly key: string;
  match(host: string): boolean;
  /** The address itself where there is nothing to change. */
  toEmbed(address: string): string;
}

const figmaHost = 'figma.com';
/**
 * Needs no provider, because its addresses are used as they are; recognition tests this before the
 * list.
 */
const googleMaps = /^https?:\/\/(?:www\.|maps\.)?google\.(?:com|co\.[a-z]{2})\/maps/i;

/** A provider whose player is an address of the same path, or of a part of it. */
const provider = (key: string, domain: string, pattern: RegExp, player: string): Provider => ({
  key,
  match: (host) => isUnderDomain(host, domain),
  toEmbed: (address) => address.replace(pattern, player),
});

/**
 * The first match wins, so the order counts if two providers accept the same host.
 */
const PROVIDERS: readonly Provider[] = [
  { key: 'figma', match: (host) => isUnderDomain(host, figmaHost), toEmbed: embedDesign },
  { key: 'youtube', match: isVideoHost, toEmbed: embedVideo },
  { key: 'quazel', match: (host) => host === matchedHost(new URL(QZ_Global.serverURL())), toEmbed: embedProject },
  provider('vimeo', 'vimeo.com', /^https?:\/\/(?:www\.)?vimeo\.com\/(\d+).*/, 'https://player.vimeo.com/video/$1'),
  provider('loom', 'loom.com', /\/share\//, '/embed/'),
  provider('spotify', 'open.spotify.com', /\.com\/(?=track|album|playlist|episode|show)/, '.com/embed/'),
  provider('codepen', 'codepen.io', /\/pen\//, '/embed/'),
  provider('googledocs', 'docs.google.com', /\/edit\b.*/, '/preview'),
];

/** Tells which addresses can be shown in a frame, and how. Nothing here throws. */
export const QZ_EmbedUtils = {
  PROVIDERS,

  /** `host` is that for matching, without "www." and "m."; there is no `url` for a text that is no address. */
  normalizeUrl(address: string): { url: URL | null; host: string } {
    // `URL.parse` gives null for a malformed address where `new URL` would throw.
    const url = address ? URL.parse(withScheme(address)) : null;
    return { url, host: url ? matchedHost(url) : '' };
  },

  /** The key of the provider, "googlemaps" or "unsupported". */
  getEmbedTypeFromURL(address: string): string {
    const { url, host } = QZ_EmbedUtils.normalizeUrl(address);
    if (!url) return 'unsupported';
    if (googleMaps.test(url.href)) return 'googlemaps';
    // The host alone is not enough: the address must change by embedding or lead to more than the
    // start page. So "vimeo.com/" is unsupported.
    return (
      PROVIDERS.find(({ match, toEmbed }) => match(host) && (toEmbed(url.href) !== url.href || url.pathname !== '/'))?.key ?? 'unsupported'
    );
  },

  generateEmbedURL(type: string, address: string): string {
    const { url, host } = QZ_EmbedUtils.normalizeUrl(address);
    if (!url) return address;
    const embedded = withScheme(PROVIDERS.find(({ key, match }) => key === type || match(host))?.toEmbed(url.href) ?? address);
    if (!isVideoHost(URL.parse(embedded)?.hostname ?? '')) return embedded;
    // Encoded as a whole, so that a `?` or `&` of the player's address stays within `url`.
    return `${QZ_Global.serverURL()}embedpass.jsp?url=${encodeURIComponent(embedded)}&type=${encodeURIComponent(type)}`;
  },

  /** The video that a link leads to, and the second at which it starts. */
  getYouTubeVideo(address: string): { id: string; start: number } | null {
    const { url, host } = QZ_EmbedUtils.normalizeUrl(address.trim());
    if (!url || !isVideoHost(host)) return null;
    // The path begins with a slash, so the first piece is empty and is skipped: "/embed/abc" gives
    // "embed" and "abc".
    const [, first = '', second] = url.pathname.split('/');
    const isInPath = /^(embed|shorts|live|v)$/i.test(first) && second;
    // On the short host the path itself is the id; elsewhere it follows a known word such as
    // "shorts" or stands in `v`.
    const id = (host === videoHosts.short ? first : isInPath ? second : url.searchParams.get('v')) ?? '';
    const time = url.searchParams.get('t') || url.searchParams.get('start') || '';
    // Every part may be missing: "42" is seconds, "2m" gives 120, and no time at all gives 0.
    const [, hours = 0, minutes = 0, seconds = 0] = /^(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s?)?$/.exec(time) ?? [];
    return /^[\w-]{11}$/.test(id) ? { id, start: Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) } : null;
  },
};

const withScheme = (address: string) => (/^https?:/i.test(address) ? address : `https://${address.replace(/^\/\//, '')}`);
/**
 * `host` includes a port, so two local servers on different ports stay apart.
 */
const matchedHost = ({ host }: URL) => host.replace(/^www\./, '').replace(/^m\./, '');

function embedDesign(address: string): string {
  const url = new URL(address);
  // Other paths have no counterpart on the embedding host, so the whole address is handed to the
  // general embed page.
  if (!/^\/(proto|design|file|board|slides)\//i.test(url.pathname)) {
    return `https://www.${figmaHost}/embed?embed_host=share&url=${encodeURIComponent(address)}`;
  }
  url.host = `embed.${figmaHost}`;
  url.searchParams.delete('t');
  url.searchParams.set('embed-host', 'quazel');
  return url.href;
}

function embedVideo(address: string): string {
  const { hostname, pathname, search } = new URL(address);
  // On the short host the first piece of the path is the id; on others this holds after "/shorts/"
  // alone.
  const inPath = isUnderDomain(hostname, videoHosts.short) ? /^\/([^/]+)/ : /^\/shorts\/([^/]+)/;
  const [, id] = /[?&]v=([^&]+)/.exec(search) ?? inPath.exec(pathname) ?? [];
  // Without an id, as in a link to a list, just the path changes from watch to embed. An address
  // that is already a player stays as it is.
  return id ? `https://www.${videoHosts.main}/embed/${id}` : address.replace('/watch?', '/embed?');
}

function embedProject(address: string): string {
  const [, kind, id] = /^\/(wire|editor|view|iview)\/([^/]+)/.exec(new URL(address).pathname) ?? [];
  // Addresses that are already embedded, or are no project, come back unchanged.
  if (!id || /\/get\/(?:embed|iembed)\//.test(address)) return address;
  // "/iview/p1" becomes "get/iembed/p1"; the other three kinds lead to "get/embed/p1".
  return `${QZ_Global.serverURL()}get/${kind === 'iview' ? 'iembed' : 'embed'}/${id}`;
}
