import type { Point } from '#common/utils/geometry.ts';

/** The scrolling area with the drawn pages, and the layers that lie over them. */
export class Canvas {
  /** Scrolls. */
  readonly holder = layer('qzEditorHolder', 'editor-holder');
  /** The area of the page, as large as that appears at the present zoom. */
  readonly area = layer('qzPageArea', 'editor-area');
  /** The name of the page, above its corner. */
  readonly label = layer('qzPageLabel', 'qz-page-label editor-page-label');
  /** Holds the layer of each shown page, in page units: the zoom scales it. */
  readonly pages = layer('qzPageContainer', 'editor-pages');
  /** Outlines, handles and guides, in screen pixels from the page's corner: they are as large at every zoom. */
  readonly outlines = layer('qzOutlines', 'editor-outlines');
  /** Bars that float over the canvas and do not scroll with it. */
  readonly floats = layer('qzFloats', 'editor-floats');

  constructor() {
    this.pages.dataset.theme = 'light';
    this.area.append(this.label, this.pages, this.outlines);
    this.holder.append(this.area);
  }

  /** Whether a page shows, or has begun to. The pattern of a grid may lie there before. */
  get hasPage(): boolean {
    return this.pages.querySelector(':scope > [id^="qzPage"]') !== null;
  }

  /** The place on the page, in page units, under a point of the window, such as a pointer event. */
  toPage({ clientX, clientY }: { readonly clientX: number; readonly clientY: number }, scale: number): Point {
    const { left, top } = this.area.getBoundingClientRect();
    return { x: (clientX - left) / scale, y: (clientY - top) / scale };
  }

  /** The window coordinates of a point of the page. */
  toWindow({ x, y }: Readonly<Point>, scale: number): { clientX: number; clientY: number } {
    const { left, top } = this.area.getBoundingClientRect();
    return { clientX: left + x * scale, clientY: top + y * scale };
  }
}

const layer = (id: string, className: string) => Object.assign(document.createElement('div'), { id, className });
