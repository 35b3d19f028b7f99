import { htmlEncode } from '#common/utils/escaping.ts';
import type { PageArea } from '#contract/main/sheets.ts';
import type { DrawnPage, Job } from '../Job.ts';
import { type ExportLinkTarget, linksOf } from '../links.ts';
import { tellPlayedOnly } from '../missing.ts';

/** The page that the address names shows, or the first. On a phone the list of pages is a strip above it, and a page is no wider than that. */
const styles = `
body { display: flex; height: 100vh; margin: 0; background: #eef0ef; color: #1d2422; font: 14px system-ui, sans-serif }
nav { flex: 0 0 220px; padding: 12px; overflow: auto; background: #fff; overflow-wrap: anywhere }
h1 { margin: 8px; font-size: 16px }
nav a { display: block; padding: 6px 8px; border-radius: 6px; color: inherit; text-decoration: none }
nav a:hover { background: #eef0ef }
main { flex: 1; overflow: auto }
section { position: relative; display: none; margin: 32px auto; box-shadow: 0 1px 8px #0003; scroll-margin: 32px }
@media (width < 700px) {
  body { flex-direction: column; height: 100dvh }
  nav { display: flex; flex: none; gap: 4px; padding: 4px; overflow-wrap: normal; white-space: nowrap }
  h1 { position: absolute; clip-path: inset(50%) }
  nav a { padding: 12px }
  section { max-width: 100%; margin: 0 auto }
}
section:is(:target, :has(:target)), main:not(:has(:target)) > :first-child { display: block }
img { display: block; width: 100%; height: 100% }
section > a, section > i { position: absolute }
section > a:is(:hover, :focus-visible), section:active > a { background: #1a73f226 }`;

/** Writes an export as one HTML file without scripts: the pictures of the pages, with their links over them. */
export async function writeHTML(job: Job): Promise<Blob> {
  const pages = await job.draw('png');
  tellPlayedOnly(job.pages);
  const links = pages.map((drawn) => linksOf(job.editor, drawn, pages));
  const points = links.flat().flatMap(({ target }) => ('index' in target && (target.x || target.y) ? target : []));
  const addressOf = (target: ExportLinkTarget) => {
    if ('url' in target) return `href="${htmlEncode(target.url)}" target="_blank" rel="noopener" aria-label="${htmlEncode(target.url)}"`;
    const id = points.includes(target) ? `point-${points.indexOf(target)}` : `page-${target.index + 1}`;
    return `href="#${id}" aria-label="${nameOf(pages[target.index] as DrawnPage)}"`;
  };
  const sections = pages.flatMap((drawn, index) => [
    `<section id="page-${index + 1}" style="width: ${drawn.width}px; aspect-ratio: ${drawn.width} / ${drawn.height}">`,
    `<img alt="${nameOf(drawn)}" src="data:image/png;base64,${drawn.bytes.toBase64()}">`,
    ...(links[index] ?? []).map(({ box, target }) => `<a ${addressOf(target)} style="${placeOf(box, drawn)}"></a>`),
    ...points.map((point, number) =>
      point.index === index ? `<i id="point-${number}" style="${placeOf({ ...point, width: 0, height: 0 }, drawn)}"></i>` : '',
    ),
    '</section>\n',
  ]);
  const title = htmlEncode(job.title);
  const list = pages.map((drawn, index) => `<a href="#page-${index + 1}">${nameOf(drawn)}</a>`).join('\n');
  const head = `<!doctype html>\n<meta charset="utf-8">\n<meta name="viewport" content="width=device-width">\n<title>${title}</title>\n<style>${styles}</style>\n`;
  return new Blob([head, `<nav><h1>${title}</h1>\n${list}</nav>\n<main>`, ...sections, '</main>\n'], { type: 'text/html' });
}

const nameOf = ({ page }: DrawnPage) => htmlEncode(page.pageName);

/** In shares of the page, which may show smaller. */
function placeOf({ x, y, width, height }: PageArea, page: DrawnPage): string {
  const share = (length: number, whole: number) => `${Number(((100 * length) / whole).toFixed(3))}%`;
  const [left, top] = [share(x, page.width), share(y, page.height)];
  return `left: ${left}; top: ${top}; width: ${share(width, page.width)}; height: ${share(height, page.height)}`;
}
