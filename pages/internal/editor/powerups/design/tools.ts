/*
 * Supplies the toolbar, the tools for a selection, the properties, the menus and the handling of
 * pasted content for a design, reading page, stage and selection from the design whenever it is
 * asked. Texts, shapes, lines and new tables go through one private method that adds them, selects
 * or opens them, and notes a text that was just begun. The next press uses up that note and may
 * move the text to where it lands. Pasted cells first try to fill the selected chart or table; a
 * new table waits for its fonts, and looks up the page again afterwards.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { Point } from '#common/utils/geometry.ts';
import { commandItem } from '#common/widgets/command.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type MenuItem, menuButton } from '#common/widgets/menu.ts';
import {
  connectEnds,
  type DesignDocument,
  type DesignElement,
  type DesignPage,
  type designChanges,
  type ElementOf,
  pageRoom,
} from '#contract/powerups/design.ts';
import { startMarking } from '#stage/marking.ts';
import type { Press } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import { isTabular } from '../spreadsheet/delimited.ts';
import type { Filling, OwnPanel } from '../stage/StageWindow.ts';
import { newLine, newShape, newText, nextRole, pastedTable, pastedText, refilled, type TextRole } from './adding.ts';
import type { Design } from './Design.ts';
import { fontSpecs, whenFonts } from './drawing/text/fonts.ts';
import { boxOfElement, freePoint } from './free-point.ts';
import { designLookCommands } from './look-commands.ts';
import { DesignProperties, foldsOf } from './properties/DesignProperties.ts';
import { readDataRows, withFigures } from './properties/data.ts';
import { ThemesPanel } from './themes/ThemesPanel.ts';

/** What other copies are in the clipboard: components, and things of other drawings. */
const copiesOfOthers = /^(?:<\w+copy\b|quazel-[a-z]+:)/;

/** In milliseconds, until cells are pasted without their letters. */
const fontPatience = 1500;

/** What a design brings into the parts around its stage. */
export class DesignTools implements Filling {
  readonly label: string = 'Design tools';
  private readonly shown: DesignProperties;
  private readonly themes: ThemesPanel;
  /** The last text that was added, until the next press. */
  private begun: { readonly id: string; readonly text: string } | undefined;

  constructor(private readonly design: Design) {
    this.shown = new DesignProperties(design);
    this.themes = new ThemesPanel(design, foldsOf(design));
  }

  /**
   * Undefined as long as the design has no stage, so callers have to allow for that.
   */
  protected get stage(): Stage<DesignDocument> | undefined {
    return this.design.stage;
  }

  tools(): unknown {
    const { page, pictures } = this.design;
    if (!page) return nothing;
    // The shortcut is shown beside the one role that `addText` would add now, so both have to ask
    // `nextRole` about the same page.
    const next = nextRole(page);
    const text = (label: string, role: TextRole) => ({
      label,
      ...(role === next && { shortcut: 'T' }),
      // The second argument opens the new text for writing at once; shapes and lines are added
      // without it.
      run: () => this.add(newText(page, role), true),
    });
    const shape = (label: string, kind: string) => ({ label, run: () => this.add(newShape(page, kind)) });
    return [
      menuButton('Text', 'letter-t', () => [text('Heading', 'heading'), text('Subheading', 'subheading'), text('Body text', 'body')]),
      toolButton('Picture', 'photo', () => void pictures.pick()),
      menuButton('Shape', 'shape', () => [
        shape('Rectangle', 'rect'),
        shape('Ellipse', 'ellipse'),
        shape('Triangle', 'triangle'),
        shape('Arrow', 'arrow'),
        'line',
        { label: 'Line', run: () => this.add(newLine(page)) },
        { label: 'Line with an arrow', run: () => this.add(newLine(page, 'arrow')) },
      ]),
      toolButton('Background', 'background', () => this.showBackground()),
      html`<i class="qz-split"></i>`,
      this.pages(),
      html`<i class="qz-split"></i>`,
    ];
  }

  addText(): void {
    const { page } = this.design;
    if (page) this.add(newText(page, nextRole(page)), true);
  }

