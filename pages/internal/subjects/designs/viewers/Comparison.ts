/*
 * Lets two versions of a design be chosen and draws them side by side, or one on the other in a
 * box that fits both. The chosen ids are the shared state: `toggle` and `swapOverlayImages` change
 * them, `versions` looks the records up afresh on each read, and `draw` takes the first as the
 * lower picture. Changes of the pair or the mode go through `handleCompareMode`, which also undoes
 * any cropping and asks for a redraw. `draw` needs two versions that can still be found, so ids
 * that have gone must first be removed with `dropLostVersions`; `isShown` then turns false.
 */
import { html, nothing, type TemplateResult } from 'lit';
import type { QZ_DesignFileVersion } from '#common/records/design-files.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';
import { followDrag } from '../fields.ts';

const modes = { side: 'Side by side', overlay: 'Overlay', difference: 'Difference' };
type Mode = keyof typeof modes;
type Edge = 'top' | 'right' | 'bottom' | 'left';

/**
 * A function and not a constant, because `crop` writes into the object it returns. All four
 * numbers count from the top left corner, so right 1 and bottom 1 mean that nothing is cut off.
 */
const whole = () => ({ top: 0, right: 1, bottom: 1, left: 0 });

/** Compare mode: the user chooses two versions of a picture, and then sees them together. */
export class Comparison {
  mode: Mode = 'side';
  /** What shows of the upper picture, in parts of its size. */
  clipRect = whole();

  private isStarted = false;
  /** The lower one first. */
  private ids: string[] = [];

  constructor(private readonly file: Pick<DesignFilesController, 'getVersionById' | 'redraw'>) {}

  get isReady(): boolean {
    return this.ids.length === 2;
  }

  get isShown(): boolean {
    return this.isStarted && this.isReady;
  }

  private get versions(): QZ_DesignFileVersion[] {
    // An id that is no longer found gives an empty list, which `flatMap` leaves out, so the result
    // can be shorter than `ids`.
    return this.ids.flatMap((id) => this.file.getVersionById(id) ?? []);
  }

  /** Pictures of two sizes differ everywhere. */
  private get hasDifference(): boolean {
    return new Set(this.versions.map(({ width, height }) => `${width} ${height}`)).size === 1;
  }

  has(id: string): boolean {
    return this.ids.includes(id);
  }

  /** A third version takes the place of the one chosen first. */
  toggle(id: string): void {
    // With a and b chosen, c gives [a, b, c] and `slice(-2)` keeps [b, c]: b is now the lower one.
    // Choosing b again only removes it.
    this.ids = this.has(id) ? this.ids.filter((other) => other !== id) : [...this.ids, id].slice(-2);
    // The new pair may differ in size, and `handleCompareMode` would refuse the difference mode
    // without a redraw. Passing the overlay mode instead makes sure that the choice is shown.
    this.handleCompareMode(this.mode === 'difference' && !this.hasDifference ? 'overlay' : this.mode);
  }

  dropLostVersions(): void {
    this.ids = this.versions.map(({ id }) => id);
  }

  show(): void {
    this.isStarted = true;
    this.file.redraw();
  }

  handleCompareMode(mode: Mode): void {
    if (mode === 'difference' && !this.hasDifference) return;
    this.mode = mode;
    this.clipRect = whole();
    this.file.redraw();
  }

  swapOverlayImages(): void {
    // The order of the ids decides which picture lies on top, so reversing them is the whole swap.
    // Setting the same mode again resets the crop, which belonged to the other picture.
    this.ids.reverse();
    this.handleCompareMode(this.mode);
  }

  tools(): TemplateResult {
    const button = (mode: Mode) => {
      const isOff = mode === 'difference' && !this.hasDifference;
      return html`<button aria-pressed=${mode === this.mode} ?disabled=${isOff} title=${isOff ? 'Needs two pictures of the same size' : nothing}
        @click=${() => this.handleCompareMode(mode)}>${modes[mode]}</button>`;
    };
    return html`${this.mode === 'side' ? nothing : toolButton('Swap', 'arrows-exchange', () => this.swapOverlayImages())}
      <div class="qz-seg design-modes" role="group" aria-label="Compare">${(Object.keys(modes) as Mode[]).map(button)}</div>`;
  }

