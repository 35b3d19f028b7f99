import { html, nothing } from 'lit';
import { ref } from 'lit/directives/ref.js';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { fetchFromService } from '../../remote.ts';
import { toolButton } from '../../widgets/choices.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { loading, unreadable, type Viewer } from './Viewer.ts';

/** The pages of a PDF under each other; only those near the view are drawn. */
export class PdfViewer implements Viewer {
  private state: 'loading' | 'shown' | 'broken' = 'loading';
  private pageCount = 0;
  /** Of a page, in pixels. */
  private width = 820;
  private shown = new AbortController();
  private drawAnew?: () => void;

  constructor(private readonly file: DesignFilesController) {}

  draw(): unknown {
    return html`<div class="design-pages qz-scroll" style="--width: ${this.width}px" tabindex="0" role="group" aria-label="Pages" ${ref(this.hold)}></div>
      ${this.state === 'shown' ? nothing : this.state === 'loading' ? loading() : unreadable()}`;
  }

  tools(): unknown {
    if (this.state !== 'shown') return nothing;
    const zoom = (factor: number) => {
      this.width = Math.min(Math.max(this.width * factor, 260), 2600);
      this.drawAnew?.();
      this.file.redraw();
    };
    return html`<span class="qz-count">${this.pageCount} ${this.pageCount === 1 ? 'page' : 'pages'}</span>
      ${toolButton('Zoom out', 'zoom-out', () => zoom(0.8))}${toolButton('Zoom in', 'zoom-in', () => zoom(1.25))}`;
  }

  private readonly hold = (element?: Element): void => {
    this.shown.abort();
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
      const sheet = Object.assign(document.createElement('div'), { role: 'img', ariaLabel: `Page ${number}` });
      sheet.style.aspectRatio = `${width} / ${height}`;
      list.append(sheet);
    }
    this.watch(list, pdf, signal);
  }

  private watch(list: Element, pdf: PDFDocumentProxy, signal: AbortSignal): void {
    const sheets = [...list.children];
    const fill = async ({ target, isIntersecting }: IntersectionObserverEntry) => {
      if (!isIntersecting) return target.replaceChildren();
      const { drawPage } = await import('./pdf.ts');
      const canvas = await drawPage(await pdf.getPage(sheets.indexOf(target) + 1), this.width * devicePixelRatio);
      (target as HTMLElement).style.aspectRatio = `${canvas.width} / ${canvas.height}`;
      target.replaceChildren(canvas);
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