  /** A text that was just begun goes where the user presses next, whatever lies there, as those of other pages do. */
  pressBeside(event: PointerEvent, at: Point, stage: Stage<DesignDocument>, written?: string): Press | undefined {
    // Forgotten before anything is checked, so that whatever this press turns out to be, a later
    // one can't move the text any more.
    const { begun } = this;
    this.begun = undefined;
    const text = this.design.page?.els.find(({ id }) => id === written);
    // All three must hold: what is being written is a text, it is the one added last, and its
    // words are still those it came with. Once other words are in it, a press beside it no longer
    // moves it.
    const isNew = text?.type === 'text' && text.id === begun?.id && text.text === begun.text;
    if (!isNew || stage.scene.pick(at, 0).some(({ id }) => id === written)) return undefined;
    const { id, h } = text;
    // Dragging still marks an area as usual; it takes a plain click to move the text.
    return {
      start: () => startMarking(stage, event, false),
      click() {
        // The text starts at the pointer and has its middle at the pointer's height: a press at
        // 100, 72 puts a text that is 40 high at x 100, y 52. It is aligned left, so that its
        // letters begin where the press was, too.
        const place = { x: Math.round(at.x), y: Math.round(at.y - h / 2), align: 'left' };
        stage.change<typeof designChanges, 'applyProps'>('applyProps', { els: [{ id, ...place }] });
        stage.selection.select([id]);
        // Comes last, so that the words are opened at the place the text has been moved to.
        stage.writing.startNew(id);
      },
    };
  }

  selectionTools(): unknown[] {
    const { design, stage } = this;
    // The defaults let the rest run without a stage, as if nothing were selected.
    const { ids = [], parts = [] } = stage?.selection ?? {};
    const ends = design.page && connectEnds(design.page.els, ids);
    const pictures = this.selected.filter((element): element is ElementOf<'image'> => element.type === 'image');
    // Taking two out is enough to tell a single element from several: it is alone if there is no
    // second one.
    const [only, other] = this.selected;
    return [
      only?.type === 'text' && !other ? toolButton('Edit text', 'cursor-text', () => stage?.open(only.id)) : nothing,
      pictures.length > 0 && pictures.length === parts.length ? this.pictureTools(pictures) : nothing,
      toolButton('Themes', 'palette', () => this.themes.toggle()),
      ends ? toolButton('Connect', 'route', () => this.connect(ids)) : nothing,
    ];
  }

  panel(): OwnPanel | undefined {
    return this.themes.panel();
  }

  readonly placesItself = true;

  properties(): unknown {
    return this.shown.draw();
  }

  propertiesTools(): unknown {
    return this.shown.tool();
  }

  propertiesTitle(): readonly [string, string] {
    return this.shown.title;
  }

  menuItems(): MenuItem[] {
    const { stage } = this;
    const { copyStyles, pasteStyles } = designLookCommands;
    // With a selection the menu is about its look; without one, or before there is a stage, it is
    // about the page.
    if (stage && this.selected.length > 0) return [copyStyles, pasteStyles].map((command) => commandItem(command, stage));
    return [...this.pageItems(), 'line', { label: 'Rename', run: () => this.design.titleBar.editTitle() }];
  }

