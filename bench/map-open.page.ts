/*
 * Opens a page full of map components and compares it with a single bare map that is aimed at the
 * same views one after another. Both sides take their places from the same list of markers, and
 * both run once before they are measured. A run of the page counts only if it has a canvas for
 * each map.
 */
import { shared } from '#common/shell.ts';
import { aim, createMap } from '#editor/powerups/map/engine.ts';
import { frameOfMarkers } from '#editor/powerups/map/frames.ts';
import { mapSource } from '#editor/powerups/map/service.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

shared.service.url = new URLSearchParams(location.search).get('service') ?? '';

const [width, height] = [504, 420];
/**
 * Ten maps go in a row, each looking elsewhere: map 13 has its first marker at longitude -18 and
 * latitude 30, its fifth at -6 and 38.
 */
const maps = Array.from({ length: amount(20, 3) }, (_, index) =>
  Array.from({ length: 5 }, (_, marker) => ({
    id: `${marker}`,
    title: `Place ${marker}`,
    emoji: '⭐',
    coordinates: [(index % 10) * 14 - 60 + marker * 3, Math.floor(index / 10) * 20 + 10 + marker * 2] as const,
  })),
);
const components = maps.map((markers, index) => {
  // The step of 740 leaves 20 between maps that are 720 wide, so map 13 lies at x 2220 and y 440.
  const place = `x="${(index % 10) * 740}" y="${Math.floor(index / 10) * 440}" w="720" h="${height}"`;
  const data = `<settings><property name="mapsData" type="String">${JSON.stringify({ markers })}</property></settings>`;
  return `<component type="QZ_Maps_ID" eid="c${index}" cid="c${index}" ${place}>${data}</component>`;
});
const text = `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;

const editor = await openEditor();
editor.SCALE = 0.1;

async function open(): Promise<void> {
  await editor.show(text);
  await editor.whenLoaded(120_000);
  const drawn = editor.canvas.pages.querySelectorAll('.map-view > canvas').length;
  // With fewer maps drawn the run would seem fast, so it fails instead.
  if (drawn !== maps.length) throw new Error(`Only ${drawn} maps are drawn`);
}

const room = document.createElement('div');
Object.assign(room.style, { position: 'fixed', inset: '0 auto auto 0', width: `${width}px`, height: `${height}px` });
document.body.append(room);
const look = { mapStyle: 'white', mapType: 'flat', showLabels: true };
const bare = createMap(room, look, await mapSource(), { interactive: false, pixelRatio: 0.25 });

async function showAll(): Promise<void> {
  for (const markers of maps) {
    aim(bare, frameOfMarkers(markers, 'flat'));
    // The map is idle once its tiles have loaded and its movement has ended; aiming again earlier
    // would skip part of this view.
    await bare.once('idle');
    // Until then nobody sees it, and the browser may not have drawn it yet.
    await painted();
  }
}

// What only a first opening has to load is thus loaded before the measured runs, for both sides.
await open();
await showAll();

/** Opening a page of 20 maps until all are drawn, against one bare map that shows the same 20 views in turn. */
export default { limit: 2, pairs: 3, ours: fromEmpty(editor, open), bare: fromEmpty(editor, showAll) } satisfies Benchmark;
