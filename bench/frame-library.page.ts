/*
 * Measures the shape library of the editor as it opens and then searches, against loading plain
 * images from the same addresses. The module opens an editor with a diagram frame, gathers real
 * shapes from several packs and makes the library see exactly a thousand of them. Both sides show
 * their pictures in the same element and end each step with the same wait, and ours passes on how
 * many images the bare side has to load.
 */
import { shared } from '#common/shell.ts';
import { assetPath } from '#contract/artwork.ts';
import { svgAddress } from '#editor/components/base/svg-file.ts';
import { shapes } from '#editor/features/artwork/feature.ts';
import { libraryPanel } from '#editor/features/library-panel/feature.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { painted } from './support/editor.ts';

// Set before the editor opens, so that its requests already go to the service named in the
// address.
shared.service.url = new URLSearchParams(location.search).get('service') ?? '';
const page = `<component type="Page" w="0" h="0"><settings></settings><children>
  <component type="QZ_DiagramFrame" eid="d" cid="d" x="40" y="40" w="400" h="400"><settings></settings></component></children></component>`;
const { editor } = await openTestEditor({ first: page }, undefined, 'Owner', {}, { features: [shapes, libraryPanel] });
await editor.viewPage(Object.assign(new QZ_Page(), { eid: 'first' }));
const frame = editor.page?.getComponentByID('d') as never;
editor.selectItems([frame]);
const [artwork, library] = await Promise.all([editor.use('artworkController'), editor.use('framePaletteController')]);
if (!artwork || !library || !frame) throw new Error('There is no library');

const all = (
  await Promise.all(
    ['aws6', 'azure', 'google-cloud', 'kubernetes', 'general', 'uml-general'].map((pack) => artwork.packs.list('shapes', pack)),
  )
).flat();
if (all.length < 1000) throw new Error(`There are only ${all.length} shapes`);
const pack = all.slice(0, 1000).map((entry) => ({ ...entry, c: '' }));
// Replaced only after the real lists have been read. From now on any pack asked for yields the
// same thousand shapes, without a request.
artwork.packs.list = async () => pack;

const side = document.body.appendChild(document.createElement('div'));
const sought = 'service';
const addresses = (found: typeof pack) => found.slice(0, seen).map(({ setid, n }) => svgAddress(assetPath('shapes', setid, n)));
/**
 * Stands in until ours has counted what the panel shows when it opens; from then on the bare side
 * loads at most that many.
 */
let seen = 40;

/** Opening the panel on a pack of a thousand shapes and searching in it, against bare images of what comes into sight. */
export default {
  limit: 2,
  async ours() {
    library.close();
    side.replaceChildren();
    // The emptied element is painted before the clock starts, so clearing up is not measured.
    await painted();
    return elapsed(async () => {
      await library.open(frame);
      const panel = library.part() as HTMLElement;
      // A fixed height, because it decides how many shapes come into sight.
      panel.style.height = '700px';
      side.replaceChildren(panel);
      seen = await shown();
      library.browser.type(sought);
      library.browser.searchAll(false);
      await shown();
    });
  },
  async bare() {
    side.replaceChildren();
    await painted();
    return elapsed(async () => {
      // The same two steps as in the panel: first the whole pack, then the entries whose l
      // contains the sought word in any case.
      for (const found of [pack, pack.filter(({ l }) => l.toLowerCase().includes(sought))]) {
        const images = addresses(found).map((src) => Object.assign(new Image(56, 52), { src }));
        side.replaceChildren(...images);
        await shown();
      }
    });
  },
} satisfies Benchmark;

/** Ends when the pictures are painted, and answers how many there are. */
async function shown(): Promise<number> {
  await painted();
  await painted();
  const images = [...side.querySelectorAll<HTMLImageElement>('img')];
  // Also catches a search that finds next to nothing, which would look fast.
  if (images.length < 10) throw new Error('The pictures are not there');
  // Decoding rejects for an image that cannot be loaded, so a missing picture fails the run
  // instead of shortening it.
  await Promise.all(images.map((image) => image.decode()));
  await painted();
  return images.length;
}
