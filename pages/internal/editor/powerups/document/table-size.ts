/*
 * Shows a grid of buttons in a popover and reports the size that is chosen. Each hover or focus
 * draws the whole grid again with the new size, and a click closes the popover before the size is
 * handed on.
 */
import { html, render } from 'lit';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';

/** The largest that is offered. */
const [rows, columns] = [8, 8];

/** Asks for the size of a new table: the cells up to the pointer light up. */
export function pickTableSize(anchor: HTMLElement, take: (rows: number, columns: number) => void): void {
  const element = popoverElement('Size of the table', 'table-size');
  const draw = (row = 0, column = 0) => {
    const cells = Array.from({ length: rows * columns }, (_, index) => {
      // Sizes count from 1: with eight columns, index 10 is row 2 and column 3.
      const [ownRow, ownColumn] = [Math.floor(index / columns) + 1, (index % columns) + 1];
      const choose = () => {
        closePopover(anchor);
        take(ownRow, ownColumn);
      };
      const isLit = ownRow <= row && ownColumn <= column;
      const light = () => draw(ownRow, ownColumn);
      return html`<button class=${isLit ? 'is-lit' : ''} aria-label="${ownRow} by ${ownColumn}" @pointerenter=${light} @focus=${light} @click=${choose}></button>`;
    });
    const size = row > 0 ? `${row} × ${column}` : 'Rows × columns';
    render(html`<div style="--columns: ${columns}">${cells}</div><p class="qz-quiet">${size}</p>`, element);
  };
  // Drawn before it opens, with 0 by 0, so that no cell is lit and the hint stands in place of a
  // size.
  draw();
  openPopover(anchor, element);
}
