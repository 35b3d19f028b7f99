/*
 * Shows a shared screen in a window over the board and turns regions or recordings of it into
 * files on the page. The window is drawn as a whole from the fields, so a method that changes one
 * calls redraw, which renders and then positions. A still goes from the clipping overlay, by drag
 * or by key, through a region in picture pixels to placeImage. A clip goes from recordHandler
 * through ClipRecorder to placeVideo, and this path also completes when the share ends during a
 * recording.
 */
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import type { Box } from '#common/utils/geometry.ts';
import { boxBetween } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { Floating, freeRoom } from '../Floating.ts';
import { ClipRecorder } from './ClipRecorder.ts';
import { DropSpots, draggedRegion } from './clipping.ts';

/** The greatest width of a still on the board, in page units. */
const widestStill = 640;

/** The screen that somebody shares, in a window over the board. Everybody can take stills and clips of it; all see who records. */
export class ShareViewer {
  /**
   * Null while nothing is shown. MeetingWidget compares it with the client whose share stopped, so
   * the end of another share does not close this window.
   */
  ownerClientId: string | null = null;

  private readonly element = Object.assign(document.createElement('section'), { id: 'qzShareWidget', ariaLabel: 'Shared screen' });
  /**
   * One element for the life of the viewer: each render inserts the same node, so the picture
   * plays on through redraws. Being muted lets browsers start it without a user gesture.
   */
  private readonly video = Object.assign(document.createElement('video'), { id: 'qzShareWidgetVideo', muted: true });
  private readonly floating: Floating;
  private readonly spots: DropSpots;
  private title = '';
  private isLocal = false;
  private mode: 'floating' | 'filled' | 'minimized' = 'floating';
  /** The region that is being clipped. */
  private crop: { band?: Box } | null = null;
  /**
   * Set from the start of a recording until its done callback runs, which is later than the
   * request to stop.
   */
  private recorder: ClipRecorder | null = null;
  /** The names of the others who record it. */
  private recordedBy: readonly string[] = [];

  constructor(
    private readonly editor: EditorController,
    private readonly stopShare: () => void,
    private readonly tellRecording: (on: boolean) => void,
  ) {
    this.floating = new Floating(editor, [1], 76);
    this.spots = new DropSpots(editor);
  }

  show(stream: MediaStream, clientid: string, isLocal: boolean, name: string): void {
    this.ownerClientId = clientid;
    this.isLocal = isLocal;
    this.title = isLocal ? 'You are sharing' : `${name} is sharing`;
    if (!this.element.isConnected) document.body.append(this.element);
    // The first render puts the video element into the window before it gets its stream.
    this.redraw();
    this.video.srcObject = stream;
    // play() rejects when, for example, a newer stream interrupts it; the empty catch prevents an
    // unhandled rejection.
    this.video.play().catch(() => {});
  }

  /**
   * Asks the recorder to stop while the stream is still attached. Its done callback comes later,
   * when the window is already gone, and still places or downloads the clip; the redraw it makes
   * then fills a detached element, which position ignores. Resetting mode and crop makes the next
   * share start as a plain floating window.
   */
  hide(): void {
    this.recorder?.stop();
    this.ownerClientId = null;
    this.crop = null;
    this.mode = 'floating';
    this.video.srcObject = null;
    this.element.remove();
  }

  showRecorders(names: readonly string[]): void {
    // Compares by content, because the caller builds a new array for each roster; an unchanged
    // list costs no render.
    if (names.join() === this.recordedBy.join()) return;
    this.recordedBy = names;
    this.redraw();
  }

  position(): void {
    if (!this.element.isConnected) return;
    const { x, y, width, height } = freeRoom();
    // Replaces the whole inline style, so a size left from filled mode is gone before
    // floating.place runs. Filled keeps 10 pixels free on each side: a room of 1200 by 800 gives a
    // window of 1180 by 780.
    this.element.style.cssText =
      this.mode === 'filled' ? `left: ${x + 10}px; top: ${y + 10}px; width: ${width - 20}px; height: ${height - 20}px` : '';
    if (this.mode !== 'filled') this.floating.place(this.element);
  }

