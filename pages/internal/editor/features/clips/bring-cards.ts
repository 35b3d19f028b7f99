/*
 * Turns clips into picture or link cards and places them on the page. Both kinds pass through
 * bringCards, which differs only in the function that reads a clip into a component. Cards are
 * either placed one by one as they are read, or gathered and laid out together in one section at
 * the end. The answer lists the clips that were brought in.
 */
import { lastingAddress } from '#common/media/picture-address.ts';
import { QZ_EmbedUtils } from '#common/media/QZ_EmbedUtils.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import type { Clip } from '#contract/clips.ts';
import { cutText } from '#contract/cut-text.ts';
import { clipCaption, clipGridTitle } from '#subjects/clips/captions.ts';
import { fillFrame } from '../../generating/fill-frame.ts';
import { placeFreely } from '../../generating/place-freely.ts';
import type { CompactComponent } from '../../model/compact-form.ts';
import { bringEach } from './bring-each.ts';
import { readClippedPage } from './read-clips.ts';
import type { ClipsForPage } from './targets.ts';

/** What a clip shows as, without its place. */
interface Card {
  readonly clip: Clip;
  readonly component: { readonly t: string; readonly w: number; readonly h: number; readonly [property: string]: unknown };
  /** Empty for none. */
  readonly caption: string;
}

const gap = 32;
const captionSize = { height: 40, fontSize: 13 };
/** The greatest width of pictures in a grid. */
const widest = 480;

/** Parts of pages as pictures. */
export function bringPictures(wanted: ClipsForPage): Promise<Clip[]> {
  return bringCards(wanted, async (clip) => {
    const image = await storeShot(wanted, clip);
    // Without a stored picture there is no card, and the clip does not count as brought.
    if (!image) return undefined;
    // As large as it was on the page, whatever the pixels of that screen.
    const w = clip.w || image.width;
    // The height follows the proportions of the picture: a clip 300 wide with a picture of 600 by
    // 400 becomes 200 high. The height of the clip serves only if this gives no usable number.
    const size = { w, h: Math.round((w * image.height) / image.width) || clip.h };
    return { t: 'QZ_ImageComp', ...size, iid: image.id, oes: { width: image.width, height: image.height }, maintainSize: true };
  });
}

/** Addresses as cards with the picture that the clip has. */
export function bringLinks(wanted: ClipsForPage): Promise<Clip[]> {
  return bringCards(wanted, async (clip) => {
    // This failure is not caught here, unlike that of the picture, so it ends the clip.
    const { metadata } = await readClippedPage(clip, wanted.source);
    // A link does without its picture.
    const image = clip.parts.image ? await storeShot(wanted, clip).catch(() => undefined) : undefined;
    const details = { url: clip.url, ogtitle: metadata.title || clip.label, ogimage: image && lastingAddress(image.id), info: true };
    const address = { embedURL: clip.url, embedDomain: QZ_EmbedUtils.getEmbedTypeFromURL(clip.url) };
    return { t: 'QZ_Embed', w: 560, h: 315, ...address, ogDetailsJson: JSON.stringify(details) };
  });
}

async function storeShot({ editor, source }: ClipsForPage, clip: Clip) {
  const library = await editor.use('imageController');
  // Without leave to upload, pictures are skipped and links come without an image.
  if (!library?.mayUpload()) return undefined;
  const content = await source.getFile(clip.parts.image ?? '');
  const name = `${cutText(clip.label || clip.host || 'Clip', 80)}.png`;
  return (await library.storeBeside(new File([content], name, { type: content.type }))).image;
}

/**
 * Brings clips onto the page. Several stand together in a section of a board, each above its caption. Elsewhere, or alone, each stands by
 * itself.
 */
async function bringCards(wanted: ClipsForPage, read: (clip: Clip) => Promise<Card['component'] | undefined>): Promise<Clip[]> {
  const { editor, page, clips, source } = wanted;
  const isGrid = qz_main.IDEAMODE === true && clips.length > 1;
  const cards: Card[] = [];
  const brought = await bringEach(clips, async (clip) => {
    const component = await read(clip);
    if (!component) return false;
    // Cards in a grid get a caption in any case, one alone only if the user wrote something to it.
    const caption = isGrid || clip.prompt ? clipCaption((await readClippedPage(clip, source)).metadata) : '';
    const card = { clip, component, caption };
    // In a grid a clip counts as brought once its card is gathered. Whether it really was is
    // settled after the layout below.
    if (isGrid) return cards.push(card) > 0;
    return (await placeFreely(editor, page, { c: inRows([card], 1) })).length > 0;
  });
  if (cards.length === 0) return brought;
  // Close to a square, with at most three columns: 2 to 4 cards stand in two, 5 or more in three.
  const layout = { c: inRows(cards, Math.min(3, Math.ceil(Math.sqrt(cards.length)))) };
  const made = await fillFrame(editor, page, { frame: null, kind: 'QZ_Section', layout, title: htmlEncode(clipGridTitle(clips)) });
  // The section holds all cards, so if nothing was made, no clip was brought.
  return made.length > 0 ? brought : [];
}

/**
 * Needs at least one card, as the column width is taken from the widest.
 */
function inRows(cards: readonly Card[], perRow: number): CompactComponent[] {
  const sized = cards.map(({ component, caption }) => {
    // Only cards side by side shrink, and none grows: a link of 560 by 315 becomes 480 by 270.
    const scale = perRow > 1 ? Math.min(1, widest / component.w) : 1;
    return { component, caption, w: Math.round(component.w * scale), h: Math.round(component.h * scale) };
  });
  const column = Math.max(...sized.map(({ w }) => w)) + gap;
  let top = 0;
  const placed: CompactComponent[] = [];
  for (let start = 0; start < sized.length; start += perRow) {
    const row = sized.slice(start, start + perRow);
    for (const [index, { component, caption, w, h }] of row.entries()) {
      const x = index * column;
      // Place and scaled size come after the component's own properties, so that they win over its
      // original size.
      placed.push({ ...component, x, y: top, w, h } as CompactComponent);
      const text = { text: htmlEncode(caption), fontSize: captionSize.fontSize, textAlign: 'left' };
      if (caption) placed.push({ t: 'QZ_Text', x, y: top + h + 8, w: Math.max(w, 200), h: captionSize.height, ...text });
    }
    const hasCaption = row.some(({ caption }) => caption);
    // One caption in a row makes room for the whole row, so that the next starts level. After a
    // row 270 high with captions it starts 350 lower: 270 + 48 + 32.
    top += Math.max(...row.map(({ h }) => h)) + (hasCaption ? captionSize.height + 8 : 0) + gap;
  }
  return placed;
}
