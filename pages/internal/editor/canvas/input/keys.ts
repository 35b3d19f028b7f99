import { focusedElement } from '#common/utils/focus.ts';
import { announce } from '#common/widgets/announce.ts';
import { nudgeCommands } from '#stage/Nudge.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { EditorController } from '../EditorController.ts';
import { selectNext, selectNextToo } from '../selection/selection.ts';
import { takeHand } from '../view/zoom.ts';
import { canvasCommands, zoomCommands } from './canvas-commands.ts';
import { type EditorCommand, keysOf } from './command.ts';
import type { Keys, KeyTables } from './keyboard.ts';

const commands = keysOf(Object.values(canvasCommands));

const history = keysOf([canvasCommands.undo, canvasCommands.redo]).editing;

const zooming = keysOf([zoomCommands.in, zoomCommands.out, zoomCommands.full]).always;

/** What is done by keys alone. */
export const movingCommands = [
  { label: 'Select the first element', keys: ['Enter'], run: (editor) => selectNext(editor, 1) },
  { label: 'Select the next element', keys: ['Alt+ArrowRight'], run: (editor) => selectNext(editor, 1) },
  { label: 'Select the element before', keys: ['Alt+ArrowLeft'], run: (editor) => selectNext(editor, -1) },
  { label: 'Select the next element, too', keys: ['Alt+Shift+ArrowRight'], run: (editor) => selectNextToo(editor, 1) },
  { label: 'Select the element before, too', keys: ['Alt+Shift+ArrowLeft'], run: (editor) => selectNextToo(editor, -1) },
  { label: 'Go into what is selected', keys: ['Enter'], works: 'selection', run: (editor) => editor.openItem(editor.selectedItems[0]) },
  { label: 'Go to its properties', keys: ['Tab'], works: 'selection', run: (editor) => goToToolbar(editor) },
  { label: 'Go one step out', keys: ['Escape'], run: (editor) => editor.stepOut() },
  ...nudgeCommands<EditorController>(({ nudge }, x, y) => nudge.move(x, y)).map((command) => ({ ...command, works: 'selection' as const })),
  { label: 'Move the view while you drag', keys: [' '], works: 'always', run: (editor) => takeHand(editor) },
  { label: 'Next page', keys: ['ArrowRight'], works: 'viewing', run: (editor) => turnPage(editor, 1) },
  { label: 'Page before', keys: ['ArrowLeft'], works: 'viewing', run: (editor) => turnPage(editor, -1) },
] as const satisfies readonly EditorCommand[];

const moving = keysOf(movingCommands);

const saving = keysOf([canvasCommands.save]).editing;

/** Who only looks selects no texts of bars and panels, and who plays saves what was placed meanwhile. */
export const keysWhileViewing: Keys = { 'Ctrl+a': () => {}, 'Ctrl+s': (editor) => editor.EDITOR && editor.save() };

/** The keys of the canvas itself: those of its commands, and those that move about. */
export const canvasKeys: KeyTables = {
  selection: { ...commands.selection, ...moving.selection },
  editing: { ...moving.editing, ...commands.editing },
  inside: { ...history, ...saving },
  writing: { ...saving, ...zooming },
  dialog: { ...saving },
  viewing: { ...keysWhileViewing, ...moving.viewing },
  always: { ...moving.always, ...keysOf(Object.values(zoomCommands)).always },
};

/** Between the canvas and the toolbar lie all buttons that polls and the like have on the page. False where the browser finds the way. */
function goToToolbar({ lastQuickSetting: toolbar }: EditorController): boolean {
  const isOnCanvas = focusedElement()?.matches('body, #qzclipboard') === true;
  const first = isOnCanvas && toolbar?.element.hidden === false && toolbar.element.querySelector<HTMLElement>(':is(button, input):enabled');
  if (first) first.focus();
  return Boolean(first);
}

/** Goes to the next page that viewers are offered, with -1 to the one before. False when there is none. */
function turnPage(editor: EditorController, step: 1 | -1): boolean {
  const offered = QZ_PagePool.getOffered();
  const pages = QZ_PagePool.getPages().data.filter((page) => page === editor.page || offered.includes(page));
  const next = editor.page && pages[pages.indexOf(editor.page) + step];
  if (!next) return false;
  announce(next.pageName);
  void editor.viewPage(next);
  return true;
}
