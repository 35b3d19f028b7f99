/*
 * Builds the panel beside the preview from the state of the `DesignFilesController`: its status
 * menu, the versions, the notes and the background. Nothing is kept here; the handlers call the
 * controller, and the next drawing reads its fields again. `canUserModify` decides whether
 * versions and notes can be changed. While a `comparison` exists, the version list serves to pick
 * versions instead of opening them, and its editing tools are gone.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { ref } from 'lit/directives/ref.js';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import type { QZ_DesignFileVersion } from '#common/records/design-files.ts';
import { choice, toolButton } from '#common/widgets/fields/choices.ts';
import { colorButton } from '#common/widgets/fields/color-box.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { longestTitle, longestWords } from '#contract/records/ProjectRecord.ts';
import { projectIconOf } from '../project-icon.ts';
import type { DesignFilesController } from './DesignFilesController.ts';
import { onEscape, takeFocus, typed } from './fields.ts';

/**
 * The colour that the colour button shows while the stored value is the word "default".
 */
export const defaultBackground = '#dcdcdc';

/** The panel beside the preview: status, versions, the notes of the shown one, and the background. */
export function settingsPanel(file: DesignFilesController): TemplateResult {
  const status = file.statusMenu(
    file.selectedDesignFile.status,
    (title) => file.changeStatusHandler(title),
    () => file.displayViewMode(),
  );
  return html`${status}${versionList(file)}${notes(file)}${background(file)}`;
}

function versionList(file: DesignFilesController): TemplateResult {
  const { comparison, project, selectedDesignFile } = file;
  const { versions } = selectedDesignFile;
  // A click on a row picks it during a comparison, so renaming, sorting and adding are off until
  // that ends.
  const isEditable = file.canUserModify && !comparison;
  const add = async () => {
    // The upload code and its styles load at the first use. Later imports give the same module, so
    // all uploads share its one queue.
    const { chooseDesignFiles: chooseFiles, uploadVersions } = await import('./uploads.ts');
    const files = await chooseFiles();
    if (files.length === 0) return;
    file.displayViewMode();
    const added = await uploadVersions(files, project);
    // The list is loaded again even when `added` is undefined, which happens when the files are
    // refused or none of them arrives.
    await file.reload();
    // An upload can take long, and the user may have begun to write by then. The new version opens
    // only if neither notes nor a comment are in work, as it would take their place. Notes are
    // compared with undefined because emptied notes are an edit too.
    if (added && file.notesOnEdit === undefined && !file.designfileCommentsController.commentEditEnabled) file.openVersion(added);
  };
  const compare = html`<button class="qz-btn" @click=${() => (comparison ? file.displayViewMode() : file.compareVersionsHandler())}>
    ${comparison ? 'Exit' : 'Compare'}
  </button>`;
  // Keyed by id, each row keeps its element when the order changes, together with a title field
  // that is open in it.
  const rows = repeat(
    versions,
    ({ id }) => id,
    (version) => versionRow(file, version, isEditable),
  );
  const start = html`<button class="qz-btn is-main" ?disabled=${!comparison?.isReady} @click=${() => comparison?.show()}>Compare versions</button>`;
  // Comparing is offered for images with at least two versions, but the way out shows whenever a
  // comparison exists.
  return html`<section>
    <header class="qz-line">
      <h3 class="qz-grow">${comparison ? 'Select any 2 versions' : 'Versions'}</h3>
      ${comparison || (project.category === 'image' && versions.length > 1) ? compare : nothing}
      ${isEditable ? toolButton('Add version', 'plus', add) : nothing}
    </header>
    <ul aria-label="Versions" ${sortable((from, to) => file.updateVersionSortingOrder(from, to), { handle: '.is-movable' })}>${rows}</ul>
    ${comparison && !comparison.isShown ? start : nothing}
  </section>`;
}

