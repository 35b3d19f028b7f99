/*
 * Builds the dialog for page settings and passes what is chosen there on to the edit manager or
 * the grid controller. `open` hands the dialog a function that makes both groups of controls from
 * the present state of project and page. The dialog gives its own redraw function in return, which
 * is kept in a field, so that a control can have the groups made anew after it has written. The
 * panel at the right is built elsewhere and shares only the question about other pages.
 */
import { html, nothing } from 'lit';
import { checkBox } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { openSettings, settingsGroup } from '../../window/settings-dialog.ts';
import type { GridController } from '../grid/GridController.ts';
import { colorControls, type PageSizeValues, sizeControls } from './controls.ts';
import { pagePanel } from './page-panel.ts';

const onBoard = html`<p class="qz-quiet">A board has no edge: its size is that of its exported pictures.</p>`;

/** The dialog for the size and the background of pages, `qz_main.pageSetupController`. */
export class PageSetupController {
  /**
   * Does nothing until the dialog hands over its own function in `open`.
   */
  private redraw = () => {};

  constructor(readonly editor: EditorController) {}

  /** The panel at the right while nothing is selected: it is about the page. */
  panel(): unknown {
    return pagePanel(this);
  }

  /** Whether there are other pages, which could have other settings. */
  get hasOtherPages(): boolean {
    // Folders sit in the same list as pages and are not counted: one page beside three folders
    // gives false, two pages give true.
    return QZ_PagePool.getPages().data.filter(({ folder }) => !folder).length > 1;
  }

  /** Whether the user agrees, where other pages change along. */
  async mayResizeAll(): Promise<boolean> {
    const question = 'Note: This will modify size of all pages in this project. Continue? ';
    // With a single page the answer is true at once and no question appears.
    return !this.hasOtherPages || confirm(question, { action: 'Continue' });
  }

  async open(): Promise<void> {
    const { editManager } = this.editor;
    const grids = await this.editor.use('gridController');
    if (!grids || !editManager.page) return;
    const reset = html`<button class="qz-btn is-large is-plain" @click=${() => editManager.resetPageSizeSettings()}>Reset size</button>`;
    // Runs again at each redraw, so the controls read the sizes and colours that hold by then, not
    // those from when the dialog opened.
    const groups = (redraw: () => void) => {
      this.redraw = redraw;
      return [
        settingsGroup('All pages', this.projectControls(grids)),
        settingsGroup('This page', this.pageControls(grids)),
        qz_main.IDEAMODE ? onBoard : nothing,
      ];
    };
    await openSettings('Page size and background', groups, reset);
  }

  private projectControls(grids: GridController): unknown[] {
    const { projectObj, editManager } = this.editor;
    const size = sizeSettingsOf(null, projectObj);
    // Only a change of the size type asks first: going from `phone` to `custom` does, a further
    // width typed while the type is `custom` does not. The redraw also follows a refusal, so that
    // the controls are made from the size that still holds.
    const change = async (next: PageSizeValues) => {
      if (next.sizeType === size.sizeType || (await this.mayResizeAll())) editManager.setProjectSize(next);
      this.redraw();
    };
    const paint = this.shown((color: string) => grids.setBackground(color));
    return [
      sizeControls(this.editor, 'Size of all pages', size, change),
      colorControls('Background of all pages', grids.backgroundColor, paint, grids),
    ];
  }

  private pageControls(grids: GridController): unknown[] {
    const { page, projectObj, editManager } = this.editor;
    if (!page) return [];
    const size = sizeSettingsOf(page, projectObj);
    // Null takes the page's own size away. Ticking the box writes the size that is shown already,
    // so the page starts from what it had.
    const resize = this.shown((next: PageSizeValues | null) => editManager.setPageSize(next));
    const paint = this.shown((color: string | null) => editManager.setPageBackground(color));
    // A page that has no colour yet starts with the background of the project.
    const ownColor = page.backgroundColor || grids.backgroundColor;
    const wide = { width: 'wide' } as const;
    return [
      checkBox('A size of its own', { value: page.overrideSize, write: (isOwn) => resize(isOwn ? size : null) }, wide),
      page.overrideSize ? sizeControls(this.editor, 'Size of this page', size, resize) : nothing,
      checkBox('A background of its own', { value: page.overrideBackground, write: (isOwn) => paint(isOwn ? ownColor : null) }, wide),
      page.overrideBackground ? colorControls('Background of this page', ownColor, paint, grids) : nothing,
    ];
  }

  /**
   * Wraps a write so that the groups are drawn again right after it, as a tick decides whether
   * further controls appear below it. The result of the write is not awaited.
   */
  private shown<Value>(write: (value: Value) => void): (value: Value) => void {
    return (value) => {
      write(value);
      this.redraw();
    };
  }
}

/**
 * Optional, so code that reads the controller from `qz_main` has to cope with its absence.
 */
declare global {
  interface QZ_Main {
    pageSetupController?: PageSetupController;
  }
}
