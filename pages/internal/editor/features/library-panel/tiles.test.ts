/*
 * Checks that the picture on a library tile matches what a click on it really adds. Both SVGs go
 * through the same outside renderer, are cropped to what they show and shrunk to a small square,
 * and then the differing pixels are counted. Size and position therefore do not matter, only the
 * look. Each test uses one power-up for all its items and puts the empty document back after each,
 * or earlier items would show in later pictures.
 */
import pixelmatch from 'pixelmatch';
import { beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { loadIcons } from '../../powerups/design/drawing/icons.ts';
import { render } from '../../powerups/design/drawing/page.ts';
import { LIBRARY } from '../../powerups/design/library/catalogue.ts';
import { libraryTile } from '../../powerups/design/library/placing.ts';
import type { QZ_Design_ID } from '../../powerups/design/QZ_Design_ID.ts';
import { WIDGETS } from '../../powerups/wireframe/drawing/registry.ts';
import { widgetPacks } from '../../powerups/wireframe/offers.ts';
import type { QZ_Wireframe_ID } from '../../powerups/wireframe/QZ_Wireframe_ID.ts';
import { openPowerUp, storedPowerUp } from '../../testing/open-power-up.ts';

/**
 * This only declares the type. The command itself runs outside the browser; here it takes the file
 * as base64 and gives the output back the same way.
 */
declare module 'vitest/browser' {
  interface BrowserCommands {
    filter(program: string, options: string[], file: string): Promise<string>;
  }
}

// The pictures are compared as soon as they are drawn, so the icons have to be loaded before the
// first test.
beforeAll(() => new Promise<void>(loadIcons));

/** In pixels: coarse enough that letters of other fonts are alike. */
const side = 20;

/** The other renderer lacks our letters, and wider ones would not fit. */
const narrow = (svg: string) => svg.replaceAll(/font-family="[^"]*"/g, 'font-family="Liberation Sans"');

/** What an SVG shows on white, as another renderer draws it, in a square of its own. */
async function contentOf(svg: string): Promise<ImageData> {
  const png = await commands.filter(
    'rsvg-convert',
    ['--background-color=white', '--width=900', '--keep-aspect-ratio'],
    new TextEncoder().encode(narrow(svg)).toBase64(),
  );
  const picture = Object.assign(new Image(), { src: `data:image/png;base64,${png}` });
  // The natural size and the pixels can only be relied on once the picture is decoded.
  await picture.decode();
  const { naturalWidth: width, naturalHeight: height } = picture;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  const [xs, ys]: [number[], number[]] = [[], []];
  for (let at = 0; at < data.length; at += 4) {
    // White adds up to 765. A grey of 241 in each channel makes 723 and is passed over as
    // background, while one of 240 makes 720 and counts as content.
    if ((data[at] ?? 255) + (data[at + 1] ?? 255) + (data[at + 2] ?? 255) > 720) continue;
    // Four bytes make a pixel. At a width of 900, byte 7240 is pixel 1810, which lies at x 10 and
    // y 2.
    xs.push((at / 4) % width);
    ys.push(Math.floor(at / 4 / width));
  }
  // There can be hundreds of thousands of values, too many to spread into the arguments of
  // Math.min. The start value is larger than any coordinate.
  const least = (all: number[]) => all.reduce((one, other) => Math.min(one, other), width + height);
  const most = (all: number[]) => all.reduce((one, other) => Math.max(one, other), 0);
  const [left, right, top, bottom] = [least(xs), most(xs), least(ys), most(ys)];
  const small = Object.assign(document.createElement('canvas'), { width: side, height: side }).getContext('2d') as CanvasRenderingContext2D;
  small.imageSmoothingQuality = 'high';
  // Both edges belong to the content, hence the added 1: from 10 to 19 are ten pixels. The crop is
  // stretched to the square, whatever its proportions.
  small.drawImage(canvas, left, top, right - left + 1, bottom - top + 1, 0, 0, side, side);
  return small.getImageData(0, 0, side, side);
}

/** How many of a hundred pixels differ. */
async function difference(one: string, other: string): Promise<number> {
  const [first, second] = await Promise.all([contentOf(one), contentOf(other)]);
  // The square has 400 pixels, so 40 that differ give 10. The threshold is how far two colours may
  // be apart and still pass as equal.
  return (pixelmatch(first.data, second.data, undefined, side, side, { threshold: 0.3 }) / side ** 2) * 100;
}

test('the tile of a piece for a design looks like what a click puts on its page', async () => {
  const data = encodeDocument({ version: 1, page: 0, pages: [{ id: 'p', w: 1080, h: 810, bg: '#ffffff', els: [] }] });
  const { powerUp } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', data));
  // A copy, so that what is added to the document later cannot get into it.
  const empty = structuredClone(powerUp.document);
  // All are drawn alike: one of each pack tells.
  const pieces = LIBRARY.flatMap(({ items }) => items.slice(0, 1));
  for (const piece of pieces) {
    await powerUp.addFromPalette(piece.key);
    const drawn = render(powerUp.page as never, { fontLinks: false });
    // A soft check lets the loop go on after a mismatch, so one run names all the pieces that
    // differ.
    expect.soft(await difference(libraryTile(piece.key, 480, 360), String(drawn)), piece.key).toBeLessThan(12);
    powerUp.storeDocument(empty as never);
  }
  // With an empty catalogue the loop would check nothing and the test would still pass.
  expect(pieces.length).toBeGreaterThan(5);
});

test('the tile of a widget looks like what a click puts on the screen', async () => {
  const data = encodeDocument({ version: 1, nodes: [], device: 'none', frame: { w: 800, h: 600 } });
  const { powerUp } = await openPowerUp<QZ_Wireframe_ID>(storedPowerUp('QZ_Wireframe_ID', 'wireframeData', data, { w: 800, h: 628 }));
  const empty = structuredClone(powerUp.document);
  // A tile shows others in another size.
  const isWhole = ({ key, props }: { key: string; props?: object }) =>
    !props && !WIDGETS.get(key)?.thumb && (WIDGETS.get(key)?.w ?? 999) < 290;
  // A widget that several packs offer is compared once, with the item of the last of them.
  const offered = new Map(
    widgetPacks().flatMap(({ items }) => items.filter(({ payload }) => isWhole(payload)).map((item) => [item.payload.key, item])),
  );
  for (const [key, { thumb }] of offered) {
    powerUp.addWidgetFromPalette(key);
    // The drawing is read from the canvas right below, so it must already contain the new widget.
    powerUp.redrawNow();
    // The tile shows no device around the screen, so that is left out here.
    const { svg } = powerUp.canvas;
    const [defs, , screen] = svg.children;
    // The parts need a root of their own with namespaces and a size, as the renderer gets them as
    // a separate file. Double quotes in the font names would end the attribute, so they become
    // single ones.
    const drawn = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="800" height="600" viewBox="0 0 800 600" font-family="${svg.getAttribute('font-family')?.replaceAll('"', "'")}">${defs?.outerHTML}${screen?.outerHTML}</svg>`;
    expect.soft(await difference(thumb, drawn), key).toBeLessThan(25);
    powerUp.storeDocument(empty as never);
  }
  expect(offered.size).toBeGreaterThan(10);
});
