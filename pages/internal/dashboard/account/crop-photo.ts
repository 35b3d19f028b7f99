/*
 * Keeps one view, made of a zoom and an offset, and changes it from the slider, the pointer and
 * the arrow keys through one drawing function. The canvas is preview and result at once: saving
 * encodes what it holds at that moment as a JPEG, and cancelling closes the dialog without a
 * value.
 */
import { html } from 'lit';
import { openDialog } from '#common/widgets/dialog.ts';
import { slider } from '#common/widgets/fields/slider.ts';
import { clamp } from '#contract/clamp.ts';

/** The side of the crop box on the screen, and of the picture that it gives. */
const [boxSide, photoSide] = [200, 240];
/**
 * Steps of the picture, not of the box, in units of the box side.
 */
const arrows: Record<string, [number, number]> = { ArrowLeft: [-8, 0], ArrowRight: [8, 0], ArrowUp: [0, -8], ArrowDown: [0, 8] };

/** Lets the user zoom and move a picture behind a square, and answers what shows in it as a data address. */
export function cropPhoto(picture: ImageBitmap): Promise<string | undefined> {
  const canvas = document.createElement('canvas');
  // With a tab index the canvas can take the focus, without which it would get no key events.
  Object.assign(canvas, { width: photoSide, height: photoSide, className: 'account-crop', tabIndex: 0, ariaLabel: 'Move the picture' });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  // Scales by 240 / 200 = 1.2, so that all drawing below counts in box units from 0 to 200 while
  // the result has 240 pixels a side.
  Object.assign(context, { fillStyle: 'white', imageSmoothingQuality: 'high' }).scale(photoSide / boxSide, photoSide / boxSide);
  // Fits the shorter side to the box. A picture of 800 × 400 gives 200 / 400 = 0.5 and is drawn as
  // 400 × 200 at zoom 1.
  const fitted = boxSide / Math.min(picture.width, picture.height);
  const view = { zoom: 1, left: 0, top: 0 };

  /** The picture always covers the box. */
  const show = (zoom: number, left = 0, top = 0) => {
    const [width, height] = [picture.width * fitted * zoom, picture.height * fitted * zoom];
    // In that example `left` may run from 200 − 400 = −200 to 0, and `top` stays 0. The lower
    // bound is never above 0 as long as the zoom is at least 1, which the slider's minimum
    // ensures.
    Object.assign(view, { zoom, left: clamp(left, boxSide - width, 0), top: clamp(top, boxSide - height, 0) });
    // Clears the last drawing, and puts white behind transparent pictures, as JPEG knows no
    // transparency.
    context.fillRect(0, 0, boxSide, boxSide);
    context.drawImage(picture, view.left, view.top, width, height);
  };
  const moveBy = (x: number, y: number) => show(view.zoom, view.left + x, view.top + y);
  canvas.onpointerdown = ({ pointerId }) => canvas.setPointerCapture(pointerId);
  // The capture taken on pressing marks a drag, so mere hovering moves nothing.
  canvas.onpointermove = ({ pointerId, movementX, movementY }) => canvas.hasPointerCapture(pointerId) && moveBy(movementX, movementY);
  canvas.onkeydown = ({ key }) => moveBy(...(arrows[key] ?? [0, 0]));
  show(1);

  return openDialog<string>({
    title: 'Profile photo',
    width: 360,
    body(dialog) {
      const write = (zoom: number) => {
        show(zoom);
        dialog.redraw();
      };
      // Built at each draw of the dialog, so the slider starts from the current zoom. `preview`
      // touches the canvas alone, while `write` redraws the dialog, too.
      const zoom = { value: view.zoom, write, preview: (zoom: number) => show(zoom) };
      return html`<div class="qz-form">${canvas}${slider('Zoom', zoom, { min: 1, max: 4, step: 0.05 })}</div>`;
    },
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${() => dialog.close(canvas.toDataURL('image/jpeg', 0.9))}>Save photo</button>`,
  });
}
