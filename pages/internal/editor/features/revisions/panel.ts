/*
 * Draws the side panel from the controller's state and turns clicks into its operations. A first
 * draw for another page starts the listing, which redraws the editor when the answer is there. The
 * operations on a revision work on the selected one, so a row shows its buttons only while it is
 * selected.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { rows } from '#common/templates.ts';
import { switchBox } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { askLine } from '../../window/ask-line.ts';
import type { RevisionController } from './RevisionController.ts';
import { revisionLabel } from './revision-label.ts';

const panel = 'qzNavRevisionsBtn';

/** The side panel that lists the revisions of the open page. */
export const revisionPanelOperations = {
  /** Opens the panel, or closes it. */
  openRevisionListing(): void {
    qz_main.closeDialog?.();
    this.editor.openNavBarContent(this.editor.currentNavBarEditorShown === panel ? '' : panel);
  },

  async openAddDialog(): Promise<void> {
    // A denied or failed addition gives undefined, which becomes false for the dialog.
    await askLine('New revision', { label: 'Note', action: 'Save' }, async (note) => Boolean(await this.addRevision(note)));
  },

  /** The dialog for the note of a revision. */
  async revisionItemDoubleClick(revision: QZ_Revision): Promise<void> {
    if (this.isDenied('canManageRevisions', 'edit')) return;
    // editRevisionNote takes no revision and works on the selected one, so this must be set before
    // the dialog saves.
    this.selectedRevision = revision;
    await askLine('Revision note', { label: 'Note', value: revision.note, action: 'Save' }, (note) => this.editRevisionNote(note));
  },

  panelTools(): unknown {
    if (!this.editor.isEditing) return nothing;
    return html`<button class="qz-tool is-small" aria-label="New revision" @click=${() => this.openAddDialog()}>${icon('plus')}</button>`;
  },

  panelContent(): unknown {
    // Started while drawing, yet it does not loop: listRevisions sets listedPage and the loading
    // state before it first waits. So this very draw already shows the skeleton.
    if (this.editor.page !== this.listedPage) void this.listRevisions();
    const toggle = (isOn: boolean) => {
      this.showsAutomatic = isOn;
      void this.listRevisions();
    };
    // The function given to ref is a constant of the module, so lit calls it when the element
    // appears and not at each redraw, which would fetch without end.
    return html`<div class="qz-side-tools" ${ref(listWhenShown)}>
        ${switchBox('Show automatic revisions', { value: this.showsAutomatic, write: toggle })}
      </div>
      <div class="qz-scroll revision-list">${listOf(this)}</div>`;
  },
} satisfies ThisType<RevisionController>;

/** Co-editors may have added some while the panel was closed. */
const listWhenShown = (element?: Element) => element && qz_main.revisionController?.listRevisions();

function listOf(revisions: RevisionController): unknown {
  const { listing, revisionCollection, showsAutomatic } = revisions;
  if (listing === 'loading') return skeleton();
  if (listing === 'failed') {
    const actions = html`<button class="qz-btn" @click=${() => revisions.listRevisions()}>Try again</button>`;
    return emptyState('Revisions could not be loaded', { icon: 'alert-circle', actions });
  }
  // The collection holds both kinds; automatic ones are only hidden here. If all are automatic and
  // the switch is off, the empty state shows.
  const shown = revisionCollection.filter(({ auto }) => showsAutomatic || !auto);
  if (shown.length === 0) return emptyState('No revisions yet', { icon: 'history', text: 'They are kept while you work on this page.' });
  return html`<ul aria-label="Revisions">${rows(shown, (revision) => row(revision, revisions))}</ul>`;
}

function row(revision: QZ_Revision, revisions: RevisionController): TemplateResult {
  const { editor } = revisions;
  // Comparing objects works after a new listing too, because listRevisions finds the selected one
  // again by its id.
  const isSelected = revision === revisions.selectedRevision;
  const select = () => {
    revisions.selectedRevision = revision;
    editor.redraw();
  };
  const items: MenuItem[] = [
    { label: 'Edit note', icon: 'pencil', run: () => void revisions.revisionItemDoubleClick(revision) },
    revisions.canAddPages && { label: 'Save as new page', icon: 'copy', run: () => void revisions.saveRevisionAsPage() },
    'line',
    editor.EDITOR && { label: 'Delete', icon: 'trash', danger: true, run: () => void revisions.deleteRevision() },
  ];
  const more = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items);
  const actions = html`<div class="qz-line">
    <button class="qz-btn" @click=${() => revisions.previewRevision()}>Preview</button>
    ${editor.isEditing ? html`<button class="qz-btn" @click=${() => revisions.restoreRevision()}>Restore</button>` : nothing}
    <button class="qz-tool" aria-label="More" aria-haspopup="menu" @click=${more}>${icon('dots')}</button>
  </div>`;
  // getRevisionByHTMLID looks records up by this same prefix and id, so both must change together.
  return html`<li id="qzRevisionItem${revision.id}">
    <button class="qz-entry" aria-pressed=${isSelected} @click=${select} @dblclick=${() => revisions.revisionItemDoubleClick(revision)}>
      ${revisionLabel(revision)}
    </button>
    ${isSelected ? actions : nothing}
  </li>`;
}
