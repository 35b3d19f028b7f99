import { html, nothing, render } from 'lit';
import { isTextField } from '#common/utils/focus.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { canvasMargin, clampSpot } from './placing.ts';

/** In pixels; what is longer scrolls. */
const mostHeight = 480;

export interface PanelOptions {
  readonly label: string;
  /** The position of the panel, unless the user has dragged it away. */
  readonly place: (panel: Readonly<Box>) => Point;
  readonly band: () => Box;
  readonly close: () => void;
}

/** A panel beside a component that is worked on. It is dragged by its head, and stays there while the board scrolls. */
export class StagePanel {
  readonly element = document.createElement('section');
  private movedTo: Point | undefined;

  constructor(private readonly options: PanelOptions) {
    Object.assign(this.element, { className: 'qz-float stage-panel', ariaLabel: options.label });
    this.element.dataset.stage = '';
  }

  get box(): Box {
    const { x, y, width, height } = this.element.getBoundingClientRect();
    return { x, y, width, height };
  }

  draw(content: unknown, tools: unknown = '', [title, more]: readonly [string, string?] = [this.options.label]): void {
    const { close } = this.options;
    const field = document.activeElement;
    const isWritten = isTextField(field) && this.element.contains(field);
    const [start, end] = field instanceof HTMLInputElement ? [field.selectionStart, field.selectionEnd] : [];
    render(
      html`<header class="stage-panel-head" @pointerdown=${(event: PointerEvent) => this.drag(event)}>
          <h2 class="qz-grow qz-clip">${title}${more ? html` <span class="stage-panel-more">${more}</span>` : nothing}</h2>${tools}${toolButton('Close', 'x', close)}
        </header>
        ${content}`,
      this.element,
    );
    // An element that others have moved loses the focus.
    if (!isWritten || !field.isConnected || document.activeElement !== document.body) return;
    field.focus({ preventScroll: true });
    if (field instanceof HTMLInputElement && start != null && end != null) field.setSelectionRange(start, end);
  }

  /** Follows after something has moved, here or around the panel. */
  follow(): void {
    const { element, movedTo, options } = this;
    const band = options.band();
    element.style.maxHeight = `${Math.min(mostHeight, band.height - 2 * canvasMargin)}px`;
    const { x, y } = movedTo ? clampSpot(movedTo, this.box, band) : options.place(this.box);
    Object.assign(element.style, { left: `${x}px`, top: `${y}px` });
  }

  private drag(press: PointerEvent): void {
    if (press.button !== 0 || (press.target as Element).closest('button')) return;
    press.preventDefault();
    const start = this.box;
    const over = new AbortController();
    const { signal } = over;
    const move = ({ clientX, clientY }: PointerEvent) => {
      this.movedTo = { x: start.x + clientX - press.clientX, y: start.y + clientY - press.clientY };
      this.follow();
    };
    addEventListener('pointermove', move, { signal });
    for (const type of ['pointerup', 'pointercancel']) addEventListener(type, () => over.abort(), { signal });
  }
}
