/*
 * Shows a popover with the frames on the page that have the same `NAME` as the panel's frame.
 * Choosing one selects it, scrolls to it and opens its library. Where the palette has an action
 * for several frames, checkboxes gather them in a set, and each tick draws the rows and the button
 * again from it.
 */
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { checkBox } from '#common/widgets/controls.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import type { LibraryFrame } from '../../components/base/library-frame.ts';
import type { QZ_FramePaletteController } from './QZ_FramePaletteController.ts';

/** The frames of this kind on the page: one can go to each, or do something with those that are ticked. */
export function openFrameList(panel: QZ_FramePaletteController, anchor: HTMLElement): void {
  const { comp, palette, editor } = panel;
  if (!comp || !palette) return;
  const { multiFrameAction: action } = palette;
  // A frame that is on no page gives an empty list.
  const frames = (comp.onPage?.childComponents.data ?? []).filter(({ NAME }) => NAME === comp.NAME) as LibraryFrame[];
  const ticked = new Set<LibraryFrame>();
  const element = popoverElement('Frames', 'library-frames');
  const jump = (frame: LibraryFrame) => {
    closePopover(anchor);
    editor.selectItems([frame]);
    editor.scrollToComponent(frame);
    void panel.open(frame);
  };
  const show = () => {
    const row = (frame: LibraryFrame) => {
      const title = frame.getPaletteConfig().title || frame.kindTitle;
      const tick = (isTicked: boolean) => {
        if (isTicked) ticked.add(frame);
        else ticked.delete(frame);
        show();
      };
      return html`<div class="qz-line">
        ${action ? checkBox(`Choose ${title}`, { value: ticked.has(frame), write: tick }) : nothing}
        <button class="qz-row qz-grow" aria-current=${frame === comp ? 'true' : nothing} @click=${() => jump(frame)}>
          <span class="qz-clip">${title}</span>
        </button>
      </div>`;
    };
    const run = () => {
      closePopover(anchor);
      // Filtering the list hands the frames over in its order, not in that of the ticks: ticking
      // the third and then the first gives first, third.
      action?.run(frames.filter((frame) => ticked.has(frame)));
    };
    const foot = action
      ? html`<button class="qz-btn is-main" title=${action.title} ?disabled=${ticked.size === 0} @click=${run}>${icon('sparkles')}${action.label}</button>`
      : nothing;
    render([html`<div class="qz-scroll">${frames.map(row)}</div>`, foot], element);
  };
  show();
  openPopover(anchor, element);
}
