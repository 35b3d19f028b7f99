/*
 * Draws the pages as PNG, splits those on which clicks change something into layers, and joins
 * everything into one HTML document with its styles and pictures inside. Links and buttons lie
 * over the pictures, placed in shares of their size, so they still fit when a page shows smaller.
 * The hash of the address decides what shows: it names a page or a point inside one, and the
 * styles alone display that section and mark it in the list. Sections, points, layers, links and
 * change data find each other by id, so these must be built alike everywhere.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import type { PageArea } from '#contract/main/sheets.ts';
import type { DrawnPage, Job } from '../Job.ts';
import { type ExportLinkTarget, isInside, linksOf } from '../links.ts';
import { tellMissing, tellPlayedOnly } from '../missing.ts';
import { changesOf, type DrawnLayer, drawLayers } from './layers.ts';

/** The page that the address names shows, or the first. On a phone the list of pages is a strip above it, and a page is no wider than that. */
const styles = `
body { display: flex; height: 100vh; margin: 0; background: #eef0ef; color: #1d2422; font: 14px system-ui, sans-serif }
nav { flex: 0 0 220px; padding: 12px; overflow: auto; background: #fff; overflow-wrap: anywhere }
h1 { margin: 8px; font-size: 16px }
nav a { display: block; padding: 6px 8px; border-radius: 6px; color: inherit; text-decoration: none }
nav a:hover { background: #eef0ef }
main { flex: 1; overflow: auto }
section { position: relative; display: none; overflow: clip; margin: 32px auto; box-shadow: 0 1px 8px #0003; scroll-margin: 32px }
@media (width < 700px) {
  body { flex-direction: column; height: 100dvh }
  nav { display: flex; flex: none; gap: 4px; padding: 4px; overflow-wrap: normal; white-space: nowrap }
  h1 { position: absolute; clip-path: inset(50%) }
  nav a { padding: 12px }
  section { max-width: 100%; margin: 0 auto }
}
section:is(:target, :has(:target)), main:not(:has(:target)) > :first-child { display: block }
img { display: block; width: 100%; height: 100% }
section :is(a, i, button) { position: absolute; padding: 0; border: 0; background: none; cursor: pointer }
section :is(a, button):is(:hover, :focus-visible), section:active :is(a, button) { background: #1a73f226 }
section > div { position: absolute; pointer-events: none }
section > div > * { pointer-events: auto }
section > div > img { pointer-events: none }`;

/** Runs in the exported file: each page begins as it was exported, whenever one comes back to it. */
const script = `<script>
const layers = document.querySelectorAll('section > div');
const hidden = Array.from(layers, (layer) => layer.hidden);
addEventListener('hashchange', () => {
  if (location.hash.startsWith('#page')) layers.forEach((layer, index) => Object.assign(layer, { hidden: hidden[index] }).style.translate = '');
});
addEventListener('click', ({ target }) => {
  for (const [how, ids, x, y] of JSON.parse(target.dataset?.changes ?? '[]')) for (const id of ids) {
    const layer = document.getElementById(id);
    layer.hidden = how === 'toggle' ? !layer.hidden : how === 'hide';
    if (x !== undefined) layer.style.translate = x + '% ' + y + '%';
  }
});
</script>
`;