  private redraw(): void {
    const { mode, crop, recordedBy } = this;
    const drag = (press: PointerEvent) => mode === 'filled' || this.floating.drag(press, this.element);
    // Relative to the overlay's corner, as dragBand subtracts that corner from the pointer's
    // position.
    const band = crop?.band && `left: ${crop.band.x}px; top: ${crop.band.y}px; width: ${crop.band.width}px; height: ${crop.band.height}px`;
    const overlay = html`<div id="qzShareWidgetCrop" tabindex="-1" @pointerdown=${(press: PointerEvent) => this.dragBand(press)} @keydown=${(key: KeyboardEvent) => this.cropKeyHandler(key)}>
      ${band ? html`<div id="qzShareWidgetCropRect" style=${band}></div>` : nothing}
    </div>`;
    this.element.className = `meeting-share is-${mode}`;
    render(
      html`<header @pointerdown=${drag}>
          <b id="qzShareWidgetTitle" class="qz-clip qz-grow" title=${this.title}>${this.title}</b>
          ${mode === 'minimized' ? toolButton('Show the shared screen', 'arrows-maximize', () => this.setMode('floating')) : this.tools()}
          ${this.isLocal ? html`<button id="qzShareStopBtn" class="qz-btn" @click=${this.stopShare}>Stop sharing</button>` : nothing}
        </header>
        <p class="meeting-recorded" role="status">${recordedBy.length > 0 ? html`${icon('player-record')} Recorded by ${recordedBy.join(', ')}` : nothing}</p>
        <div class="meeting-share-picture" ?hidden=${mode === 'minimized'}>${this.video}${crop ? overlay : nothing}</div>`,
      this.element,
    );
    // Comes after the render because a change of mode needs a new inline style as well as a new
    // class.
    this.position();
  }

  /**
   * The time shown here advances because the recorder's tick calls redraw twice a second.
   */
  private tools(): unknown {
    const { recorder } = this;
    const isFilled = this.mode === 'filled';
    const record = recorder ? 'Stop recording' : 'Record a clip and place it on the board (up to 10 minutes)';
    return html`${recorder ? html`<span id="qzShareWidgetRecTime" class=${recorder.isEnding ? 'qzShareWidgetRecEnding' : ''}>${recorder.time}</span>` : nothing}
      <button id="qzShareCropBtn" class="qz-tool" aria-label="Clip a region" aria-pressed=${this.crop !== null} @click=${() => this.cropHandler()}>${icon('crop')}</button>
      <button id="qzShareRecordBtn" class="qz-tool ${recorder ? 'qzShareWidgetRecording' : ''}" aria-label=${record} @click=${() => this.recordHandler()}>
        ${icon(recorder ? 'player-stop' : 'player-record')}
      </button>
      ${toolButton(isFilled ? 'Back to the floating window' : 'Fill the board with the shared screen', isFilled ? 'arrows-minimize' : 'arrows-maximize', () => this.setMode(isFilled ? 'floating' : 'filled'))}
      ${toolButton('Minimise', 'minus', () => this.setMode('minimized'))}`;
  }

  /**
   * Also ends clipping. The key and drag handlers call it with the current mode for just that
   * effect.
   */
  private setMode(mode: ShareViewer['mode']): void {
    this.mode = mode;
    this.crop = null;
    this.redraw();
  }

  private cropHandler(): void {
    // videoWidth is 0 until the stream's size is known, and a region could not be scaled to it. An
    // open overlay can be closed regardless.
    if (!this.crop && this.video.videoWidth === 0) return void display_ActionIndicator('Nothing to clip yet');
    this.crop = this.crop ? null : {};
    this.redraw();
    if (!this.crop) return;
    // The overlay exists only after the redraw, and it needs the focus for Enter and Escape to
    // reach cropKeyHandler.
    this.element.querySelector<HTMLElement>('#qzShareWidgetCrop')?.focus();
    display_ActionIndicator('Drag over the share to clip a region');
  }

