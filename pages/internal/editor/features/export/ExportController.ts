/*
 * Offers the exports in a menu and runs the dialog that leads through them. The mixed-in
 * operations and ExportState form one object, so listing, drawing and downloading hand data to
 * each other through its fields. A chosen format is stored and the listing started before open()
 * shows the first screen; from then on show() changes the screen, and body and footer are built
 * from that state. The menu, the dialog and the Figma methods ask mayExport() first, while open()
 * itself does not.
 */
import './export.css';
import { openDialog } from '#common/widgets/dialog.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { withOperations } from '#common/with-operations.ts';
import { prepareDrawing } from '../../canvas/sheets/draw-sheet.ts';
import { mayExport } from '../../model/may-export.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { downloadingOperations } from './downloading.ts';
import { ExportState, type Screen } from './ExportState.ts';
import { type ExportType, exportTypes, formats } from './formats/formats.ts';
import { jobOperations } from './jobs.ts';
import { exportListingOperations } from './listing.ts';
import { screenBody, screenFooter } from './screens.ts';
import { selectionExportOperations } from './selection.ts';

/** The export menu, and the dialog in which pages are chosen, drawn and downloaded. */
export class ExportController extends withOperations(
  ExportState,
  downloadingOperations,
  jobOperations,
  exportListingOperations,
  selectionExportOperations,
) {
  /** Tells the user when not. */
  mayExport(): boolean {
    return mayExport(this.editor.projectObj);
  }

  openExportMenu(button: HTMLElement): void {
    if (this.mayExport()) openMenu(button, this.menuItems);
  }

  get menuItems(): MenuItem[] {
    const { editor } = this;
    const specs = editor.modes.find(({ id }) => id === 'qzNavSpecsBtn');
    const item = (type: ExportType): MenuItem => ({
      label: `${formats[type].label}…`,
      icon: formats[type].icon,
      run: () => this.openExportDialog(type),
    });
    const hasSelection = editor.componentSelect.length > 0;
    // Under IDEAMODE only formats with a boardNote remain. The first type left goes above the
    // selection entry and the others below the line, so the order of exportTypes shapes the menu.
    const [pictures, ...files] = exportTypes.filter((type) => !qz_main.IDEAMODE || formats[type].boardNote).map(item);
    return [
      pictures,
      editor.isEditing && {
        label: this.ownDialog ? 'Selection…' : 'Selection as image…',
        icon: 'crop',
        disabled: !hasSelection,
        run: () => this.exportSelection(),
      },
      'line',
      ...files,
      'line',
      !qz_main.FILEMODE && {
        label: qz_main.IDEAMODE ? 'Editable board file' : 'Editable project file',
        icon: 'file-export',
        disabled: qz_main.OFFLINE ?? false,
        run: () => this.exportProject(),
      },
      !qz_main.IDEAMODE && {
        label: hasSelection ? 'Selection to Figma…' : 'Page to Figma…',
        icon: 'brand-figma',
        run: () => this.exportToFigma(),
      },
      specs && !editor.SPECMODE && { label: 'Specs for developers', icon: specs.icon, run: () => editor.switchMode(specs) },
    ];
  }

  openExportDialog(type: ExportType): void {
    // `dialog` is set while an export dialog is open, so a second call does not start another
    // listing under it.
    if (this.dialog || !this.mayExport()) return;
    this.exportType = type;
    this.startListing();
    prepareDrawing(this.editor);
    void this.open(formats[type].title, { name: 'add' }, 640);
  }

  async exportToFigma(): Promise<void> {
    const { editor } = this;
    if (!this.mayExport()) return;
    const exporter = new (await import('./figma/QZ_FigmaExporter.ts')).QZ_FigmaExporter(editor);
    if (editor.componentSelect.length > 0) exporter.exportSelectedToFigma();
    else exporter.exportPageToFigma();
  }

  /** A component as Figma takes it, with its pictures, and how many of these have not come. Nothing for whom the owner lets export nothing. */
  async figmaTextOf(component: QZ_Component, isSVG = false): Promise<{ readonly text: string; readonly missing: number } | undefined> {
    if (!this.mayExport()) return undefined;
    const [{ convert }, { embedImages }, { svgOf }] = await Promise.all([
      import('./figma/converters.ts'),
      import('./figma/embed-images.ts'),
      import('./figma/svg.ts'),
    ]);
    // The copy is moved to the origin: a component at 300, 120 arrives at 0, 0, whatever its place
    // on the page.
    const node = { ...convert(component), x: 0, y: 0 };
    // Has to finish before the node is turned into text, since the pictures are put into the node
    // itself.
    const missing = await embedImages(node);
    return { text: isSVG ? svgOf(node) : JSON.stringify(node), missing };
  }

  /** Ends when the dialog has gone, and its job with it. With `isOver` it lies over another one. */
  async open(title: string, screen: Screen, width = 480, isOver = false): Promise<void> {
    this.editor.stopEditingText();
    this.show(screen);
    await openDialog({
      title,
      width,
      isQuestion: isOver,
      body: (dialog) => {
        // Kept from the first drawing on, so that show() can redraw the dialog when the screen
        // changes.
        this.dialog = dialog;
        return screenBody(this);
      },
      footer: () => screenFooter(this),
    });
    // Cleared before the last show(), which would otherwise redraw a dialog that has gone. That
    // call also releases the preview address if the download screen was open, and lets the next
    // dialog begin with the list.
    this.dialog = undefined;
    // Reached however the dialog was closed, so a job that is still drawing gets its abort signal.
    this.running?.abort();
    this.show({ name: 'add' });
  }
}

declare global {
  interface QZ_Main {
    exportController?: ExportController;
  }
}
