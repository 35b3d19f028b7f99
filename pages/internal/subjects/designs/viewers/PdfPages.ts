import './pdf-pages.css';
import { html, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import type { PDFDocumentProxy } from 'pdfjs-dist';

/** The pages of a PDF under each other; only those near the view are drawn. */
export class PdfPages {
  state: 'loading' | 'shown' | 'broken' = 'loading';
  count = 0;
  /** Ends with the first page that is drawn, or when there is none. */
  readonly whenDrawn = new Promise<void>((resolve) => {
    this.wasDrawn = resolve;
  });
  declare private wasDrawn: () => void;
  private shown = new AbortController();
  private list?: HTMLElement;
  private drawAnew?: () => void;

  constructor(
    private readonly load: (signal: AbortSignal) => Promise<Response>,
    private readonly changed: () => void,
    /** The width of a page in pixels; `sharpness` is how many of the screen's there are for each. */
    private width: number,
    private sharpness = devicePixelRatio,
  ) {}

  draw(): TemplateResult {
    return html`<div class="pdf-pages qz-scroll" style="--width: ${this.width}px" tabindex="0" role="group" aria-label="Pages" ${ref(this.hold)}></div>`;
  }

  /** The place that is being read stays in view. */
  resize(width: number, sharpness = this.sharpness): void {
    if (width === this.width && sharpness === this.sharpness) return;
    const top = ((this.list?.scrollTop ?? 0) * width) / this.width;
    this.width = width;
    this.sharpness = sharpness;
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
    const show = (state: PdfPages['state']) => {
      if (signal.aborted) return;
      this.state = state;
      this.changed();
    };
    show('loading');
    this.open(element, signal).then(
      () => show('shown'),
      () => {
        show('broken');
        this.wasDrawn();
      },
    );
  };

  private async open(list: Element, signal: AbortSignal): Promise<void> {
    const [{ openPdf }, response] = await Promise.all([import('./pdf.ts'), this.load(signal)]);
    const task = openPdf(await response.arrayBuffer());
    signal.addEventListener('abort', () => void task.destroy());
    const pdf = await task.promise;
    const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 });
    signal.throwIfAborted();
    this.count = pdf.numPages;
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
      const [{ drawPage, pdfWordLayer: wordsOf }, page] = await Promise.all([import('./pdf.ts'), pdf.getPage(sheets.indexOf(target) + 1)]);
      const [canvas, words] = await Promise.all([drawPage(page, this.width * this.sharpness), wordsOf(page, this.width).catch(() => '')]);
      if (latest.get(target) !== entry) return;
      (target as HTMLElement).style.aspectRatio = `${canvas.width} / ${canvas.height}`;
      target.replaceChildren(canvas, words);
      this.wasDrawn();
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
