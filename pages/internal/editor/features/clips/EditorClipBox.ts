/*
 * Ties the clip box to one editor: it names the kind of page and its targets, opens by itself when
 * clips have arrived for the project, and shows what an import has added. The targets and the
 * progress display share one ClipPictures, whose counts drive the display.
 */
import { html, nothing } from 'lit';
import { progressBar } from '#common/widgets/progress.ts';
import { arrivedForBox } from '#subjects/clips/follow-box.ts';
import { QZ_ClipBoxController } from '#subjects/clips/QZ_ClipBoxController.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { ClipPictures } from './ClipPictures.ts';
import { targetsOf } from './targets.ts';

/** The tray of an editor: its clips become content of the open page. */
export class EditorClipBox extends QZ_ClipBoxController {
  private readonly pictures: ClipPictures;

  constructor(private readonly editor: EditorController) {
    // Made before the call of super, which needs it for the targets, while this can only be used
    // afterwards.
    const pictures = new ClipPictures(editor);
    const page = qz_main.IDEAMODE ? 'mindcove' : 'wireframe';
    super({
      page,
      targets: targetsOf(editor, page, pictures),
      boardTitle: () => (editor.EDITOR ? (editor.projectObj?.title ?? '') : undefined),
      redraw: () => editor.redraw(),
    });
    this.pictures = pictures;
  }

  override async check(): Promise<void> {
    await super.check();
    const arrival = this.rows.length > 0 ? arrivedForBox(this.editor.projectObj?.id) : undefined;
    if (!arrival) return;
    if (arrival.clip) return this.openInVideoMaker(arrival.clip);
    // The launcher is drawn first.
    requestAnimationFrame(() => requestAnimationFrame(() => this.open()));
  }

  /** The view then shows all that has come. */
  override async importSelected(rows = this.selectedRows): Promise<void> {
    const { page } = this.editor;
    // What is on the page now, so that the additions can be told apart after the import.
    const before = new Set(page?.childComponents.data);
    await super.importSelected(rows);
    const added = page?.childComponents.data.filter((component) => !before.has(component)) ?? [];
    // The user may have turned to another page during the import; the view there is left alone.
    if (added.length > 0 && this.editor.page === page) this.editor.showAll(added);
  }

  /** Floats over the canvas while pictures go into the library. */
  progress(): unknown {
    const { done, total } = this.pictures;
    // Both counts return to 0 when the last picture is done, which hides the display and also
    // keeps the division below from a total of 0.
    if (done >= total) return nothing;
    const title = `Uploading clipped images: ${done} / ${total}`;
    return html`<div class="qz-float images-upload"><div class="qz-grow"><b role="status">${title}</b>${progressBar(title, done / total)}</div></div>`;
  }
}

declare global {
  interface QZ_Main {
    clipBox?: EditorClipBox;
  }
}
