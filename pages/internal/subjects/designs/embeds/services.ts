/*
 * Knows the services whose embeds can be recognised, and finds out which of them an embed code
 * belongs to. The code is parsed as markup, its first usable web address is taken, and the host of
 * that address is compared with the domains in the list. The id found this way also leads to the
 * icon.
 */
import type { IconName } from '#common/icons.ts';
import { isUnderDomain } from '#contract/link-preview.ts';

export interface EmbedApp {
  id: string;
  name: string;
  icon: IconName;
  /** The domains of its embed codes. */
  domains: string[];
}

/**
 * The id comes from the name, with its first space removed: Google Docs becomes googledocs. Embeds
 * keep this id, so renaming an entry would cut them off from their icon.
 */
const app = (name: string, icon: IconName, ...domains: string[]): EmbedApp => ({
  id: name.toLowerCase().replace(' ', ''),
  name,
  icon,
  domains,
});

export const embedAppList: readonly EmbedApp[] = [
  app('Airtable', 'brand-airtable', 'airtable.com'),
  app('CodePen', 'brand-codepen', 'codepen.io'),
  app('Figma', 'brand-figma', 'figma.com'),
  app('Framer', 'brand-framer', 'framer.com', 'framer.website'),
  app('Google Docs', 'brand-google-drive', 'docs.google.com', 'drive.google.com'),
  app('Google Maps', 'map-pin', 'www.google.com', 'maps.google.com'),
  app('Loom', 'video', 'loom.com'),
  app('Notion', 'brand-notion', 'notion.site', 'notion.so'),
  app('SoundCloud', 'brand-soundcloud', 'soundcloud.com'),
  app('Spotify', 'brand-spotify', 'spotify.com'),
  app('Trello', 'brand-trello', 'trello.com'),
  app('Vimeo', 'brand-vimeo', 'vimeo.com'),
  app('YouTube', 'brand-youtube', 'youtube.com', 'youtube-nocookie.com'),
];

/**
 * Unknown ids, such as other, get the general code icon.
 */
export const iconOfService = (id: string): IconName => embedAppList.find((each) => each.id === id)?.icon ?? 'code';

/** The host name of an address, without scheme, port, path and query. */
export const extractHostname = (url: string): string => url.split('/')[url.includes('//') ? 2 : 0]?.split(/[:?]/)[0] ?? '';

/** Reads the address and the owner of an embed code; undefined for a text that is no markup. Nothing of it runs or loads here. */
export function readEmbedCode(code: string): { origurl: string; embedType: string } | undefined {
  // The content of a template is inert: scripts do not run and frames do not load.
  const { content } = Object.assign(document.createElement('template'), { innerHTML: code });
  if (content.childElementCount === 0) return undefined;
  // Frames come first wherever they stand in the code, then links, then other sources. An element
  // may appear twice, which does no harm as the first usable address wins.
  const named = ['iframe[src]', '[href]', '[src]'].flatMap((selector) => [...content.querySelectorAll(selector)]);
  // An address such as //player.vimeo.com:443/video/1 gets https: in front. Its host then reads
  // player.vimeo.com, which lies under vimeo.com.
  const addresses = named.map((each) => (each.getAttribute('src') ?? each.getAttribute('href') ?? '').replace(/^\/\//, 'https://'));
  // Relative addresses and other schemes are passed over. If nothing is left, the address is
  // empty, but the code still counts as markup.
  const origurl = addresses.find((address) => /^https?:\/\//i.test(address) && URL.canParse(address)) ?? '';
  const host = extractHostname(origurl).toLowerCase();
  return { origurl, embedType: embedAppList.find(({ domains }) => domains.some((domain) => isUnderDomain(host, domain)))?.id ?? 'other' };
}
