/*
 * Draws the controls for a board's background, snapping and title, while `BoardGridController` and
 * the editor do the changing and saving. A control calls the controller and then has the dialog
 * redrawn. The body is a function, so each redraw reads grid and colour afresh, and rows that
 * depend on them come and go.
 */
import { html, nothing } from 'lit';
import { checkBox, choice, colorBox, swatches } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { snapControls } from '#editor/features/grid/grid-dialog.ts';
import type { BoardGridController } from './BoardGridController.ts';

const patterns = { plain: 'Plain', dotted: 'Dots', line: 'Lines' };
const colors = ['#ffffff', '#f1f3f2', '#fbf6e9', '#fdeee4', '#fcebef', '#f0ecfa', '#e6f1fb', '#e8f5ec', '#cfd6d3', '#2b302e'];

/** Background and snapping show on the board at once; the title is taken when the dialog is confirmed. A file is named by its path. */
export async function openBoardDialog(grids: BoardGridController): Promise<void> {
  const { editor } = grids;
  const before = editor.projectObj?.title ?? '';
  let title = before;
  const type = ({ currentTarget }: Event) => {
    title = (currentTarget as HTMLInputElement).value;
  };
  const select = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).select();
  const titleField = html`<label class="qz-label is-wide"
    >Title<span class="qz-field is-large"
      ><input id="qzProjectRenameModalTitleInput" autofocus value=${before} @input=${type} @focus=${select} /></span
  ></label>`;
  const confirm = async (dialog: Dialog<void>) => {
    // An unchanged title closes the dialog without a renaming, which is also the case in FILEMODE,
    // where the field is absent. A refused one leaves it open for another try.
    if (title === before || (await editor.renameProject(title))) dialog.close();
  };
  await openDialog({
    title: 'Board settings',
    width: 400,
    body: (dialog) => html`<div class="board-settings">
      ${qz_main.FILEMODE ? nothing : titleField}
      <h3 class="is-wide">Background</h3>
      ${backgroundControls(grids, dialog)}
      <h3 class="is-wide">Snapping</h3>
      ${snapControls(grids, () => dialog.redraw())}
    </div>`,
    footer: (dialog) => html`<button class="qz-btn is-main is-large" @click=${() => confirm(dialog)}>Done</button>`,
  });
}

function backgroundControls(grids: BoardGridController, dialog: Dialog<void>): unknown[] {
  // Each field holds the value of the moment it was made, so a change without the redraw would
  // leave the controls showing the old one.
  const field = <Value>(value: Value, change: (value: Value) => void) => ({
    value,
    write(given: Value) {
      change(given);
      dialog.redraw();
    },
  });
  const { grid } = grids.editor;
  // In lower case a stored `#E6F1FB` equals the entry `#e6f1fb` in `colors`, and the test for
  // `transparent` holds too.
  const color = grids.backgroundColor.toLowerCase();
  const pattern = field(grids.gridType, (kind) => grids.selectGridPattern(kind));
  const paper = field(color, (picked) => grids.selectBGColor(picked));
  const isTransparent = field(color === 'transparent', (isOn) => grids.setTransparent(isOn));
  // The spread keeps size and kind of the mesh as they are. Without a mesh this is false, and the
  // colour box is left out.
  const lines = grid?.type === 'mesh' && field(grid.lineColor, (lineColor) => grids.saveMesh(true, { ...grid, lineColor }));
  return [
    swatches('Board colour', paper, colors),
    choice('Pattern', pattern, patterns),
    checkBox('Transparent', isTransparent),
    lines ? colorBox('Pattern colour', lines) : nothing,
    isTransparent.value ? html`<p class="qz-quiet is-wide">The squares stand for no colour at all.</p>` : nothing,
  ];
}
