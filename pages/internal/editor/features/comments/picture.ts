import { fetchFromService } from '../../../common/remote.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { whenGlyphsShow } from '../../components/base/glyph.ts';
import { whenHandDrawn } from '../../components/base/hand-drawn.ts';
import { loadPage } from '../../model/load-page.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { renderGuarded } from '../../model/render-queue.ts';

/** In pixels. */
const longestSide = 4000;

/** The same page again, or another text under its name, apart from the project. */
export async function copyOf(page: QZ_Page, text = page.formXML()): Promise<QZ_Page> {
  const { eid, pageName, masterPage } = page;
  const copy = new QZ_Page();
  await loadPage(Object.assign(copy, { eid, pageName, masterPage }), text);
  return copy;
}

/** A PNG of the page that is open, with its masters. The canvas draws only what is near its view, so it is drawn again out of sight. */
export async function pictureOf(editor: EditorController, page: QZ_Page): Promise<Blob> {
  const { width, height } = editor.pageSize;
  const background = editor.canvas.pages.style.background || '#ffffff';
  const pages = await Promise.all([page, ...editor.loadedPages.slice(1)].reverse().map((each) => copyOf(each)));
  const paper = Object.assign(document.createElement('div'), { className: 'editor-pages' });
  const stage = Object.assign(document.createElement('div'), { className: 'comment-stage', inert: true });
  paper.dataset.theme = 'light';
  Object.assign(paper.style, {
    position: 'relative',
    overflow: 'hidden',
    boxShadow: 'none',
    width: `${width}px`,
    height: `${height}px`,
    background,
  });
  paper.append(...pages.map(({ element }) => element));
  document.body.appendChild(stage).append(paper);
  try {
    for (const { childComponents } of pages) for (const component of childComponents) renderGuarded(component);
    const [{ snapdom }] = await Promise.all([import('@zumer/snapdom'), whenGlyphsShow(), whenHandDrawn(), document.fonts.ready]);
    await Promise.all([...paper.querySelectorAll('img')].map(inline));
    const scale = Math.min(1, longestSide / width, longestSide / height);
    return await snapdom.toBlob(paper, { type: 'png', scale, dpr: 1, embedFonts: true });
  } finally {
    stage.remove();
    for (const each of pages) each.remove();
  }
}

/** The project's pictures are only given to its members, so they are fetched here. One that fails is missing on the page too. */
async function inline(image: HTMLImageElement): Promise<void> {
  if (!image.src.startsWith('http')) return;
  const response = await fetchFromService(image.src).catch(() => null);
  if (!response?.ok) return;
  const reader = new FileReader();
  reader.readAsDataURL(await response.blob());
  await new Promise((resolve) => reader.addEventListener('loadend', resolve));
  image.src = String(reader.result);
}
