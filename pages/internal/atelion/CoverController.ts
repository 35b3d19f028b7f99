/*
 * Draws the cover of a workspace and lets the user shift the picture within a band of fixed
 * height. A move starts from the open workspace's position, is held in memory while pointer or
 * arrow keys change it, and ends by saving or cancelling. Positions count in the picture's own
 * pixels, so distances on the screen are divided by the drawn scale, which is known once a picture
 * has loaded.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import type { AtelionController } from './AtelionController.ts';

const bandHeight = 180;

/** The band with the cover of the open workspace, in which the user moves the picture. Positions are in pixels of the picture. */
export class CoverController {
  /** The cover that the user moves now. */
  private moving?: { space: QZ_Atelion; coverArt: string; top: number };
  /**
   * Set by the load event alone, so it is still the previous picture while a new cover loads.
   */
  private picture?: HTMLImageElement;

  constructor(private readonly atelion: AtelionController) {}

  /** Whether the cover is being moved. That ends with the workspace's view, and when another member changes the cover. */
  get coverartRepositionEnabled(): boolean {
    // Reading this also drops a stale move, so it has to come before any use of the position, as
    // it does when drawing.
    const { moving } = this;
    if (moving && (moving.space !== this.atelion.openSpace || moving.coverArt !== moving.space.coverArt)) this.moving = undefined;
    return this.moving !== undefined;
  }

  async coverArtModalShow(space: QZ_Atelion): Promise<void> {
    this.cancelCoverartReposition();
    const { openCoverDialog } = await import('#subjects/workspaces/decoration/cover-dialog.ts');
    if (await openCoverDialog(space, space === this.atelion.openSpace)) this.enablePositionCoverart();
  }

  enablePositionCoverart(): void {
    const { openSpace: space, main } = this.atelion;
    if (!space) return;
    this.moving = { space, coverArt: space.coverArt, top: this.limited(this.topOf(space)) };
    this.picture?.closest('main')?.scrollTo({ top: 0 });
    main.redraw();
    // An image takes focus only with a tabindex, which the redraw gives it, so focusing waits a
    // frame.
    inNextFrame(() => this.picture?.focus());
  }

  cancelCoverartReposition(): void {
    if (!this.moving) return;
    this.moving = undefined;
    this.atelion.main.redraw();
  }

  async saveCoverartPosition(): Promise<void> {
    const { moving, picture } = this;
    if (!moving || !picture) return;
    const { saveCoverPosition } = await import('#subjects/workspaces/decoration/covers.ts');
    // The natural size goes along because the position is in its pixels. If saving fails, the
    // cancel below is not reached and the move stays open.
    await saveCoverPosition(moving.space, moving.top, { width: picture.naturalWidth, height: picture.naturalHeight });
    this.cancelCoverartReposition();
  }

  getCenterPositionTop(): number | undefined {
    const { selectedAtelion: space } = this.atelion;
    return space ? -(this.heightOf(space) / 2 - bandHeight / 2) : undefined;
  }

  draw(space: QZ_Atelion): TemplateResult {
    const isMoving = this.coverartRepositionEnabled;
    const show = ({ currentTarget }: Event) => {
      this.picture = currentTarget as HTMLImageElement;
      this.atelion.main.redraw();
    };
    // Compares the attribute, as the property would hold the resolved address. Until the new
    // picture has loaded it stays hidden at share 0; then a top of -300 in a height of 1200 gives
    // -25%.
    const isLoaded = this.picture?.getAttribute('src') === space.coverArtImage;
    // As a share of the picture's height the position holds at any width; the styles keep the band filled.
    const share = isLoaded ? (this.moving?.top ?? this.topOf(space)) / this.heightOf(space) : 0;
    const picture = html`<img
      src=${space.coverArtImage}
      alt=${isMoving ? 'Cover: drag it, or use the arrow keys' : ''}
      draggable="false"
      tabindex=${isMoving ? 0 : nothing}
      ?hidden=${!isLoaded}
      style="--top: ${(share * 100).toFixed(4)}%"
      @load=${show}
      @pointermove=${this.drag}
      @pointerdown=${({ pointerId }: PointerEvent) => isMoving && this.picture?.setPointerCapture(pointerId)}
    />`;
    const tools = isMoving
      ? html`<span class="qz-grow"><span class="dashboard-cover-hint">Drag the picture up or down</span></span>
          <button class="qz-btn" @click=${() => this.cancelCoverartReposition()}>Cancel</button>
          <button class="qz-btn is-main" @click=${() => this.saveCoverartPosition()}>Save position</button>`
      : html`<button class="qz-btn" @click=${() => this.coverArtModalShow(space)}>${icon('photo')}Change cover</button>`;
    return html`<div class="dashboard-cover ${isMoving ? 'is-moving' : ''} ${space.builtIn ? 'is-built-in' : ''}" @keydown=${this.useKey}>
      ${keyed(space.coverArtImage, picture)}${this.atelion.mayRename(space) ? html`<div class="qz-line dashboard-cover-tools">${tools}</div>` : nothing}
    </div>`;
  }

  private readonly drag = ({ pointerId, movementY }: PointerEvent): void => {
    if (this.picture?.hasPointerCapture(pointerId)) this.moveBy(movementY);
  };

  /**
   * Listens on the whole band, so Escape also works from the buttons, while Enter saves only from
   * the picture and still presses a focused button. Other keys return early and keep their
   * default.
   */
  private readonly useKey = (event: KeyboardEvent): void => {
    if (!this.moving) return;
    const step = { ArrowUp: -10, ArrowDown: 10 }[event.key];
    if (step) this.moveBy(step);
    else if (event.key === 'Escape') this.cancelCoverartReposition();
    else if (event.key === 'Enter' && event.target === this.picture) void this.saveCoverartPosition();
    else return;
    event.preventDefault();
  };

  /** In pixels of the screen. */
  private moveBy(distance: number): void {
    if (!this.moving) return;
    this.moving.top = this.limited(this.moving.top + distance / this.scale);
    this.atelion.main.redraw();
  }

  /**
   * A picture of 1600 by 1200 drawn 800 wide has scale 0.5, so the band takes 360 of its pixels
   * and the top stays between -840 and 0. A picture too low for the band gets 0.
   */
  private limited(top: number): number {
    return Math.min(0, Math.max(top, bandHeight / this.scale - (this.picture?.naturalHeight ?? 0)));
  }

  private get scale(): number {
    return this.picture?.naturalWidth ? this.picture.width / this.picture.naturalWidth : 1;
  }

  /**
   * A stored -1 means centred: a height of 1200 gives -(600 - 90), that is -510.
   */
  private topOf({ coverPosY }: QZ_Atelion): number {
    return coverPosY === -1 ? (this.getCenterPositionTop() ?? 0) : coverPosY;
  }

  private heightOf({ coverArtHeight }: QZ_Atelion): number {
    return coverArtHeight || this.picture?.naturalHeight || bandHeight;
  }
}
