import {
  GlobalWorkerOptions,
  getDocument,
  type PDFDocumentLoadingTask,
  type PDFPageProxy,
  TextLayer,
} from 'pdfjs-dist/legacy/build/pdf.mjs';
import workerURL from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker&url';
import { QZ_Global } from '#common/QZ_Global.ts';

GlobalWorkerOptions.workerSrc = workerURL;

/** Opens a PDF. Whoever opens one destroys it. */
export function openPdf(data: ArrayBuffer): PDFDocumentLoadingTask {
  const folder = (name: string) => new URL(`pdf/${name}/`, QZ_Global.serverURL()).href;
  return getDocument({ data, cMapUrl: folder('cmaps'), standardFontDataUrl: folder('standard_fonts'), wasmUrl: folder('wasm') });
}

/** The words of a page, unseen, to lie over its picture: they can be selected, copied and read aloud. */
export async function pdfWordLayer(page: PDFPageProxy, width: number): Promise<HTMLElement> {
  const viewport = page.getViewport({ scale: width / page.getViewport({ scale: 1 }).width });
  const container = Object.assign(document.createElement('div'), { className: 'pdf-words' });
  container.style.setProperty('--total-scale-factor', String(viewport.scale * viewport.userUnit));
  await new TextLayer({ container, viewport, textContentSource: page.streamTextContent() }).render();
  return container;
}

/** A page on a canvas of this many pixels across. */
export async function drawPage(page: PDFPageProxy, width: number): Promise<HTMLCanvasElement> {
  const viewport = page.getViewport({ scale: width / page.getViewport({ scale: 1 }).width });
  const canvas = Object.assign(document.createElement('canvas'), { width: viewport.width, height: viewport.height });
  await page.render({ canvas, viewport }).promise;
  return canvas;
}