  draw(): TemplateResult {
    const { versions, mode } = this;
    const picture = ({ previewURL, version }: QZ_DesignFileVersion) => html`<img src=${previewURL} alt=${version} draggable="false" />`;
    const figure = (each: QZ_DesignFileVersion) => html`<figure><figcaption>${each.version}</figcaption>${picture(each)}</figure>`;
    if (mode === 'side') return html`<div class="design-pair">${versions.map(figure)}</div>`;

    const [lower, upper] = versions as [QZ_DesignFileVersion, QZ_DesignFileVersion];
    // The box takes the larger width and the larger height, which may come from different
    // pictures. If neither version has a size, 1600 by 1000 stands in and avoids a division by
    // zero.
    const [width, height] = [Math.max(lower.width, upper.width) || 1600, Math.max(lower.height, upper.height) || 1000];
    // A picture 800 wide in a box of 1600 gets 50%. A size of 0 gives 0, which `|| 1` turns into
    // the full 100%.
    const sizeOf = (each: QZ_DesignFileVersion) =>
      `width: ${percent(each.width / width || 1)}; height: ${percent(each.height / height || 1)}`;
    const { top, right, bottom, left } = this.clipRect;
    const clip = `rect(${[top, right, bottom, left].map(percent).join(' ')})`;
    return html`<div class="design-scroller">
        <div class="design-picture design-overlay is-${mode}" style="--width: ${width}; --height: ${height}">
          <div style=${sizeOf(lower)}>${picture(lower)}</div>
          <div style="${sizeOf(upper)}; --clip: ${clip}">${picture(upper)}${(['top', 'right', 'bottom', 'left'] as const).map((edge) => this.handle(edge))}</div>
        </div>
      </div>
      <p class="design-caption">${upper.version} over ${lower.version}</p>`;
  }

  /** An edge stops at the one across from it. */
  crop(edge: Edge, place: number): void {
    const { top, right, bottom, left } = this.clipRect;
    // With left at 0.3 the right edge can go from 0.3 to 1, so the edges may meet but never cross.
    const limits = { top: [0, bottom], right: [left, 1], bottom: [top, 1], left: [0, right] } as const;
    this.clipRect[edge] = clamp(place, limits[edge][0], limits[edge][1]);
    this.file.redraw();
  }

  private handle(edge: Edge): TemplateResult {
    const { top, right, bottom, left, [edge]: place } = this.clipRect;
    const isSide = edge === 'left' || edge === 'right';
    // The handle sits on its own edge, halfway along what is still visible: with top 0.2 and
    // bottom 1 a side handle stands at 0.6.
    const [x, y] = isSide ? [place, (top + bottom) / 2] : [(left + right) / 2, place];
    const drag = (press: PointerEvent) => {
      // The parent is the box of the upper picture, measured once at the press. In a box that
      // starts at 100 and is 400 wide, a pointer at 300 gives 0.5.
      const box = ((press.currentTarget as Element).parentElement as Element).getBoundingClientRect();
      followDrag(press, ({ clientX, clientY }) => this.crop(edge, isSide ? (clientX - box.x) / box.width : (clientY - box.y) / box.height));
    };
    // An arrow moves the edge by a twentieth, 5% of the picture, in the arrow's direction
    // whichever edge it is. Other keys add 0 and leave the edge where it is.
    const useKey = ({ key }: KeyboardEvent) =>
      this.crop(edge, place + ({ ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[key] ?? 0) / 20);
    return html`<button class="design-crop" aria-label="Crop ${edge}" style="left: ${percent(x)}; top: ${percent(y)}; cursor: ${isSide ? 'ew' : 'ns'}-resize"
      @pointerdown=${drag} @keydown=${useKey}></button>`;
  }
}

const percent = (part: number) => `${part * 100}%`;
