import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { parseMarkup } from '../../model/saved/markup.ts';
import { contentBox } from '../view/canvas.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** Kinds that show a picture: the field that names it, and the one that says that it has loaded. */
const pictured: Record<string, readonly [source: string, isLoaded: string]> = {
  QZ_ImageComp: ['imageID', 'imgLoaded'],
  QZ_Section: ['titleIcon', 'iconLoaded'],
  QZ_SVGIcon: ['SVGUrl', 'svgLoaded'],
  QZ_Illustration: ['SVGUrl', 'svgLoaded'],
};

/** Hears that a picture or a frame has loaded. */
const arrivals = new EventTarget();

/** Provides what a window needs that makes pictures of pages and of saved components. */
export const pictureMakingOperations = {
  /** The components of the loaded pages that show a picture. */
  getAllImages(pages?: readonly QZ_Page[]): QZ_Component[] {
    const components = (pages ?? this.loadedPages).flatMap(({ childComponents }) => childComponents.data);
    return components.filter((component) => Reflect.get(component, pictured[component.NAME]?.[0] ?? ''));
  },

  checkImagesLoaded(pages?: readonly QZ_Page[]): boolean {
    return this.getAllImages(pages).every((component) => Reflect.get(component, pictured[component.NAME]?.[1] ?? ''));
  },

  /** A component says that its picture has loaded, or its frame: `embedLoaded`. */
  checkLoaded(): void {
    arrivals.dispatchEvent(new Event('load'));
  },

  /** Ends when the loaded pages, or these, show all their pictures and frames, or with false after `patience` milliseconds, or at `end`. */
  async whenLoaded(patience = 10_000, pages?: readonly QZ_Page[], end?: AbortSignal): Promise<boolean> {
    const hasFrames = ({ childComponents }: QZ_Page) => childComponents.data.every((each) => Reflect.get(each, 'embedLoaded') !== false);
    const over = AbortSignal.any([AbortSignal.timeout(patience), ...(end ? [end] : [])]);
    while (!(this.checkImagesLoaded(pages) && (pages ?? this.loadedPages).every(hasFrames))) {
      if (over.aborted) return false;
      await new Promise((resolve) => {
        arrivals.addEventListener('load', resolve, { once: true, signal: over });
        over.addEventListener('abort', resolve);
      });
    }
    return true;
  },

  /** Fills a page with a document of saved components, which may name the part that the picture is to show. @public */
  async loadPageCompLib(page: QZ_Page, text: string): Promise<void> {
    page.createPageData();
    Object.assign(page, { width: 100, height: 100, autoResize: true, overrideBackground: true, backgroundColor: 'transparent' });
    page.pagedata.data = text;
    await loadPage(page, text);
    const section = this.RENDER && [...parseMarkup(text).querySelectorAll('screenshot[sectionexport="true"]')].at(-1);
    if (!section) return;
    const [x, y, w, h] = ['sx', 'sy', 'sw', 'sh'].map((name) => Number.parseInt(section.getAttribute(name) ?? '', 10) || 0);
    this.screenshotObj = { cid: section.getAttribute('cid') ?? '', x, y, w, h } as typeof this.screenshotObj;
  },

  /** The top left corner of all that the loaded pages show, with some room before it. */
  getLowestPositions(): { lowestX: number; lowestY: number } {
    const boxes = this.loadedPages.filter((page) => page.boxes.length > 0).map(contentBox);
    const lowest = (places: number[]) => {
      const least = places.length > 0 ? Math.min(...places) : 0;
      return Math.max(0, least > 40 ? least - 40 : least);
    };
    return { lowestX: lowest(boxes.map(({ x }) => x)), lowestY: lowest(boxes.map(({ y }) => y)) };
  },
} satisfies ThisType<WritableEditor>;
