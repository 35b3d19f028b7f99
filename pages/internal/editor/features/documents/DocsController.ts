/*
 * Draws the side panel of the project's document and ties the text editor to the window. Opening
 * shows the panel and then loads the document; only after that can the text become editable,
 * because `readOnly` stays true until the document is loaded. Each transaction of the text redraws
 * the window, and `panel` derives what it shows from the state of the document at that moment.
 * Loading, saving and merging are left to `document`, and the starting texts to `templates`.
 */
import './documents.css';
import '@infolektuell/noto-color-emoji/index.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { withOperations } from '#common/with-operations.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { DocsState } from './DocsState.ts';
import { linkOperations } from './links.ts';
import { toolOperations } from './tools.ts';

/** `qz_main.docsController`. */
export class DocsController extends withOperations(DocsState, toolOperations, linkOperations) {
  constructor(editor: EditorController) {
    super(editor);
    // The listeners go when the lifetime of the editor is aborted.
    const options = { signal: editor.lifetime };
    this.text.on('transaction', () => editor.redraw());
    this.element.addEventListener('click', (event) => this.clickLink(event), options);
    this.element.addEventListener('keydown', (event) => this.useKey(event), options);
  }

  /**
   * The mode is switched before the panel opens, and loading comes last, so the panel is there to
   * show the skeleton or the problem while the record is fetched.
   */
  async openDocHandler(): Promise<void> {
    await this.editor.switchMode();
    this.editor.putToolsDown();
    this.editor.openSideMode('docs');
    await this.load();
  }

  closeDocsHandler(): void {
    this.editor.closeGroupEditing();
    this.editor.clearSelection();
    focusCanvas(this.element);
    // Nobody has to wait for this: `flush` does not reject, and a failed save is tried again by
    // its own timer.
    void this.document.flush();
  }

  markAll(): void {
    getSelection()?.selectAllChildren(this.element);
  }

  followRole(): void {
    // Equal values mean that the two disagree, since one says editable and the other read only.
    // The `false` suppresses the update event, which the document would count as a change by the
    // user and save.
    if (this.text.isEditable === this.readOnly) this.text.setEditable(!this.readOnly, false);
  }

  panel(): unknown {
    const { isLoaded, isUnsaved, problem } = this.document;
    // An unsaved document with a problem gets no word here, because the alert below tells it.
    // `isLoaded` is asked since `readOnly` is also true during loading, when 'Read only' would
    // mislead.
    const state = isUnsaved ? (problem ? '' : 'Saving…') : isLoaded && this.readOnly ? 'Read only' : '';
    const again = html`<button class="qz-btn" @click=${() => this.load()}>Try again</button>`;
    const waiting = problem
      ? emptyState('The document could not be loaded', { icon: 'alert-circle', text: problem, actions: again })
      : skeleton(5);
    // A public window on a project that is itself a document shows nothing but the document, so
    // there is no button to close it.
    const isWhole = qz_main.PUBLIC && this.editor.projectObj?.drawingType === 'doc';
    return html`<section class="doc-panel ${isWhole ? 'is-whole' : ''}" aria-label="Docs">
      <div class="qz-side-head">
        <h2 class="qz-heading">Document</h2>
        <span class="qz-quiet qz-grow">${state}</span>
        ${isLoaded ? this.documentTools() : nothing}${isWhole ? nothing : toolButton('Close document', 'x', () => this.editor.clearModes())}
      </div>
      ${isUnsaved && problem ? html`<p class="qz-message is-danger" role="alert">${icon('alert-circle')}Not saved yet. ${problem}</p>` : nothing}
      ${this.readOnly ? nothing : this.toolbar()}
      <div class="qz-scroll doc-sheet">${isLoaded ? [this.element, this.startOptions()] : waiting}</div>
    </section>`;
  }

  private async load(): Promise<void> {
    await this.document.refresh();
    // Has to follow the refresh: `readOnly` depends on `isLoaded`, and an editor that is not yet
    // editable could not take the focus for typing. After a failed load the text stays read only.
    this.followRole();
    if (!this.readOnly) this.text.commands.focus();
  }

  private startOptions(): unknown {
    // Once a blank page is chosen, the offers stay away in this window, even if the text is
    // emptied again.
    if (!this.text.isEmpty || this.startsBlank) return nothing;
    if (this.readOnly) return html`<p class="qz-quiet doc-start">Nobody has written anything yet.</p>`;
    const blank = () => {
      this.startsBlank = true;
      // The command would wait for the next frame, and miss the first key.
      this.text.view.focus();
      this.editor.redraw();
    };
    // Without an id, as for 'All templates…', the dialog opens on the first template of the list.
    const option = (label: string, id?: string) =>
      html`<button class="qz-btn is-plain" @click=${() => this.templates.open(id)}>${icon(id ? 'file-text' : 'template')}${label}</button>`;
    return html`<div id="qzarticle_input_placeholder" class="doc-start">
      <p class="qz-quiet">Start writing, or begin with</p>
      <button class="qz-btn is-plain" @click=${blank}>${icon('file')}A blank page</button>
      ${this.templates.isOffered ? [option('Design brief', 'design-brief'), option('Meeting notes', 'meeting-notes'), option('All templates…')] : nothing}
    </div>`;
  }

  /** A project that has no file yet asks for one, as anywhere in the window. */
  private async save(): Promise<void> {
    await this.document.flush();
    if (qz_main.fileController?.isUnsavedProject) await this.editor.saveProject();
  }

  /** The canvas hears none of the keys but the one that saves. */
  private useKey(event: KeyboardEvent): void {
    const isCommand = event.ctrlKey || event.metaKey;
    // Returns before the event is stopped, so the save key also travels on to the listeners
    // further up.
    if (isCommand && event.key === 's') return void this.save();
    // Keeps typing from setting off shortcuts of the canvas, such as a delete key meant for a
    // letter.
    event.stopPropagation();
    if (event.key === 'Escape') focusCanvas(this.element);
    if (!isCommand || event.key !== 'k' || this.readOnly) return;
    event.preventDefault();
    void this.askLink();
  }
}

declare global {
  interface QZ_Main {
    docsController?: DocsController;
  }
}