  /** Enter takes the whole picture, for those without a pointer; Escape takes nothing. */
  private cropKeyHandler(event: KeyboardEvent): void {
    if (event.key !== 'Escape' && event.key !== 'Enter') return;
    event.stopPropagation();
    this.setMode(this.mode);
    // Already in the picture's own pixels, so it skips the conversion that a drag needs.
    if (event.key === 'Enter') void this.placeImage({ x: 0, y: 0, width: this.video.videoWidth, height: this.video.videoHeight });
  }

  /**
   * The overlay's corner is measured once, at the press. Handlers are set as properties, so a new
   * press replaces those of the last one. Redraws during the drag reuse the same overlay element,
   * which keeps the pointer capture alive.
   */
  private dragBand(press: PointerEvent): void {
    const overlay = press.currentTarget as HTMLElement;
    const { left, top } = overlay.getBoundingClientRect();
    const pointOf = ({ clientX, clientY }: PointerEvent) => ({ x: clientX - left, y: clientY - top });
    const bandTo = (event: PointerEvent) => boxBetween(pointOf(press), pointOf(event));
    // Keeps the move and up events coming when the pointer leaves the overlay.
    overlay.setPointerCapture(press.pointerId);
    overlay.onpointermove = (event) => {
      this.crop = { band: bandTo(event) };
      this.redraw();
    };
    overlay.onpointerup = (event) => {
      // Undefined for a drag under 8 screen pixels either way: clipping then closes and nothing is
      // placed.
      const region = draggedRegion(bandTo(event), this.video);
      this.setMode(this.mode);
      if (region) void this.placeImage(region);
    };
  }

  /** Puts a part of the picture onto the page. A user who may not add to that gets it as a file. */
  private async placeImage({ x, y, width, height }: Box): Promise<void> {
    if (this.video.videoWidth === 0) return display_ActionIndicator('Nothing to capture yet');
    const canvas = new OffscreenCanvas(width, height);
    // Runs before the first await, so the still shows the frame at the moment of the release or
    // key press. Source and target have the same size, so nothing is resampled.
    canvas.getContext('2d')?.drawImage(this.video, x, y, width, height, 0, 0, width, height);
    const file = new File([await canvas.convertToBlob()], 'share-clip.png', { type: 'image/png' });
    const images = this.editor.rights.mayAdd && (await this.editor.use('imageController'));
    if (!images) return downloadWithNotice(file, file.name);
    // Shrinks wide stills and never enlarges narrow ones: 1280 by 720 gives scale 2 and a place of
    // 640 by 360, while 400 by 300 keeps scale 1.
    const scale = Math.max(1, width / widestStill);
    const stored = await images.addFiles([file])[0];
    const placed = stored && (await images.placeImage(stored.image, await this.spots.next(width / scale, height / scale), scale));
    if (placed) display_ActionIndicator('Added to the board');
  }

  /** A clip cannot be taken again: one that does not get onto the page is saved as a file. */
  private async placeVideo(clip: File): Promise<void> {
    const images = this.editor.rights.mayAdd ? await this.editor.use('imageController') : undefined;
    const stored = await images?.addFiles([clip], ['video'])[0];
    // Stays falsy when the right, the controller or the stored file is absent, which leads to the
    // download below. The free place is sought for 640 by 360, whatever the clip's proportions.
    const placed = stored && (await images?.placeEntry(stored.image, await this.spots.next(640, 360), stored));
    if (placed) display_ActionIndicator('Clip added to the board');
    else downloadWithNotice(clip, clip.name);
  }

  private recordHandler(): void {
    const done = (clip: File | undefined) => {
      this.recorder = null;
      this.tellRecording(false);
      this.redraw();
      if (clip) void this.placeVideo(clip);
    };
    // Only asks for the end; done clears the field. A second press in between does nothing, since
    // ClipRecorder ignores stop once inactive.
    if (this.recorder) this.recorder.stop();
    else if (this.video.videoWidth === 0) display_ActionIndicator('Nothing to capture yet');
    else {
      this.recorder = new ClipRecorder(this.video.srcObject as MediaStream, () => this.redraw(), done);
      // Comes after the constructor, so a recorder that throws on creation is not announced to the
      // others.
      this.tellRecording(true);
    }
    this.redraw();
  }
}
