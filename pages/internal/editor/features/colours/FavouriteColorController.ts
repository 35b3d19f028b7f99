/*
 * Reads and writes the favourite colours of a project and draws the dialog in which they are
 * renamed, reordered and deleted. The list is not kept in memory: the getter parses the project
 * section anew, and a change builds a new list and assigns it whole. That assignment stores the
 * XML, refreshes the palette of the colour pickers and redraws the dialog. The controller itself
 * remembers just the dialog and which title is being edited.
 */
import { inNextFrame } from '#common/utils/next-frame.ts';
import './colours.css';
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { closeDialogs, type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { favouriteColors } from '#common/widgets/fields/color-picker.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { inlineStyle } from '../../components/base/properties.ts';
import { parseMarkup, writeAttributes } from '../../model/saved/markup.ts';

export interface QZ_FavouriteColor {
  readonly id: string;
  readonly code: string;
  readonly title: string;
  /**
   * The getter does not sort by this number; the order shown is that of the elements in the XML.
   */
  readonly sort: number;
}

const section = 'favourite-colors';

/** Keeps the favourite colours, whose one place is their section of the project XML, and shows the dialog that manages them. */
export class FavouriteColorController {
  /** The colour whose title is being edited. */
  private selectedColorId = '';
  private dialog: Dialog<void> | undefined;

  constructor(private readonly editor: EditorController) {}

  get favouriteColors(): QZ_FavouriteColor[] {
    return Array.from(parseMarkup(this.editor.projectSections.get(section) ?? '').querySelectorAll('color'), (element) => {
      const [id = '', code = '', title = '', sort] = ['id', 'hexcode', 'title', 'sortorder'].map(
        (name) => element.getAttribute(name) ?? '',
      );
      // A missing or unreadable number becomes 0, so `NaN` never reaches the calculation of the
      // next one.
      return { id, code, title, sort: Number(sort) || 0 };
    });
  }

  set favouriteColors(colors: readonly QZ_FavouriteColor[]) {
    const elements = colors.map(
      ({ id, code, title, sort }) => `<color${writeAttributes({ id, hexcode: code, title, sortorder: sort })}></color>`,
    );
    this.editor.changeSection(section, `<${section}>${elements.join('')}</${section}>`);
    this.assignFavouriteColorPalette();
  }

  assignFavouriteColorPalette(): void {
    // Codes that CSS does not accept as colours are kept from the pickers, yet they stay in the
    // project and in the dialog, where they can be deleted.
    favouriteColors.colors = this.favouriteColors.map(({ code }) => code).filter((code) => CSS.supports('color', code));
    this.dialog?.redraw();
  }

  addFavColorHandler(code: string): void {
    const colors = this.favouriteColors;
    // Codes are compared as exact text, so `#FFF` and `#ffffff` count as two colours.
    if (colors.some((color) => color.code === code)) {
      display_ActionIndicator('Selected color already exists');
      return;
    }
    // The -1 makes the first colour of an empty list start at 0. With 0, 4 and 5 taken, the next
    // gets 6.
    const sort = Math.max(-1, ...colors.map((color) => color.sort)) + 1;
    this.favouriteColors = [...colors, { id: `favc${guidGenerator()}`, code, title: code, sort }];
    display_ActionIndicator('Selected color added to favourite list in your project.');
  }

  async manageFavColorHandler(): Promise<void> {
    closePopovers();
    closeDialogs();
    // Clears an edit that was left open when the dialog was last closed.
    this.selectedColorId = '';
    await openDialog({ title: 'Favourite colours', width: 400, body: (dialog) => this.list(dialog) });
  }

  private list(dialog: Dialog<void>): TemplateResult {
    this.dialog = dialog;
    const colors = this.favouriteColors;
    if (colors.length === 0)
      return emptyState('No favourite colours', { icon: 'palette', text: 'Press “Add” in any colour picker to keep its colour.' });
    // `to` is the place in the list without the moved colour. Moving A from 0 to 1 in A, B, C
    // first leaves B, C and then gives B, A, C, numbered 1 to 3.
    const reorder = (from: number, to: number) => {
      const others = colors.toSpliced(from, 1);
      this.favouriteColors = others
        .toSpliced(to, 0, ...colors.slice(from, from + 1))
        .map((color, index) => ({ ...color, sort: index + 1 }));
    };
    const rows = repeat(
      colors,
      ({ id }) => id,
      (color) => this.row(color),
    );
    return html`<ul class="favourite-colours" ${sortable(reorder, { handle: '.qz-grip' })}>${rows}</ul>`;
  }

  private row({ id, code, title }: QZ_FavouriteColor): TemplateResult {
    const remove = () => {
      this.favouriteColors = this.favouriteColors.filter((color) => color.id !== id);
    };
    // A new favourite has its code as its title, so the code is shown a second time only after a
    // rename.
    const shown = html`<span class="qz-grow qz-clip">${title}</span>${title === code ? nothing : html`<span class="qz-quiet">${code}</span>`}
      ${toolButton(`Rename ${title}`, 'pencil', () => this.editTitle(id))}${toolButton(`Delete ${title}`, 'trash', remove)}`;
    return html`<li class="qz-line" id="qzFavColorItem_${id}">
      <span class="qz-grip">${icon('grip-vertical')}</span><i class="qz-swatch" style=${inlineStyle({ '--color': code })}></i>
      ${id === this.selectedColorId ? this.titleEditor(title) : shown}
    </li>`;
  }

  private titleEditor(title: string): TemplateResult {
    const save = (event: SubmitEvent) => {
      // Submitting the form would otherwise load a new page.
      event.preventDefault();
      this.updateColorTitle((event.currentTarget as Element).querySelector('input')?.value.trim() ?? '');
    };
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      this.editTitle('');
    };
    return html`<form class="qz-line qz-grow" @submit=${save} @keydown=${leave}>
      <span class="qz-field qz-grow"><input aria-label="Title" value=${title} /></span><button class="qz-btn is-main">Save</button>
    </form>`;
  }

  /** The focus goes into the editor, and from there back to its row. */
  private editTitle(id: string): void {
    // The row is looked up before the selection changes, because an empty `id` means leaving the
    // editor, and the old selection is then the only trace of the row. Rows are keyed by id, so
    // the element outlives the redraw.
    const row = document.getElementById(`qzFavColorItem_${id || this.selectedColorId}`);
    this.selectedColorId = id;
    this.dialog?.redraw();
    // Waits a frame so that the redrawn row is there. The first match is the title input on
    // entering and the rename button on leaving.
    inNextFrame(() => {
      row?.querySelector<HTMLElement>('input, button')?.focus();
      row?.querySelector('input')?.select();
    });
  }

  private updateColorTitle(title: string): void {
    // The editor stays open after an empty title, so the user can go on typing.
    if (!title) return void alert('Color Title should not be empty');
    // The selected id must still be set here; `editTitle` clears it afterwards.
    this.favouriteColors = this.favouriteColors.map((color) => (color.id === this.selectedColorId ? { ...color, title } : color));
    this.editTitle('');
  }
}

declare global {
  interface QZ_Main {
    favouriteColorController?: FavouriteColorController;
  }
}
