/*
 * Draws a revision in a dialog, scaled to the room there is, and can lay another revision or the
 * current page faded below it. Opening copies and draws the pages first, then shows the dialog;
 * the bar and the body are drawn anew from the fields whenever something changes. Sheets are drawn
 * and removed in turns, so leaving waits until they are gone before the dialog closes and an
 * action starts.
 */
import { html, nothing } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { styleMap } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import type { Box } from '#common/utils/geometry.ts';
import { holdKeysFor } from '#common/utils/keys.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { choice } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { readVersion } from '../../canvas/project/versions.ts';
import { contentBox } from '../../canvas/view/canvas.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { formOf, writeAhead } from '../../model/saved/written-page.ts';
import { drawSheets, takeSheetsAway } from './draw-sheets.ts';
import type { RevisionController } from './RevisionController.ts';
import { revisionLabel, timeOf, titleOf } from './revision-label.ts';
import { stepBack } from './stepping-back.ts';

const zooms = { fit: 'Whole page', full: 'Full size' };
const margin = 32;

/** A page as it shows here. */
interface Sheets {
  readonly page: QZ_Page;
  readonly element: HTMLElement;
}

/** A preview of a revision over the whole window, to look at and to compare with another. */
export class RevisionPreview {
  private shown: Sheets = { page: new QZ_Page(), element: document.createElement('div') };
  private masters: Sheets[] = [];
  private isComparing = false;
  private isLeft = false;
  /** What lies faded below: another revision, or the page as it is now. */
  private compared: { readonly source: QZ_Revision | 'now'; sheets?: Sheets | undefined } | undefined;
  private zoom: keyof typeof zooms = 'fit';
  private room = { width: innerWidth, height: innerHeight };
  private redraw = () => {};
  /**
   * Measures the stage, so the scale follows the window and the side list. Until the first
   * measurement the size of the window serves.
   */
  private readonly roomObserver = new ResizeObserver(([entry]) => {
    this.room = entry?.contentRect ?? this.room;
    this.redraw();
  });
  /**
   * Kept as a field so that lit gets the same function at each draw and calls it only when the
   * element comes or goes; it goes with undefined.
   */
  private readonly measure = (element?: Element) => element && this.roomObserver.observe(element);

  constructor(
    private readonly revisions: RevisionController,
    private readonly revision: QZ_Revision,
  ) {}

  async open(page: QZ_Page): Promise<void> {
    const { editor } = this.revisions;
    // The page has just been read.
    await giveWay();
    // With loaded pages A, B, C this gives copies of C and B: the first is left out, and the last
    // comes first in the document. The slice is a new array, so reversing it leaves loadedPages in
    // order.
    this.masters = await Promise.all(editor.loadedPages.slice(1).reverse().map(copyOf));
    editor.addFonts(page);
    const mayLeave = () => this.leave().then(() => true);
    this.shown = drawn(page);
    // Its first sheet has just been laid out.
    await giveWay();
    const comeBack = stepBack();
    try {
      await openDialog({ title: 'Revision Preview', bar: (dialog) => this.bar(dialog), body: () => this.body(), mayLeave });
    } finally {
      void comeBack();
    }
    // After leave this clears a second time, which also takes what a comparison has put there
    // meanwhile.
    await this.clear();
    this.roomObserver.disconnect();
  }

  /** The dialog closes once all is cleared away. What is pressed until then is for the page. */
  private leave(): Promise<void> {
    this.isLeft = true;
    return holdKeysFor(this.clear());
  }

  private async clear(): Promise<void> {
    const { compared, shown, masters } = this;
    // A comparison still loading finds that it is no longer the current one and drops its result.
    this.compared = undefined;
    for (const sheets of [compared?.sheets, shown, ...masters]) {
      // The page goes before its sheets, because drawing goes on in turns until the page is
      // removed.
      sheets?.page.remove();
      if (sheets) await takeSheetsAway(sheets.element);
    }
  }

  private bar(dialog: Dialog<void>): unknown {
    const { revisions, revision } = this;
    // The observer and the comparison have no dialog at hand; from the first draw of the bar on
    // they redraw through this.
    this.redraw = () => dialog.redraw();
    const leaveTo = (action: () => Promise<void>) => async () => {
      // A double click would do it twice.
      if (this.isLeft) return;
      await this.leave();
      dialog.close();
      // The actions take no argument, so this revision is selected before they run.
      revisions.selectedRevision = revision;
      void action();
    };
    const compare = () => {
      // Entering and leaving both start from nothing compared, so an old choice does not come
      // back.
      this.isComparing = !this.isComparing;
      void this.compare(undefined);
    };
    const setZoom = (zoom: keyof typeof zooms) => {
      this.zoom = zoom;
      this.redraw();
    };
    const editing = html`<button class="qz-btn" ?hidden=${!revisions.canAddPages} @click=${leaveTo(() => revisions.saveRevisionAsPage())}>Save as new page</button>
      <button class="qz-btn is-main" @click=${leaveTo(() => revisions.restoreRevision())}>Restore</button>`;
    return html`<span class="qz-quiet qz-clip qz-grow">${revisions.listedPage?.pageName} · ${titleOf(revision)} · ${timeOf(revision)}</span>
      ${choice('Zoom', { value: this.zoom, write: setZoom }, zooms)}
      <button class="qz-btn" title="Compare revisions" @click=${compare}>${icon('layers-difference')}${this.isComparing ? 'Exit compare' : 'Compare'}</button>
      ${revisions.editor.isEditing ? editing : nothing}`;
  }

