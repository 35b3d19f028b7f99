/*
 * Puts files and library pictures on a board. Dropped tables become spreadsheets stacked
 * downwards, while other files, and workbooks that cannot be read, go on to the base class. The
 * stacking relies on the selection: belowSelected measures the first selected item to find where
 * the next thing goes, so tables and sheets are placed strictly one after another. The other
 * overrides fit the picture library to the board's top bar and open library pictures in an editor
 * over the board.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { FileKind } from '#common/media/media-file.ts';
import { isLibraryID } from '#common/media/picture-address.ts';
import { boardPictureTypes } from '#common/media/picture-file.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Point } from '#common/utils/geometry.ts';
import { readTextFile } from '#common/utils/read-text-file.ts';
import { notice } from '#common/widgets/notice.ts';
import { imageEditorId } from '#contract/artifact-library.ts';
import { cutText } from '#contract/cut-text.ts';
import { pasteTable, placeSheet, type SheetPlace } from '#editor/canvas/project/paste-table.ts';
import type { QZ_ImageComp } from '#editor/components/pictures/QZ_ImageComp.ts';
import { ImageController } from '#editor/features/images/ImageController.ts';
import type { DropOptions } from '#editor/features/images/placing.ts';
import { outerBox } from '#editor/model/box-around.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/**
 * Goes by the ending of the name alone. An .xls file does not match, so it is handled like any
 * other file.
 */
const isTable = ({ name }: File) => /\.(?:[ct]sv|xls[xm]|ods)$/i.test(name);

/** Makes spreadsheets of a table, one for each sheet that it has. False for a damaged file. */
async function placeTable(editor: BoardController, file: File, at: SheetPlace): Promise<boolean> {
  if (/\.[ct]sv$/i.test(file.name)) await pasteTable(editor, await readTextFile(file), at);
  else {
    const { readWorkbook } = await import('#editor/powerups/spreadsheet/files/read-workbook.ts');
    // A workbook that cannot be read counts as one without sheets, which makes the result false
    // and lets the caller place the file in another way.
    const { sheets, remarks } = await readWorkbook(file).catch(() => ({ sheets: [], remarks: '' }));
    if (sheets.length === 0) return false;
    let next = at;
    for (const sheet of sheets) {
      await placeSheet(editor, sheet, next);
      // Each sheet keeps the first one's x and starts below the item now selected, so placeSheet
      // has to be finished before this is read.
      next = { x: at.x, y: belowSelected(editor, next.y), isBelow: true };
    }
    if (remarks) notice(remarks, { time: 15_000 });
  }
  return true;
}

/** What comes next has room below what has just come. */
function belowSelected({ selectedItems: [item] }: BoardController, otherwise: number): number {
  // Without a selection the caller's y is kept. Otherwise an item at y 200 with a height of 300
  // gives 600, which leaves a gap of 100.
  if (!item) return otherwise;
  const { y, height } = outerBox(item);
  return y + height + 100;
}

/** `qz_main.imageController` of a board: it takes media too, and shows as a tab of the pill's libraries. */
export class BoardImageController extends ImageController {
  /**
   * Only narrows the type. A real field could be initialised after the base constructor and lose
   * the editor set there.
   */
  declare readonly editor: BoardController;
  override readonly kinds: readonly FileKind[] = ['image', 'video', 'audio', 'model', 'pdf'];
  override readonly pictureTypes = boardPictureTypes;
  override readonly words = { entry: 'asset', project: 'project', search: 'files' };
  override readonly sources = {
    here: 'Used Assets',
    globalimage: 'Global Image Manager',
    ai: 'Generate with AI',
    dropbox: 'From DropBox',
    gdrive: 'From Google Drive',
    bing: 'Web image search',
    unsplash: 'Stock photography',
  };
  override readonly dropOffset = 50;

  constructor(editor: BoardController) {
    super(editor);
  }

  /** All of it shows, and what stands around it too. */
  override get roomForPicture(): { readonly width: number; readonly height: number } {
    // Seven tenths of the visible area: 1000 by 600 leaves 700 by 420 for a picture.
    const { width, height } = this.editor.areaAround(0);
    return { width: 0.7 * width, height: 0.7 * height };
  }

  override panelContent(): unknown {
    return this.library((entry) => this.add(entry), false);
  }

