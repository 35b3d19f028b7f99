/*
 * Draws the selected version as an image and keeps two things about it: the size it arrived with
 * and the chosen scale. The image stays hidden until its load or error event has stored that size
 * under the version's id, and the redraw that follows shows either the picture or the note that it
 * is unreadable. Menu, wheel and outside calls to `zoom` end in `zoomTo`, which sets the scale and
 * redraws. `zoom` then scrolls the stage, so it needs the element that `hold` keeps.
 */
import { html, nothing } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { ctrl } from '#common/utils/platform.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { followDrag } from '../fields.ts';
import { pictureComments } from '../review/picture-comments.ts';
import { loading, unreadable, type Viewer } from './Viewer.ts';

/** A picture that fits the stage until the user zooms, and is then moved by dragging. */
export class PictureViewer implements Viewer {
  /**
   * Without a value the picture fits the stage; 1 shows one CSS pixel for each pixel of the
   * picture.
   */
  private scale?: number;
  /** The version that has loaded, and its size; no size for one that cannot be read. */
  private loaded = { id: '', width: 0, height: 0 };
  private scroller?: HTMLElement;

  constructor(private readonly file: DesignFilesController) {}

  get takesComments(): boolean {
    return this.loaded.id === this.file.selectedDesignFileVersion.id && this.loaded.width > 0;
  }

  draw(): unknown {
    const { id, previewURL, version: title } = this.file.selectedDesignFileVersion;
    const { designfileCommentsController: comments } = this.file;
    const { width, height } = this.loaded;
    // The stored size counts only for the version it was stored with. After a change of version
    // the ids differ, and the loading note shows until the new image reports.
    const isThere = this.loaded.id === id;
    if (isThere && !width) return unreadable();
    // Serves both load and error. An image that failed has a natural width of 0, which is how
    // `draw` and `takesComments` recognise it.
    const arrive = ({ currentTarget }: Event) => {
      const { naturalWidth: width, naturalHeight: height } = currentTarget as HTMLImageElement;
      this.loaded = { id, width, height };
      this.file.redraw();
    };
    const zoomed = this.scale ? `width: ${width * this.scale}px` : '';
    return html`<div class="design-scroller qz-scroll ${this.scale ? 'is-zoomed' : ''}" ${ref(this.hold)} @wheel=${this.pinch} @pointerdown=${this.pan}>
        <div class="design-picture" style="--width: ${width}; --height: ${height}; ${zoomed}" ?hidden=${!isThere}>
          <img src=${previewURL} alt=${title} draggable="false" @load=${arrive} @error=${arrive} />
          ${isThere && comments.COMMENT_MODE ? pictureComments(comments, this.loaded) : nothing}
        </div>
      </div>
      ${isThere ? nothing : loading()}`;
  }

  tools(): unknown {
    const open = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        { label: 'Zoom in', icon: 'zoom-in', shortcut: ctrl('+'), run: () => this.zoom(1) },
        { label: 'Zoom out', icon: 'zoom-out', shortcut: ctrl('−'), run: () => this.zoom(-1) },
        { label: 'Zoom to fit', icon: 'arrows-minimize', run: () => this.zoomTo(undefined) },
        { label: 'Full size', icon: 'arrows-maximize', run: () => this.zoomTo(1) },
      ]);
    return html`<button class="qz-btn" aria-label="Zoom" aria-haspopup="menu" @click=${open}>
      ${this.scale ? `${Math.round(this.scale * 100)}%` : 'Fit'}${icon('chevron-down')}
    </button>`;
  }

  /** What lies under the pointer stays there; without one, what lies in the middle. */
  zoom(direction: number, step = 0.25, pointer?: MouseEvent): void {
    const { scroller } = this;
    const picture = scroller?.querySelector<HTMLElement>('.design-picture');
    if (!scroller || !picture || !this.takesComments) return;
    const [stage, before] = [scroller.getBoundingClientRect(), picture.getBoundingClientRect()];
    const { clientX: x = stage.x + stage.width / 2, clientY: y = stage.y + stage.height / 2 } = pointer ?? {};
    // The present scale is measured from the screen, so zooming also works from the fitted state:
    // a picture of 2000 pixels shown 1000 wide stands at 0.5, and one step in gives 0.625.
    const scale = clamp((before.width / this.loaded.width) * (1 + step) ** direction, 0.02, 16);
    this.zoomTo(scale);
    // The place must be measured before the next frame draws it.
    picture.style.width = `${this.loaded.width * scale}px`;
    const after = picture.getBoundingClientRect();
    const growth = after.width / before.width;
    // Finds where the point under the pointer has gone and scrolls by the distance. With the
    // picture's left side at 100 before and after, the pointer at 600 and a growth of 1.25, the
    // point moves to 100 + 500 × 1.25 = 725, so the stage scrolls by 125.
    scroller.scrollBy(after.x + (x - before.x) * growth - x, after.y + (y - before.y) * growth - y);
  }

  private zoomTo(scale: number | undefined): void {
    this.scale = scale;
    this.file.redraw();
  }

  /**
   * Lit calls this with the element, and with undefined once it is removed. As a field it stays
   * the same function, so a redraw does not call it again.
   */
  private readonly hold = (element?: Element): void => {
    this.scroller = element as HTMLElement | undefined;
  };

  private readonly pinch = (event: WheelEvent): void => {
    // Browsers report a pinch on a trackpad as a wheel event with `ctrlKey` set. Other wheel
    // events go on to scroll the stage.
    if (!event.ctrlKey) return;
    event.preventDefault();
    event.stopPropagation();
    // Wheel up has a negative `deltaY` and zooms in. A `deltaY` of 20 gives a step of 0.25, the
    // same as one step from the menu.
    this.zoom(-Math.sign(event.deltaY), Math.abs(event.deltaY) * 0.0125, event);
  };

  /** The photos of those who have commented lie over the picture. */
  private readonly pan = (press: PointerEvent): void => {
    if ((press.target as Element).matches('.design-picture > img'))
      followDrag(press, ({ movementX, movementY }) => this.scroller?.scrollBy(-movementX, -movementY));
  };
}