  private body(): unknown {
    const { shown, room } = this;
    const below = this.compared?.sheets;
    const { x, y, width, height } = this.boxOf([...this.masters, shown, ...(below ? [below] : [])].map(({ page }) => page));
    // In a room of 1064 by 864, a page of 2000 by 1000 gives 1000 / 2000 = 0.5 and 800 / 1000 =
    // 0.8, so 0.5 is used. The 1 keeps a small page from being enlarged.
    const scale = this.zoom === 'fit' ? Math.min(1, (room.width - 2 * margin) / width, (room.height - 2 * margin) / height) : 1;
    const background = shown.page.overrideBackground ? shown.page.backgroundColor : qz_main.gridController?.backgroundColor;
    const paper = { width: `${width * scale}px`, height: `${height * scale}px`, margin: 'auto', backgroundColor: background };
    // What lies beyond its element would be painted again with each frame.
    const [right, bottom] = [Math.max(0, x + width), Math.max(0, y + height)];
    // The box may begin left of or above zero: with x = -64 and a scale of 0.5 the content moves
    // 32px to the right. The translation is not scaled by the scale property beside it, so it is
    // multiplied here.
    const content = { width: `${right}px`, height: `${bottom}px`, scale, translate: `${-x * scale}px ${-y * scale}px` };
    return html`${this.isComparing ? this.choices() : nothing}
      <div class="qz-well is-canvas revision-stage" tabindex="0" autofocus role="img" aria-label=${titleOf(this.revision)} ${ref(this.measure)}>
        <div data-theme="light" style=${styleMap(paper)}>
          <div class="editor-pages" inert style=${styleMap(content)}>
            ${this.masters.map(({ element }) => element)}
            <div class="revision-faded">${below?.element}</div>
            ${shown.element}
          </div>
        </div>
      </div>`;
  }

  private choices(): unknown {
    const row = (source: QZ_Revision | 'now', label: unknown) =>
      html`<li><button class="qz-entry" aria-pressed=${source === this.compared?.source} @click=${() => this.compare(source)}>${label}</button></li>`;
    const others = this.revisions.revisionCollection.filter(({ id }) => id !== this.revision.id);
    return html`<aside class="qz-side">
      <h3 class="qz-side-head qz-heading">Select revision to compare</h3>
      <ul class="qz-scroll revision-list">
        ${row('now', html`${icon('file')}<b>The page as it is now</b>`)}${others.map((other) => row(other, revisionLabel(other)))}
      </ul>
      <p class="qz-quiet revision-note">Note: The selected revision will be appear faded below the current revision</p>
    </aside>`;
  }

  private async compare(source: QZ_Revision | 'now' | undefined): Promise<void> {
    const { revisions } = this;
    // A new object for each call, even for the same source, marks which call is the latest.
    const compared: typeof this.compared = source && { source };
    this.compared?.sheets?.page.remove();
    this.compared = compared;
    // Shows the choice as pressed at once; the sheets follow with the second redraw.
    this.redraw();
    const { page: open } = revisions.editor;
    const page = source && source !== 'now' ? await revisions.load(source) : undefined;
    // The open page is copied, since drawing it here would change the ids of its components.
    const below = page ? drawn(page) : source && open ? await copyOf(open) : undefined;
    // The user may have chosen another one meanwhile, or closed the window.
    if (compared && this.compared === compared) compared.sheets = below;
    else below?.page.remove();
    this.redraw();
  }

  /** The page, if it has a size; otherwise all that shows, with some room around it. */
  private boxOf(pages: QZ_Page[]): Box {
    const { sizeType, origWidth, origHeight } = sizeSettingsOf(this.shown.page, this.revisions.editor.projectObj);
    const isFixed = sizeType !== 'sizeless';
    const boxes = pages.filter(({ childComponents }) => childComponents.size() > 0).map(contentBox);
    // A sizeless page without content gets 640 by 400; with no box at all, Math.min would give
    // Infinity.
    if (isFixed || boxes.length === 0) boxes.push({ x: 0, y: 0, width: isFixed ? origWidth : 640, height: isFixed ? origHeight : 400 });
    const room = isFixed ? 0 : 2 * margin;
    const [x, y] = [Math.min(...boxes.map((box) => box.x)) - room, Math.min(...boxes.map((box) => box.y)) - room];
    const [right, bottom] = [Math.max(...boxes.map((box) => box.x + box.width)), Math.max(...boxes.map((box) => box.y + box.height))];
    // Sizeless content at 10, 20 of 100 by 50 gives x = -54, y = -44, and 228 by 178: 64 more on
    // each side.
    return { x, y, width: right + room - x, height: bottom + room - y };
  }
}

/** A page of the project goes on meanwhile: of that a copy shows. */
async function copyOf(source: QZ_Page): Promise<Sheets> {
  // Awaited first, so that the form is taken from the source only once this is done.
  await writeAhead(source);
  return drawn(await readVersion(formOf(source), source.eid));
}

/** Its components have the ids of those on the canvas, and what they draw may refer to itself by them. */
function drawn(page: QZ_Page): Sheets {
  const id = crypto.randomUUID();
  // Changes the page in place and must come before drawing, so only a page that belongs to the
  // preview may be passed in.
  for (const [index, component] of page.childComponents.data.entries()) component.eid = `${id}-${index}`;
  return { page, element: drawSheets(page) };
}