  override panelTools(): unknown {
    const { editor } = this;
    // Asking the AI takes the right to edit and to upload, the assistant's feature and the
    // service, which a project file lacks.
    const canAsk = editor.EDITOR && editor.rights.mayUpload && editor.hasFeature('hvoController') && !qz_main.FILEMODE;
    return [
      editor.EDITOR && editor.rights.mayUpload ? this.sourcesButton() : nothing,
      canAsk
        ? html`<button class="qz-tool is-small" aria-label="Generate with AI" @click=${() => this.createWithAI()}>${icon('sparkles')}</button>`
        : nothing,
      this.imageCollection.length > 0
        ? html`<button class="qz-tool is-small" aria-label="Upload files" @click=${() => this.uploadAnd()}>${icon('upload')}</button>`
        : nothing,
    ];
  }

  override async createWithAI(words = ''): Promise<void> {
    // Without words the prompt ends after "of ", ready for the user to go on.
    (await this.editor.use('hvoController'))?.openWithPrompt(`Create image of ${words}`);
  }

  /** A board takes any file: a table becomes a spreadsheet, and what nothing plays a card that offers it. */
  override async handleEditorPageFileDrop(
    files: readonly File[],
    at: Point,
    target: QZ_Component | null = null,
    options: DropOptions = {},
  ): Promise<number> {
    const others = files.filter((file) => !isTable(file));
    let { y } = at;
    for (const table of files.filter(isTable)) {
      // isBelow is false until a table has moved y. Dropped at y 100, a spreadsheet 400 high puts
      // the next table at 600, with isBelow true.
      if (await placeTable(this.editor, table, { x: at.x, y, isBelow: y !== at.y })) y = belowSelected(this.editor, y);
      else others.push(table);
    }
    // Counted after the loop, because failed tables have joined the others by then: of two tables
    // and a picture with one table damaged, one is placed here and two are passed on.
    const placed = files.length - others.length;
    // The rest starts below the spreadsheets. Kinds given in the options replace the default, as
    // they are spread last.
    return placed + (await super.handleEditorPageFileDrop(others, { x: at.x, y }, target, { kinds: ['file'], ...options }));
  }

  override showLibrary(): void {
    void this.editor.use('topbarController').then((bar) => bar?.openLibraryType('images'));
  }

  // A question takes the focus, which closes the tab.
  override async renameImage(image: QZ_Image): Promise<void> {
    await super.renameImage(image);
    this.showLibrary();
  }

  override async delImageHandler(image: QZ_Image): Promise<void> {
    await super.delImageHandler(image);
    this.showLibrary();
  }

  override redraw(): void {
    // The top bar shows the same files, so it has to follow each redraw.
    super.redraw();
    qz_main.topbarController?.assets.redrawFiles();
  }

  /**
   * Opens the editor of library pictures over the board, which writes them back there. Other pictures, and a file of this machine, have the
   * editor of both windows.
   */
  override async openImageEditor(imageID: string, component: QZ_ImageComp | null = null): Promise<void> {
    // The library is loaded only once the cheaper tests have passed; if any of them fails, the
    // base class opens its own editor.
    const library = !qz_main.FILEMODE && isLibraryID(imageID) && (await this.editor.use('artifactLibrary'));
    if (!library) return super.openImageEditor(imageID, component);
    const name = cutText(this.getImageByID('', imageID)?.name ?? '', 60) || 'Picture';
    const picture = { url: `qzlib:${imageID}`, name, solo: true };
    // With a component, the editor learns which one on the board it is editing; without one, the
    // picture counts as an upload.
    const place = component ? { from: 'board', cid: component.cid, edit: true } : { from: 'upload' };
    const options = {
      libId: imageEditorId,
      title: 'Image Editor',
      grants: ['upload', 'create'] as const,
      state: { src: { ...picture, ...place } },
    };
    // Without a component the spread adds nothing, so links and near are left out altogether.
    await library.openOver({ ...options, ...(component && { links: [component], near: component }) });
  }

  /** Into the empty pictures that are selected, or in the middle of the view. */
  private async add(entry: QZ_Image): Promise<void> {
    // If the selection takes the picture, nothing new is placed and the view stays where it is.
    if (this.fillSelected(entry)) return;
    const { editor } = this;
    editor.makeWayForTool();
    const { x, y } = editor.viewCenter;
    const scale = this.scaleOf(entry);
    // Turns the centre into the upper left corner at the scaled size: 800 wide at scale 2 shows as
    // 400, so x moves left by 200.
    const placed = await this.placeEntry(entry, { x: x - entry.width / scale / 2, y: y - entry.height / scale / 2 });
    if (placed) editor.flyToComp(placed);
  }
}