function versionRow(file: DesignFilesController, version: QZ_DesignFileVersion, isEditable: boolean): TemplateResult {
  const { id, thumbnailURL, hasComments } = version;
  const { comparison } = file;
  // The master can be neither made master again nor deleted; another version has to take its place
  // first.
  const isMaster = id === file.selectedDesignFile.masterfileid;
  // The mark means "picked" during a comparison, and "shown" otherwise.
  const isMarked = comparison ? comparison.has(id) : id === file.selectedDesignFileVersion.id;
  const picture = html`<span class="design-thumb">${thumbnailURL ? html`<img src=${thumbnailURL} alt="" draggable="false" />` : icon(projectIconOf(file.project))}</span>`;

  if (id === file.versionIdOnEdit) {
    // Enter saves, and so does leaving the field. The test of the id keeps a late blur from saving
    // once the controller has ended this edit or moved it to another version.
    const save = (event: Event) => file.versionIdOnEdit === id && file.saveEditVersionHandler(typed(event));
    const useKey = (event: KeyboardEvent) => (event.key === 'Enter' ? save(event) : onEscape(event, () => file.openVersion(id)));
    // The title is set as an attribute, which only gives the field its first text, so redraws
    // leave what has been typed alone.
    return html`<li class="design-version is-marked">${picture}<label class="qz-field qz-grow">
      <input aria-label="Title of the version" maxlength=${longestTitle} value=${version.version} ${ref(takeFocus)} @keydown=${useKey} @blur=${save} />
    </label></li>`;
  }
  // Double click and F2 are bound on each row, also for readers and during a comparison; this test
  // is what stops them there.
  const rename = () => isEditable && file.editVersionHandler(id);
  const options = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: rename },
      { label: 'Make master', icon: 'crown', disabled: isMaster, run: () => file.makeMaster(version) },
      'line',
      { label: 'Delete…', icon: 'trash', danger: true, disabled: isMaster, run: () => file.deleteVersion(version) },
    ]);
  // A double click arrives after two single clicks, so outside a comparison the row has been
  // opened before its renaming begins.
  return html`<li class="design-version ${isMarked ? 'is-marked' : ''} ${isEditable ? 'is-movable' : ''}">
    <button aria-pressed=${isMarked} @click=${() => (comparison ? comparison.toggle(id) : file.openVersion(id))} @dblclick=${rename}
      @keydown=${({ key }: KeyboardEvent) => key === 'F2' && rename()}>
      ${picture}<span class="qz-clip qz-grow">${version.version}</span>
      ${hasComments ? html`<span role="img" aria-label="Has comments" data-tooltip>${icon('message-circle')}</span>` : nothing}
      ${isMaster ? html`<span class="qz-tag">Master</span>` : nothing}
    </button>
    ${isEditable ? toolButton(`Options of ${version.version}`, 'dots', options) : nothing}
  </li>`;
}

/** Who cannot write them reads them, if there are any. */
function notes(file: DesignFilesController): unknown {
  const { notes: stored } = file.selectedDesignFileVersion;
  if (!file.canUserModify) return stored ? html`<section><h3>Notes</h3><p class="design-notes">${stored}</p></section>` : nothing;
  // This needs no redraw, unlike the comment field, because nothing else in the panel depends on
  // the text.
  const write = (event: Event) => {
    file.notesOnEdit = typed(event);
  };
  // Text in work wins over the stored notes even when it is empty, since `??` passes over only
  // null and undefined. Escape just takes the focus away, so it ends in `saveNotesHandler` like
  // any other way of leaving the field.
  return html`<section>
    <h3>Notes</h3>
    <textarea class="qz-field design-text" aria-label="Notes" placeholder="Notes for this version of the file" maxlength=${longestWords}
      .value=${live(file.notesOnEdit ?? stored)}
      @focus=${() => file.editNotesHandler()} @input=${write} @blur=${() => file.saveNotesHandler()}
      @keydown=${(event: KeyboardEvent) => onEscape(event, () => (event.target as HTMLElement).blur())}></textarea>
  </section>`;
}

function background(file: DesignFilesController): TemplateResult {
  const { background: value } = file;
  const write = (color: string) => void file.changeImagePreviewBackground(color);
  // The `false` tells the controller that this colour is only being tried, while `write` passes
  // the chosen one.
  const preview = (color: string) => void file.changeImagePreviewBackground(color, false);
  // The colour button needs a real colour, so the two words are replaced: "transparent" shows as
  // white. A value such as "#336699" passes unchanged and matches neither of the two named
  // choices.
  const color = value === 'default' ? defaultBackground : value === 'transparent' ? '#ffffff' : value;
  return html`<section>
    <h3>Background</h3>
    <div class="qz-line">
      ${choice<string>('Background', { value, write }, { transparent: 'Transparent', default: 'Default' })}
      ${colorButton('Background colour', { value: color, write, preview })}
    </div>
  </section>`;
}
