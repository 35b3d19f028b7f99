/*
 * Puts a grip button beside a row of the editor and opens a menu of block types for it. Pointer
 * moves over the element set the remembered row and the button's place. A click hands that row, or
 * the selected rows if they overlap it, to the menu, and the entry chosen there turns them. While
 * the button counts as expanded the row stays fixed, so the menu keeps to the rows it was opened
 * for.
 */
import type { Editor } from '@tiptap/core';
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { blockTypesOf } from './block-types.ts';
import { type RowRange, readSelectedRows, turnRowsInto } from './rows.ts';

/** Asks what the rows shall become: those that are given, or else what is selected. */
export function openBlockTypeMenu(anchor: HTMLElement, editor: Editor, rows: RowRange = editor.state.selection): void {
  openMenu(
    anchor,
    blockTypesOf(editor.schema).map(({ type, label, icon, typed }) => ({
      label,
      icon,
      run: () => turnRowsInto(editor.view, rows, type),
      ...(typed && { shortcut: typed }),
    })),
  );
}

/** Stands before the row that the pointer is over. Its menu is for that row, or for all that are selected when it is one of them. */
export class RowHandle {
  private readonly button = document.createElement('button');
  private row: RowRange | undefined;

  constructor(
    private readonly editor: Editor,
    element: HTMLElement,
  ) {
    const { button } = this;
    Object.assign(button, { className: 'written-handle', ariaLabel: 'Turn into', ariaHasPopup: 'menu', hidden: true, tabIndex: -1 });
    render(html`${icon('grip-vertical')}`, button);
    // The press must not move the focus out of the editor.
    button.addEventListener('pointerdown', (event) => event.preventDefault());
    button.addEventListener('click', () => this.open());
    element.append(button);
    element.addEventListener('pointermove', ({ target }) => this.follow(target as HTMLElement));
    element.addEventListener('pointerleave', () => {
      button.hidden = button.ariaExpanded !== 'true';
    });
  }

  private follow(target: HTMLElement): void {
    const { button, editor } = this;
    if (button.contains(target) || button.ariaExpanded === 'true') return;
    const { dom, state } = editor.view;
    const block = target.closest<HTMLElement>('li, .written-text > *');
    button.hidden = !block || !dom.contains(block);
    if (!block || button.hidden) return;
    const place = state.doc.resolve(editor.view.posAtDOM(block, 0));
    const depth = place.parent.isTextblock ? place.depth : place.depth + 1;
    // Where the place lies before a text block and not in it, one step further enters it; the
    // bound keeps that step inside the document.
    const from = place.parent.isTextblock ? place.start() : Math.min(place.pos + 1, state.doc.content.size);
    const end = state.doc.resolve(from);
    this.row = { from, to: depth > 0 && end.parent.isTextblock ? end.end() : from };
    button.style.top = `${block.offsetTop}px`;
    button.style.height = `min(${block.offsetHeight}px, 1.6em)`;
  }

  private open(): void {
    const { editor, row } = this;
    if (!row) return;
    const selected = readSelectedRows(editor.state);
    // Ends that only touch do not count: for a row from 10 to 20, a selection from 5 to 10 is
    // ignored, while one from 15 to 30 is taken instead of the row.
    const isWithin = selected !== undefined && selected.from < row.to && selected.to > row.from;
    openBlockTypeMenu(this.button, editor, isWithin ? selected : row);
  }
}
