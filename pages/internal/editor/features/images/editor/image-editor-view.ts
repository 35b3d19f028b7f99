/*
 * Draws the picture editor from the state that the editor object holds, and hands each press, pull
 * and pointer move back to one of its methods. Nothing is stored here: the controls write through
 * show, change or a handler, and what they look like is read from the editor anew at the next
 * drawing. While a selection exists, the header swaps its tools and main buttons for the ratios
 * and the crop buttons, and a frame lies over the canvas.
 */
import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import type { Box } from '#common/utils/geometry.ts';
import { choice, slider, toolButton } from '#common/widgets/controls.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { type CropRatio, cropRatios, handlesOf } from './crop-selection.ts';
import type { QZ_ImageEditor } from './QZ_ImageEditor.ts';

export function imageEditorView(editor: QZ_ImageEditor): unknown {
  const { img, imgcanv, selection, SCALE, work } = editor;
  // In pixels of the picture, whatever the zoom; while cropping, the footer tells the size of the
  // selection instead.
  const { width, height } = selection ?? imgcanv;
  const zoom = (SCALE: number) => editor.show({ SCALE });
  const pick = (event: MouseEvent) => editor.pickColor(event);
  const sketchiness = { value: editor.edits.sketchiness, write: (sketchiness: number) => editor.change({ sketchiness }) };
  // The zoom only stretches the box on the screen: a canvas 400 pixels wide at a SCALE of 0.5 gets
  // a box of 200px.
  const size = `width: ${imgcanv.width * SCALE}px; height: ${imgcanv.height * SCALE}px`;
  // Without a picture the tools are inert and the canvas is hidden, but the line with Cancel stays
  // usable. During saving the whole header and footer are inert.
  return html`<header ?inert=${editor.isSaving}>
      <h2 class="qz-heading">Edit image</h2>
      <div class="qz-line" ?inert=${!img}>${selection ? ratios(editor) : tools(editor)}</div>
      <div class="qz-line">${selection ? cropButtons(editor) : mainButtons(editor)}</div>
    </header>
    <div class="image-editor-view qz-scroll">
      <div class="image-editor-picture ${editor.colorPick ? 'is-picking' : ''}" ?hidden=${!img} style=${size} @pointermove=${pick} @pointerup=${pick}>
        ${imgcanv}${selection ? selectionFrame(editor, selection) : nothing}
      </div>
    </div>
    <footer ?inert=${editor.isSaving}>
      ${work ? busyLine(work) : html`<span class="qz-quiet">${width} × ${height}</span>`}
      <div class="qz-line">${editor.edits.sketchify ? slider('Sketchiness', sketchiness, { step: 0.05 }) : nothing}${swatch(editor.pickedColour)}</div>
      <div class="qz-line">${slider('Zoom', { value: SCALE, write: zoom, preview: zoom }, { min: 0.1, step: 0.1 })}</div>
    </footer>`;
}

/**
 * With isOn undefined the attribute is left out, so a plain action isn't announced as a toggle;
 * false still gives aria-pressed="false".
 */
const tool = (label: string, name: IconName, isOn: boolean | undefined, press: () => unknown) =>
  html`<button class="qz-btn is-plain" aria-pressed=${isOn ?? nothing} @click=${press}>${icon(name)}${label}</button>`;

function tools(editor: QZ_ImageEditor): unknown {
  // The press reads the edit again instead of keeping the value from the drawing, so it flips what
  // holds at that moment.
  const toggle = (label: string, name: IconName, edit: 'flipHorizontal' | 'flipVertical' | 'grayScale' | 'sketchify') =>
    tool(label, name, editor.edits[edit], () => editor.change({ [edit]: !editor.edits[edit] }));
  return [
    tool('Crop', 'crop', undefined, () => editor.cropHandler()),
    toggle('Flip across', 'flip-vertical', 'flipHorizontal'),
    toggle('Flip down', 'flip-horizontal', 'flipVertical'),
    toggle('Grey scale', 'contrast', 'grayScale'),
    toggle('Sketch', 'pencil', 'sketchify'),
    tool('Read colour', 'color-picker', editor.colorPick || editor.pickedColour !== '', () => editor.colorPickerHandler()),
  ];
}

/**
 * The keys of cropRatios are already fit to be read, so each one is its own label.
 */
const ratioLabels = Object.fromEntries(Object.keys(cropRatios).map((label) => [label, label])) as Record<CropRatio, string>;

const ratios = (editor: QZ_ImageEditor) =>
  choice('Ratio', { value: editor.cropRatio, write: (ratio) => editor.cropHandler(ratio) }, ratioLabels);

/**
 * Save also waits until the text of running work is empty, whereas Reset needs only a change.
 */
const mainButtons = (editor: QZ_ImageEditor) =>
  html`<button class="qz-btn is-plain" ?disabled=${!editor.isChanged} @click=${() => editor.resetImageHandler()}>Reset</button>
    <button class="qz-btn" autofocus @click=${() => editor.cancel()}>Cancel</button>
    <button class="qz-btn is-main" ?disabled=${!editor.isChanged || editor.work !== ''} @click=${() => editor.save()}>Save</button>`;

const cropButtons = (editor: QZ_ImageEditor) =>
  html`<button class="qz-btn" @click=${() => editor.show({ selection: null })}>Cancel</button>
    <button class="qz-btn is-main" @click=${() => editor.applyCrop()}>Apply crop</button>`;

/**
 * The box is in picture pixels and must be scaled like the canvas: x 40 at a SCALE of 1.5 is 60px
 * from the left.
 */
function selectionFrame(editor: QZ_ImageEditor, box: Box): unknown {
  const [left, top, width, height] = [box.x, box.y, box.width, box.height].map((length) => `${length * editor.SCALE}px`);
  // A handle sits by the letters in its name: "se" is at 100% and 100%, while "s" has neither w
  // nor e and so comes to 50% from the left.
  const along = (handle: string, start: string, end: string) => (handle.includes(start) ? 0 : handle.includes(end) ? 100 : 50);
  const handle = (name: string) =>
    html`<i data-handle=${name} style="left: ${along(name, 'w', 'e')}%; top: ${along(name, 'n', 's')}%; cursor: ${name}-resize"></i>`;
  // Presses on the handles bubble up to the frame, so one listener hears both a press on a handle
  // and one inside the box.
  return html`<div class="image-editor-selection" style="left: ${left}; top: ${top}; width: ${width}; height: ${height}"
    @pointerdown=${(event: PointerEvent) => editor.dragSelection(event)}>${handlesOf(cropRatios[editor.cropRatio]).map(handle)}</div>`;
}

function swatch(colour: string): unknown {
  if (!colour) return nothing;
  return html`<i class="qz-swatch" style="--color: ${colour}"></i><output aria-label="Colour">${colour}</output>${toolButton('Copy colour', 'copy', () => copyText(colour))}`;
}