/** Writes an export as one HTML file: the pictures of the pages, with their links over them. Only what clicks change on a page needs a script. */
export async function writeHTML(job: Job): Promise<Blob> {
  const pages = await job.draw('png');
  tellPlayedOnly(job.pages, true);
  const layers: DrawnLayer[][] = [];
  // The number of the page goes into the ids of its layers, which keeps them unique in the
  // document: the second layer of page 3 is layer-3-1.
  for (const [index, drawn] of pages.entries()) layers.push(await drawLayers(job, drawn, index + 1));
  const all = layers.flat();
  // Finds pages that were drawn whole but have a layer that was not. Pages that were already
  // incomplete are not reported again here.
  const isLost = (drawn: DrawnPage, index: number) => drawn.isWhole && layers[index]?.some((layer) => !layer.drawn.isWhole);
  tellMissing(pages.filter(isLost).map(({ page }) => ({ page, isWhole: false })));
  // Links are looked up for each layer with its own drawing, as a layer that moves or hides takes
  // its links along.
  const links = new Map(all.map((layer) => [layer, linksOf(job.editor, layer.drawn, pages)]));
  // Targets away from the upper left corner of a page need an anchor of their own. One at 0,0 is
  // served by the section itself.
  const points = [...links.values()].flat().flatMap(({ target }) => ('index' in target && (target.x || target.y) ? target : []));
  const addressOf = (target: ExportLinkTarget) => {
    if ('url' in target) return `href="${htmlEncode(target.url)}" target="_blank" rel="noopener" aria-label="${htmlEncode(target.url)}"`;
    // Targets are compared as objects, so the ones in links and points must stay the same. The
    // position in points is the number in the id, while pages count from one: index 2 is page-3.
    const id = points.includes(target) ? `point-${points.indexOf(target)}` : `page-${target.index + 1}`;
    return `href="#${id}" aria-label="${nameOf(pages[target.index] as DrawnPage)}"`;
  };
  const hotspotsOf = (layer: DrawnLayer, onPage: readonly DrawnLayer[]) => {
    const { drawn } = layer;
    const own = links.get(layer) ?? [];
    return drawn.hotspots
      .filter((hotspot) => isInside(hotspot, drawn))
      .map((hotspot) => {
        // A link belongs to a hotspot when both hold the very same box object; an equal copy would
        // not be found.
        const target = own.find(({ box }) => box === hotspot.box)?.target;
        const { changes, label } = changesOf(job, hotspot, onPage);
        // The JSON is full of double quotes, which would end the attribute if they were not
        // encoded. The place is relative to the layer, since a hotspot is written inside the
        // element of its layer.
        const place = `style="${placeOf(hotspot.box, drawn)}"${changes.length > 0 ? ` data-changes="${htmlEncode(JSON.stringify(changes))}"` : ''}`;
        // A link wins over a button but keeps its changes, so one click can do both. A hotspot
        // with neither leaves an empty string.
        if (target) return `<a ${addressOf(target)} ${place}></a>`;
        return changes.length > 0 ? `<button aria-label="${htmlEncode(label)}" ${place}></button>` : '';
      });
  };
  // The name goes into the attribute as it is, so it must come encoded, as from nameOf. Upper
  // layers have an empty one.
  const pictureOf = ({ drawn }: DrawnLayer, name = '') => `<img alt="${name}" src="data:image/png;base64,${drawn.bytes.toBase64()}">`;
  const sections = pages.flatMap((drawn, index) => {
    // The first layer is the ground that fills the section; the others become positioned elements
    // over it. drawLayers starts with one run, so there is a first layer even for an empty page.
    const [ground, ...others] = layers[index] as [DrawnLayer, ...DrawnLayer[]];
    // The points are gone through in full for each page, with an empty string for those of other
    // pages. Filtering them first would shift the numbers that the links use.
    return [
      `<section id="page-${index + 1}" style="width: ${drawn.width}px; aspect-ratio: ${drawn.width} / ${drawn.height}">`,
      pictureOf(ground, nameOf(drawn)),
      ...hotspotsOf(ground, layers[index] ?? []),
      ...others.flatMap((layer) => [
        `<div id="${layer.id}"${layer.isHidden ? ' hidden' : ''} style="${placeOf(boxOn(drawn, layer.drawn), drawn)}">`,
        pictureOf(layer),
        ...hotspotsOf(layer, layers[index] ?? []),
        '</div>',
      ]),
      ...points.map((point, number) =>
        point.index === index ? `<i id="point-${number}" style="${placeOf({ ...point, width: 0, height: 0 }, drawn)}"></i>` : '',
      ),
      '</section>\n',
    ];
  });
  const title = htmlEncode(job.title);
  const list = pages.map((drawn, index) => `<a href="#page-${index + 1}">${nameOf(drawn)}</a>`).join('\n');
  const head = `<!doctype html>\n<meta charset="utf-8">\n<meta name="viewport" content="width=device-width">\n<title>${title}</title>\n<style>${styles}${markOfShown(pages.length)}</style>\n`;
  // A page of one picture has just its ground layer, so more layers than pages means that clicks
  // change something and the script is needed.
  const end = `</main>\n${all.length > pages.length ? script : ''}`;
  // The parts are joined without anything between them. The first section must be the first child
  // of main, because the styles show that one when the address names nothing.
  return new Blob([head, `<nav><h1>${title}</h1>\n${list}</nav>\n<main>`, ...sections, end], { type: 'text/html' });
}

/** The list of pages says which one shows. */
function markOfShown(count: number): string {
  // Each page is matched as the target itself or by a point inside it, so its entry is marked in
  // both cases.
  const shown = Array.from({ length: count }, (_, index) => `#page-${index + 1}`).map(
    (page) => `body:has(${page}:target, ${page} :target) nav a[href="${page}"]`,
  );
  // While nothing is targeted the first entry is marked, in step with the first page being shown.
  return `\n${['body:not(:has(:target)) nav a:first-of-type', ...shown].join(',\n')} { background: #dfe5e2 }`;
}

/** A box measured from the corner of the page. */
const boxOn = ({ area: { x, y } }: DrawnPage, { area }: DrawnPage): PageArea => ({ ...area, x: area.x - x, y: area.y - y });

/**
 * Already encoded for text and attributes, so callers must not encode it again.
 */
const nameOf = ({ page }: DrawnPage) => htmlEncode(page.pageName);

/** The style that places a box, in shares of the page, which may show smaller. */
function placeOf({ x, y, width, height }: PageArea, page: DrawnPage): string {
  // Three decimals at most, and Number drops the zeros at the end: 50 of 200 gives 25%, 1 of 3
  // gives 33.333%.
  const share = (length: number, whole: number) => `${Number(((100 * length) / whole).toFixed(3))}%`;
  const [left, top] = [share(x, page.width), share(y, page.height)];
  return `left: ${left}; top: ${top}; width: ${share(width, page.width)}; height: ${share(height, page.height)}`;
}
