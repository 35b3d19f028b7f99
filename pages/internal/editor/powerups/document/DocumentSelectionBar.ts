/*
 * Keeps a floating toolbar beside the selection of a document, and a drag handle on a selected
 * picture. `follow` drives it: it asks `tools` what to offer, renders that into the bar, measures
 * the bar, places it and then places the handle. Both elements are made once and stand in the page
 * only while they are shown. A drag on the handle changes the picture's element alone and reports
 * the final width through `resize`. When `lifetime` aborts, both elements are taken out of the
 * page.
 */
import { NodeSelection } from '@tiptap/pm/state';
import { render } from 'lit';
import { floatingParent } from '#common/widgets/dialog.ts';
import { clamp } from '#contract/clamp.ts';
import { placeBar } from './place-bar.ts';
import type { RichView } from './RichView.ts';

/** Stands beside what is selected in a document, with what can be done to it. */
export class DocumentSelectionBar {
  private readonly bar = floating('written-bar', 'toolbar', 'Selection');
  /** The handle at the lower right corner of a selected picture. */
  private readonly handle = floating('written-resize', 'slider', 'Width of the picture');

  constructor(
    private readonly view: RichView,
    private readonly tools: () => unknown,
    private readonly resize: (width: string) => void,
    lifetime: AbortSignal,
  ) {
    const options = { signal: lifetime };
    // The words stay selected.
    this.bar.addEventListener('pointerdown', (event) => event.preventDefault(), options);
    this.bar.addEventListener('mousedown', (event) => event.preventDefault(), options);
    this.handle.addEventListener('pointerdown', (event) => this.pull(event), options);
    lifetime.addEventListener('abort', () => this.hide());
  }

  /** Follows each change, and the text when it comes to lie elsewhere in the window. */
  readonly follow = (): void => {
    const { editor, element } = this.view;
    // The focus may also be in the bar itself. Without that second test, a control in the bar that
    // takes the focus would make the bar vanish.
    const tools = editor.isFocused || this.bar.contains(document.activeElement) ? this.tools() : undefined;
    if (!tools || !element.isConnected) {
      this.hide();
      return;
    }
    // The order matters: the bar must be filled and in the page before `offsetWidth` and
    // `offsetHeight` give its real size.
    render(tools, this.bar);
    show(this.bar);
    const box = this.selectedElement?.getBoundingClientRect() ?? this.selectedBox;
    const sheet = element.closest('.written-sheet') ?? element;
    const size = { width: this.bar.offsetWidth, height: this.bar.offsetHeight };
    const { left, top } = placeBar(box, sheet.getBoundingClientRect(), size, { width: innerWidth, height: innerHeight });
    Object.assign(this.bar.style, { left: `${left}px`, top: `${top}px` });
    this.placeHandle();
  };

  /** The object that is selected, or the block in which the caret stands. */
  private get selectedElement(): Element | null {
    const { view, state } = this.view.editor;
    const { selection } = state;
    const node = selection instanceof NodeSelection ? view.nodeDOM(selection.from) : undefined;
    // Selected words give null, so that `follow` falls back to `selectedBox`. With a mere caret
    // the nearest table or callout around it counts, if there is one.
    if (node instanceof Element || !selection.empty) return node instanceof Element ? node : null;
    const { node: around } = view.domAtPos(selection.from);
    return (around instanceof Element ? around : around.parentElement)?.closest('table, .written-callout') ?? null;
  }

  private get selectedBox(): { left: number; right: number; top: number; bottom: number } {
    const { view, state } = this.view.editor;
    // The sides 1 and -1 measure the first and last selected characters, not their neighbours
    // outside the selection, which may stand on another row.
    const [start, end] = [view.coordsAtPos(state.selection.from, 1), view.coordsAtPos(state.selection.to, -1)];
    // Tops of 100 and 103 count as one row, and the box runs from the first to the last character.
    // With 100 and 124 it takes the full width of the text, as the two ends do not tell how wide
    // the rows between them are.
    const isOneRow = Math.abs(start.top - end.top) < 4;
    const { left, right } = this.view.element.getBoundingClientRect();
    return { left: isOneRow ? start.left : left, right: isOneRow ? end.right : right, top: start.top, bottom: end.bottom };
  }

  private get picture(): HTMLImageElement | undefined {
    const { selectedElement: element } = this;
    return element instanceof HTMLImageElement ? element : undefined;
  }

  private placeHandle(): void {
    const { picture, handle } = this;
    if (!picture) {
      handle.remove();
      return;
    }
    show(handle);
    const { right, bottom } = picture.getBoundingClientRect();
    Object.assign(handle.style, { left: `${right - 7}px`, top: `${bottom - 7}px` });
  }

  /** A picture keeps a width that one can see and take hold of. */
  private pull(event: PointerEvent): void {
    const { picture, handle } = this;
    // A width of 0 ends the pull here, since `room` is a divisor below.
    const room = picture?.parentElement?.getBoundingClientRect().width ?? 0;
    if (!picture || room === 0) return;
    event.preventDefault();
    // The handle goes on getting the moves when the pointer runs ahead of it.
    handle.setPointerCapture(event.pointerId);
    const start = (picture.getBoundingClientRect().width / room) * 100;
    // Stays empty until the pointer moves, so a mere click on the handle does not call `resize`.
    let width = '';
    const end = new AbortController();
    const move = ({ clientX }: PointerEvent) => {
      // Widths are percentages of the parent. A picture of 300 px in a room of 600 starts at 50;
      // 60 px to the right add 10, which gives 60%. The result stays within 5 and 100.
      width = `${clamp(Math.round(start + ((clientX - event.clientX) / room) * 100), 5, 100)}%`;
      picture.style.width = width;
      this.placeHandle();
    };
    const stop = () => {
      // Takes off all three listeners of this pull at once. A cancelled pull also keeps the last
      // width.
      end.abort();
      if (width) this.resize(width);
    };
    handle.addEventListener('pointermove', move, { signal: end.signal });
    for (const type of ['pointerup', 'pointercancel'] as const) handle.addEventListener(type, stop, { signal: end.signal });
  }

  private hide(): void {
    this.bar.remove();
    this.handle.remove();
  }
}

function floating(className: string, role: string, ariaLabel: string): HTMLElement {
  // A manual popover is not closed by a click elsewhere or by another popover that opens.
  return Object.assign(document.createElement('div'), { className, role, ariaLabel, popover: 'manual' });
}

function show(element: HTMLElement): void {
  if (element.isConnected) return;
  // `showPopover` throws for an element outside the document, so the element is appended first.
  // Removing it also closes it, which is why `isConnected` is enough to tell whether it is shown.
  floatingParent().append(element);
  element.showPopover();
}
