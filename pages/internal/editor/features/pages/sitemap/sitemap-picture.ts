/*
 * Paints a laid-out sitemap onto an offscreen canvas and encodes it. The connecting lines come
 * first, then the nodes in batches: each node waits for its own picture and icon character and is
 * then painted in one synchronous step. All nodes share one context, so each drawing has to put
 * back the clip, font and colours it changes.
 */
import { render } from 'lit';
import { fetchFromService } from '#common/remote.ts';
import { htmlUnescape } from '#common/utils/escaping.ts';
import { fontGlyph, whenGlyphsShow } from '#editor/components/base/glyph.ts';
import type { Layout } from './Layout.ts';
import { type QZ_Node, sitemapSize } from './QZ_Node.ts';

/** No canvas can be much larger. */
const longestSide = 32_000;
const mostPixels = 64_000_000;
/** How many pictures are fetched at a time. */
const batch = 8;

/** The whole sitemap as it is folded, on white, as a PNG. */
export async function sitemapPicture({ nodes, width, height, links }: Layout, addressOf: (node: QZ_Node) => string): Promise<Blob> {
  // Twice the layout's size unless a limit is lower. A layout of 1000 by 500 gets 2. One of 20000
  // by 10000 gets the smallest of 2, 1.6 and about 0.566, which makes a canvas of 11314 by 5657,
  // close to the pixel limit.
  const scale = Math.min(2, longestSide / Math.max(width, height), Math.sqrt(mostPixels / (width * height)));
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  // The background is filled in canvas pixels, so this must come before the scaling; everything
  // after it is in layout units.
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(scale, scale);
  Object.assign(context, {
    strokeStyle: '#c0b9bf',
    font: `500 12px ${getComputedStyle(document.body).fontFamily}`,
    textBaseline: 'middle',
  });
  context.imageSmoothingQuality = 'high';
  context.stroke(new Path2D(links));
  // The next batch starts only when the last one is painted, which limits how many decoded
  // pictures are in memory together.
  for (let start = 0; start < nodes.length; start += batch) {
    await Promise.all(
      nodes
        .slice(start, start + batch)
        .map(async (node) => drawNode(context, node, await pictureAt(addressOf(node)), await signOf(node.icon))),
    );
  }
  return canvas.convertToBlob();
}

/** A page that was never saved has none. */
async function pictureAt(address: string): Promise<ImageBitmap | undefined> {
  // A failed fetch or an undecodable picture counts as no picture; otherwise one of them would
  // reject the whole export.
  try {
    return address ? await createImageBitmap(await (await fetchFromService(address)).blob()) : undefined;
  } catch {
    return undefined;
  }
}

/** The character of an icon in the icon font, which only its style sheet knows. */
async function signOf(icon: string): Promise<string> {
  if (!icon) return '';
  // The element has to be in the document, since a detached one has no computed style to read the
  // character from.
  const holder = document.body.appendChild(Object.assign(document.createElement('div'), { className: 'qz-unseen' }));
  render(fontGlyph(icon, 14), holder);
  await whenGlyphsShow();
  const { content } = getComputedStyle(holder.firstElementChild as Element, '::before');
  holder.remove();
  // The computed content is a quoted string, so the quotes are cut off. A value without them, such
  // as `none`, gives an empty sign.
  return /^"(.+)"$/.exec(content)?.[1] ?? '';
}

/**
 * This must stay free of awaits: nodes of a batch share the context, and a pause between save and
 * restore would let another node paint with this one's clip and font.
 */
function drawNode(context: OffscreenCanvasRenderingContext2D, node: QZ_Node, picture: ImageBitmap | undefined, sign: string): void {
  const { XPos: x, YPos: y, width, height } = node;
  const head = sitemapSize.NODE_HEIGHT_without_THUMB;
  const box = new Path2D();
  box.roundRect(x, y, width, height, 6);
  context.save();
  // The outline is drawn before the clip is set, which would cut off its outer half.
  context.stroke(box);
  context.clip(box);
  context.fillStyle = '#1d2422';
  // With an icon the name starts at 30 and a node 120 wide leaves it 80; without one it starts at
  // 10 and has 100.
  const indent = sign ? 30 : 10;
  context.fillText(shortened(context, htmlUnescape(node.name), width - indent - 10), x + indent, y + head / 2);
  // The font changes only after the name is measured and written in the text font.
  context.font = '14px tabler-icons';
  context.fillText(sign, x + 10, y + head / 2);
  context.fillStyle = '#eef0ef';
  context.fillRect(x, y + head, width, height - head);
  // Fitted to the node's width in proportion: a picture of 200 by 400 in a node 100 wide becomes
  // 100 by 200, and what hangs below the box is clipped.
  if (picture) context.drawImage(picture, x, y + head, width, (width * picture.height) / picture.width);
  picture?.close();
  context.restore();
}

function shortened(context: OffscreenCanvasRenderingContext2D, text: string, room: number): string {
  // Spreading splits by code point, so shortening never halves an emoji's surrogate pair. The
  // limit of 80 bounds the number of measurements for very long names.
  const letters = [...text].slice(0, 80);
  if (context.measureText(text).width <= room) return text;
  while (context.measureText(`${letters.join('')}…`).width > room) letters.pop();
  return `${letters.join('')}…`;
}
