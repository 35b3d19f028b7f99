/*
 * Builds the public addresses of spaces and items, and the code that embeds an item elsewhere.
 * They end in the slug that was chosen or, without one, in the id; power-ups are the exception and
 * take the view link of their record whole. Nothing is fetched here: the results follow from the
 * record, the options and the server's address.
 */
import { QZ_Global } from '#common/QZ_Global.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { urlRewrite } from '#common/utils/addresses.ts';
import { htmlEncode } from '#common/utils/escaping.ts';

export type LinkedItem = Pick<QZ_Project, 'id' | 'projectType' | 'drawingType' | 'category' | 'publicURL'>;

export interface EmbedOptions {
  readonly width: number | string;
  readonly height: number | string;
  readonly showPages: boolean;
  /** In percent; without it the page fits the frame. */
  readonly zoom?: number;
  readonly pageId?: string;
}

export const publicSlug = ({ publicURL, id }: Pick<LinkedItem, 'id' | 'publicURL'>): string => publicURL || id;

export const spacePrefix = (): string => `${QZ_Global.serverURL()}space/`;
export const spaceLinkURL = (space: QZ_Atelion): string => spacePrefix() + publicSlug(space);

export const isPowerup = ({ projectType }: LinkedItem): boolean => projectType === 'powerup' || projectType === 'powerupproject';

/** The part of a link before the slug. */
export const linkPrefix = (item: LinkedItem): string =>
  Object.assign(new QZ_Project().cast(item), { projectType: item.projectType || 'uidrawing', publicURL: '' }).viewLink;

export function itemLinkURL(item: LinkedItem): string {
  if (isPowerup(item)) return new QZ_Project().cast(item).viewLink;
  const prefix = linkPrefix(item);
  // An empty prefix is returned as it is, so a slug alone never passes for an address.
  return prefix && prefix + publicSlug(item);
}

/** The embed code that shows a public project on another site: an address for "oembed" and "embedurl", else the markup of a frame. */
export function formEmbedCode(item: LinkedItem, type: string, { width, height, showPages, zoom, pageId }: EmbedOptions): string {
  const server = QZ_Global.serverURL();
  const kind = item.drawingType === 'mindcove' ? 'iembed' : 'embed';
  const slug = publicSlug(item);
  const isLive = urlRewrite();
  // With rewritten addresses the slug is part of the path, otherwise it travels as `id`. For the
  // slug my-plan with pages shown and a zoom of 150, the result ends in
  // get/embed/my-plan?showpages=true&zoom=100 or in embed.jsp?id=my-plan&showpages=true&zoom=100.
  const options = new URLSearchParams({
    ...(!isLive && { id: slug }),
    ...(pageId && { pageid: pageId }),
    ...(showPages && { showpages: 'true' }),
    ...(zoom !== undefined && { zoom: String(Math.min(zoom, 100)) }),
  });
  const address = `${server}${isLive ? `get/${kind}/${encodeURIComponent(slug)}` : 'embed.jsp'}${options.size > 0 ? `?${options}` : ''}`;
  // The address is encoded as a whole because its own query would otherwise run into the
  // parameters of this one.
  if (type === 'oembed') return `${server}o${kind}?url=${encodeURIComponent(address)}&format=json`;
  if (type === 'embedurl') return address;
  const size = `width="${htmlEncode(String(width))}" height="${htmlEncode(String(height))}"`;
  return `<iframe style="border: 1px solid #f0f0f0;" ${size} src="${address}" frameBorder="0" scrolling="no" allowFullScreen></iframe>`;
}
