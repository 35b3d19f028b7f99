import { html, nothing } from 'lit';
import { ref } from 'lit/directives/ref.js';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { clamp } from '../../../../../contract/clamp.ts';
import { fetchFromService } from '../../../common/remote.ts';
import { toolButton } from '../../../common/widgets/fields/choices.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { loading, unreadable, type Viewer } from './Viewer.ts';

/** The pages of a PDF under each other; only those near the view are drawn. */
export class PdfViewer implements Viewer {
  private state: 'loading' | 'shown' | 'broken' = 'loading';
  private pageCount = 0;
  /** Of a page, in pixels. */
  private width = 820;
  private shown = new AbortController();
  private list?: HTMLElement;
  private drawAnew?: () => void;

  constructor(private readonly file: DesignFilesController) {}

  draw(): unknown {
    return html`<div class="design-pages qz-scroll" style="--width: ${this.width}px" tabindex="0" role="group" aria-label="Pages" ${ref(this.hold)}></div>
      ${this.state === 'shown' ? nothing : this.state === 'loading' ? loading() : unreadable()}`;
  }

  tools(): unknown {
    if (this.state !== 'shown') return nothing;
    return html`<span class="qz-count">${this.pageCount} ${this.pageCount === 1 ? 'page' : 'pages'}</span>
      ${toolButton('Zoom out', 'zoom-out', () => this.zoom(-1))}${toolButton('Zoom in', 'zoom-in', () => this.zoom(1))}`;
  }

  /** The place that is being read stays in view. */
  zoom(direction: number): void {
    const width = clamp(this.width * 1.25 ** direction, 260, 2600);
    const top = ((this.list?.scrollTop ?? 0) * width) / this.width;
    this.width = width;
    this.list?.style.setProperty('--width', `${width}px`);
    this.list?.scrollTo({ top });
    this.drawAnew?.();
  }

  private readonly hold = (element?: Element): void => {
    this.shown.abort();
    this.list = element as HTMLElement | undefined;
    if (!element) return;
    this.shown = new AbortController();
    const { signal } = this.shown;
    const show = (state: PdfViewer['state']) => {
      if (signal.aborted) return;
      this.state = state;
      this.file.redraw();
    };
    show('loading');
    this.load(element, signal).then(
      () => show('shown'),
      () => show('broken'),
    );
  };

  private async load(list: Element, signal: AbortSignal): Promise<void> {
    const [{ openPdf }, response] = await Promise.all([
      import('./pdf.ts'),
      fetchFromService(this.file.selectedDesignFileVersion.previewURL, { signal }),
    ]);
    const task = openPdf(await response.arrayBuffer());
    signal.addEventListener('abort', () => void task.destroy());
    const pdf = await task.promise;
    const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
    signal.throwIfAborted();
    this.pageCount = pdf.numPages;
    for (let number = 1; number <= pdf.numPages; number++) {
      const sheet = Object.assign(document.createElement('div'), { role: 'group', ariaLabel: `Page ${number}` });
      sheet.style.aspectRatio = `${width} / ${height}`;
      list.append(sheet);
    }
    this.watch(list, pdf, signal);
  }

  private watch(list: Element, pdf: PDFDocumentProxy, signal: AbortSignal): void {
    const sheets = [...list.children];
    /** The last news of each page: a drawing that it has overtaken is dropped. */
    const latest = new Map<Element, IntersectionObserverEntry>();
    const fill = async (entry: IntersectionObserverEntry) => {
      const { target, isIntersecting } = entry;
      latest.set(target, entry);
      if (!isIntersecting) return target.replaceChildren();
      const [{ drawPage, wordsOf }, page] = await Promise.all([import('./pdf.ts'), pdf.getPage(sheets.indexOf(target) + 1)]);
      const [canvas, words] = await Promise.all([drawPage(page, this.width * devicePixelRatio), wordsOf(page, this.width).catch(() => '')]);
      if (latest.get(target) !== entry) return;
      (target as HTMLElement).style.aspectRatio = `${canvas.width} / ${canvas.height}`;
      target.replaceChildren(canvas, words);
    };
    // A page that cannot be drawn stays blank among the others.
    const observer = new IntersectionObserver((entries) => void Promise.allSettled(entries.map(fill)), { root: list, rootMargin: '100%' });
    this.drawAnew = () => {
      observer.disconnect();
      for (const sheet of sheets) observer.observe(sheet);
    };
    this.drawAnew();
    signal.addEventListener('abort', () => observer.disconnect());
  }
}
