import { shared } from '#common/shell.ts';
import { assetPath } from '#contract/artwork.ts';
import { svgAddress } from '#editor/components/base/svg-file.ts';
import { ArtworkPacks } from '#editor/features/artwork/ArtworkPacks.ts';
import { Library } from '#editor/features/artwork/Library.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { painted } from './support/editor.ts';

shared.service.url = new URLSearchParams(location.search).get('service') ?? '';
const packs = new ArtworkPacks();
const icons = await packs.list('icons', 'default');
if (icons.length < 5000) throw new Error('The pack is smaller than this figure is about');

const side = document.body.appendChild(
  Object.assign(document.createElement('div'), { style: 'display: flex; flex-flow: column wrap; width: 248px; height: 800px' }),
);

/** Showing a pack that the window has listed, until its pictures are painted, against a hundred bare images of it. */
export default {
  // Each side takes two frames, with 4 ms to spare in them. On a machine that is a little slower ours often needs a third, and the same code
  // gives up to 1.24.
  limit: 1.3,
  pairs: 25,
  ours: () => show(() => [new Library('icons', packs, 'default', { take() {} }).element]),
  bare: () =>
    show(() => icons.slice(0, 100).map(({ n }) => Object.assign(new Image(), { src: svgAddress(assetPath('icons', 'default', n)) }))),
} satisfies Benchmark;

async function show(create: () => Element[]): Promise<number> {
  side.replaceChildren();
  await painted();
  return elapsed(async () => {
    side.append(...create());
    await painted();
    const images = [...side.querySelectorAll('img')];
    if (images.length < 50) throw new Error('The pictures are not there');
    await Promise.all(images.map((image) => image.decode()));
    await painted();
  });
}