  /** Words and pictures that were copied elsewhere. */
  paste(data: DataTransfer | null): boolean {
    const { page, pictures } = this.design;
    // A missing clipboard counts as empty text, and so does one that holds nothing but white
    // space, which lets its pictures have their turn below.
    const text = data?.getData('text/plain').trim() ?? '';
    const files = [...(data?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    if (!page || copiesOfOthers.test(text)) return true;
    // Cells are text as well, so they have to be tested for first. Pictures come last: if there
    // are words beside them, the words are taken.
    if (isTabular(text)) this.pasteCells(page, text);
    else if (text) this.add(this.atFreePlace(pastedText(page, text)));
    else if (files.length > 0) void pictures.paste(files);
    // Also reached when there was nothing to add.
    return true;
  }

  /** A chart that is selected takes them, or a table that has the words of a sample or the same head; else they become a table. */
  private pasteCells(page: DesignPage, text: string): void {
    // With two or more elements selected none of them is filled, and the cells become a new table.
    // The same happens if the chart or table can't take them and gives back nothing.
    const [only, other] = this.selected;
    const taken = other
      ? undefined
      : only?.type === 'chart'
        ? withFigures(text, only)
        : only?.type === 'table'
          ? refilled(only, page, readDataRows(text))
          : undefined;
    if (only && taken) this.stage?.change<typeof designChanges, 'applyProps'>('applyProps', { els: [{ id: only.id, ...taken }] });
    else void this.addCells(readDataRows(text), page);
  }

  /** The columns are as wide as their words, whose letters may still be on their way. */
  private async addCells(rows: ReturnType<typeof readDataRows>, page: DesignPage): Promise<void> {
    // This table is built just to learn which fonts it needs, and is then dropped. After the wait,
    // or when patience runs out, it is built anew, so that its columns are measured with the
    // letters that are there by then.
    await whenFonts(fontSpecs({ els: [pastedTable(page, rows)] }), fontPatience);
    // The user may have changed the page or gone to another one during the wait, so the current
    // page is asked for again; the earlier one serves if there is none.
    this.add(this.atFreePlace(pastedTable(this.design.page ?? page, rows)));
  }

  private atFreePlace(element: DesignElement): DesignElement {
    const { page, partInSight } = this.design;
    if (!page) return element;
    const { x, y } = freePoint(page, boxOfElement(element), partInSight);
    // The free point is the middle of the element, while elements are placed by their top left
    // corner. For a point at 400, 320, a table of 300 by 80 goes to 250, 280.
    return { ...element, x: Math.round(x - element.w / 2), y: Math.round(y - element.h / 2) };
  }

  /** Adds an element on top of all, or of the open group, and selects it. */
  private add(element: DesignElement, isWritten = false): void {
    const { stage, design } = this;
    if (!stage) return;
    const [id] = design.addElements([element]);
    // Adding anything but a text clears the note, as does an addition that gives back no id. The
    // words are kept along with the id so that a press can tell whether they have been changed.
    this.begun = id !== undefined && element.type === 'text' ? { id, text: element.text } : undefined;
    if (isWritten && id) stage.writing.startNew(id);
    else stage.focus();
  }

  protected get selected(): readonly DesignElement[] {
    return this.design.selected;
  }

  private pictureTools(pictures: readonly ElementOf<'image'>[]): unknown {
    const { design, stage } = this;
    const ids = pictures.map(({ id }) => id);
    const [only, other] = pictures;
    const hasPicture = pictures.some(({ src }) => src);
    // Compared with undefined, as a zoom or an offset of 0 is a setting too and can be reset.
    const isCropped = pictures.some(({ zoom, ox, oy }) => zoom !== undefined || ox !== undefined || oy !== undefined);
    // Replacing, resetting and taking out work on all the selected pictures, while cropping needs
    // a single one that has a source and isn't fitted whole into its box.
    return [
      toolButton(hasPicture ? 'Replace picture' : 'Choose a picture', 'photo-edit', () => void design.pictures.pick(ids)),
      only?.src && !other && only.fit !== 'contain' ? toolButton('Crop', 'crop', () => stage?.open(only.id)) : nothing,
      isCropped ? toolButton('Reset the crop', 'arrow-back-up', () => design.change('resetCrop', { ids })) : nothing,
      hasPicture ? toolButton('Take the picture out', 'photo-off', () => design.change('clearPicture', { ids })) : nothing,
    ];
  }

  /** Shows the background in the properties of the page, which the next press closes. */
  private showBackground(): void {
    const { stage } = this;
    // With nothing selected the properties are already those of the page, so the button opens and
    // closes them. Otherwise the selection is cleared first, and they are shown in any case.
    if (stage?.selection.ids.length === 0) stage.toggleProperties();
    else {
      stage?.selection.select([]);
      stage?.showProperties();
    }
  }

  private connect(ids: readonly string[]): void {
    // Gives back the id of the new line, which is then selected in place of the elements it joins;
    // without one the selection stays.
    const line = this.stage?.change<typeof designChanges, 'connect'>('connect', { ids });
    if (line) this.stage?.selection.select([line]);
  }

  /** Leads to the other pages. */
  protected pages(): unknown {
    const { design } = this;
    const { document, page: shown } = design;
    if (!document || !shown) return nothing;
    const tab = ({ id }: { id: string }, index: number) =>
      html`<button role="tab" aria-selected=${id === shown.id} aria-label=${`Page ${index + 1}`} @click=${() => design.goPage(id)}>${index + 1}</button>`;
    return html`<div class="qz-seg design-pages" role="tablist" aria-label="Pages">${document.pages.map(tab)}</div>
      <button class="qz-tool" aria-label="Add page" ?disabled=${!pageRoom(document)} @click=${() => design.addPage()}>${icon('plus')}</button>
      ${menuButton('Page', 'dots', () => this.pageItems())}`;
  }

  /**
   * Shared by the button beside the page tabs and the menu that opens with nothing selected. A
   * copy needs room for one more page, and the last page that is left can't be deleted.
   */
  protected pageItems(): MenuItem[] {
    const { design } = this;
    const { document } = design;
    if (!document) return [];
    return [
      { label: 'Duplicate page', disabled: !pageRoom(document), run: () => design.addPage(true) },
      { label: 'Delete page', danger: true, disabled: document.pages.length < 2, run: () => design.deletePage() },
    ];
  }
}
