/*
 * Shows one picture in a scrollable element and keeps its zoom. The buttons, the pinch and a
 * change of the area's size all end in show(), which stores the scale, sizes the picture and has
 * the owner redraw the controls. The owner places the element and the controls itself, and ends
 * the size watching through the lifetime signal.
 */
import { html, type TemplateResult } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * Steps multiply: two steps in from 100% give 121%.
 */
const step = 1.1;

/** The large picture of a store item: fitted into its area, at its natural size, or zoomed in steps. */
export class StorePictureViewer {
  readonly element = Object.assign(document.createElement('div'), {
    className: 'store-viewer qz-scroll',
    tabIndex: 0,
    ariaLabel: 'Preview',
  });
  private readonly picture = Object.assign(new Image(), { alt: '', draggable: false });
  private natural: Size = { width: 0, height: 0 };
  private scale = 1;

  constructor(
    address: string,
    private readonly redraw: () => void,
    lifetime: AbortSignal,
  ) {
    const { picture, element } = this;
    const resizes = new ResizeObserver(() => this.resizeImageViewer());
    picture.onload = () => {
      // The natural size has to be known before fitting, and the picture is appended last, so it
      // appears already fitted.
      this.natural = { width: picture.naturalWidth, height: picture.naturalHeight };
      this.resizeImageViewer();
      element.append(picture);
    };
    picture.src = address;
    // Scrollbars that come with zooming shrink the content box but not the border box, so they do
    // not set off a refit that would undo the zoom.
    resizes.observe(element, { box: 'border-box' });
    lifetime.addEventListener('abort', () => resizes.disconnect());
    // A passive listener could not cancel the browser's own zoom.
    element.addEventListener('wheel', (event) => this.pinchToZoom(event), { passive: false });
  }

  controls(): TemplateResult {
    return html`<div class="qz-float store-zoom">
      <fieldset ?disabled=${!this.canZoomOut}>${toolButton('Zoom out', 'zoom-out', () => this.zoomOut())}</fieldset>
      <button class="qz-btn is-plain" title="Natural size" @click=${() => this.fitImageSize()}>${Math.round(this.scale * 100)}%</button>
      ${toolButton('Zoom in', 'zoom-in', () => this.zoomIn())}${toolButton('Fit', 'focus-centered', () => this.resizeImageViewer())}
    </div>`;
  }

  /** A pinch arrives as a wheel with Ctrl. */
  pinchToZoom(event: WheelEvent): void {
    if (!event.ctrlKey) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.deltaY > 0) this.zoomOut();
    if (event.deltaY < 0) this.zoomIn();
  }

  zoomIn(): void {
    this.show(this.scale * step);
  }

  zoomOut(): void {
    if (this.canZoomOut) this.show(this.scale / step);
  }

  fitImageSize(): void {
    this.show(1);
  }

  /** Fits the picture into the area, and never enlarges it. */
  resizeImageViewer(): void {
    this.show(this.fitted);
  }

  private get fitted(): number {
    const { offsetWidth, offsetHeight } = this.element;
    // An area of 600 by 400 and a picture of 1200 by 600 give 0.5, the smaller ratio. Before the
    // picture has loaded the divisions give Infinity or NaN, and the result is 1.
    return Math.min(1, offsetWidth / this.natural.width, offsetHeight / this.natural.height) || 1;
  }

  private get canZoomOut(): boolean {
    // The small margin absorbs rounding left by multiplying and dividing, which could otherwise
    // keep zooming out enabled at the fitted size.
    return this.scale > this.fitted * 1.001;
  }

  private show(scale: number): void {
    const { width, height } = this.natural;
    this.scale = scale;
    // Rounding down keeps a fitted picture from passing the area by a fraction of a pixel.
    Object.assign(this.picture.style, { width: `${Math.floor(width * scale)}px`, height: `${Math.floor(height * scale)}px` });
    this.redraw();
  }
}
