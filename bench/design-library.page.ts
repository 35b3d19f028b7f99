import { getIcons } from '#editor/powerups/design/drawing/icons.ts';
import { fontSpecs, whenFonts } from '#editor/powerups/design/drawing/text/fonts.ts';
import { getWorld } from '#editor/powerups/design/drawing/world.ts';
import { LIBRARY } from '#editor/powerups/design/library/catalogue.ts';
import { libraryTile, pieceElements } from '#editor/powerups/design/library/placing.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { painted } from './support/editor.ts';

// The finished tiles would otherwise have empty places, where ours draw the whole world.
await Promise.all([getIcons(), getWorld()]);
const page = { id: '', w: 400, h: 300, bg: 'none', els: [] };
const pieces = LIBRARY.toSorted((one, other) => one.items.length - other.items.length)
  .flatMap(({ items }) => items)
  .slice(0, 200);
if (pieces.length < 200) throw new Error(`There are only ${pieces.length} pieces`);
await whenFonts(fontSpecs({ els: pieces.flatMap((piece) => pieceElements(piece, page, { x: 0, y: 0 })) }), 10_000);

const side = document.body.appendChild(document.createElement('div'));
const drawn = pieces.map(({ key }) => libraryTile(key, 120, 90));

async function show(tiles: () => readonly string[]): Promise<number> {
  side.replaceChildren();
  // No text has been measured yet, as when a library first opens.
  document.fonts.dispatchEvent(new Event('loadingdone'));
  await painted();
  return elapsed(async () => {
    side.innerHTML = tiles().join('');
    await painted();
  });
}

/** Drawing 200 tiles of the library of designs until they are painted, against the same finished SVGs. */
export default {
  limit: 2,
  ours: () => show(() => pieces.map(({ key }) => libraryTile(key, 120, 90))),
  bare: () => show(() => drawn),
} satisfies Benchmark;
