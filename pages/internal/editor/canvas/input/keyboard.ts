import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditorController } from '../EditorController.ts';
import { textInputs } from './shortcuts.ts';

type Actions = Readonly<Record<string, (editor: EditorController) => unknown>>;

/** Keys with Ctrl, on a Mac with ⌘. They work wherever the focus is, unless something is typed there. */
const commands: Actions = {
  z: QZ_ChangeManager.execUndo,
  y: QZ_ChangeManager.execRedo,
  'Shift+z': QZ_ChangeManager.execRedo,
  s: (editor) => editor.saveProject(),
  a: (editor) => editor.selectAll(),
  c: ({ editManager }) => editManager.copyComponent(),
  x: ({ editManager }) => editManager.cutComponent(),
  d: ({ editManager }) => editManager.duplicateComponent(),
  g: ({ editManager }) => editManager.groupComponents(),
  'Shift+g': ({ editManager }) => editManager.ungroupComponents(),
  'Shift+c': ({ editManager }) => editManager.copyStyles(),
  'Shift+v': ({ editManager }) => editManager.pasteStyles(),
  r: ({ editManager }) => editManager.resetRotation(),
  l: ({ editManager }) => editManager.lockComponent(),
  ArrowUp: ({ editManager }) => editManager.sendForward(),
  ArrowDown: ({ editManager }) => editManager.sendBackward(),
  'Shift+ArrowUp': ({ editManager }) => editManager.sendFront(),
  'Shift+ArrowDown': ({ editManager }) => editManager.sendBack(),
  '+': (editor) => editor.zoomPlus(editor.currentMousePosition),
  '=': (editor) => editor.zoomPlus(editor.currentMousePosition),
  '-': (editor) => editor.zoomMinus(editor.currentMousePosition),
  0: (editor) => editor.viewFullSize(),
  o: (editor) => editor.viewFullSize(),
  1: (editor) => editor.zoomFit(),
};

/** Keys for what is selected. A control that the user has gone to by keyboard keeps its own. */
const selectionKeys: Actions = {
  Delete: ({ editManager }) => editManager.deleteComponent(),
  Backspace: ({ editManager }) => editManager.deleteComponent(),
  Tab: (editor) => editor.selectNext(1),
  'Shift+Tab': (editor) => editor.selectNext(-1),
  Enter: (editor) => editor.openItem(editor.selectedItems[0]),
  ArrowLeft: (editor) => editor.nudge(-1, 0),
  ArrowRight: (editor) => editor.nudge(1, 0),
  ArrowUp: (editor) => editor.nudge(0, -1),
  ArrowDown: (editor) => editor.nudge(0, 1),
  'Shift+ArrowLeft': (editor) => editor.nudge(-10, 0),
  'Shift+ArrowRight': (editor) => editor.nudge(10, 0),
  'Shift+ArrowUp': (editor) => editor.nudge(0, -10),
  'Shift+ArrowDown': (editor) => editor.nudge(0, 10),
};

/** The keys of the window. */
export const keyboardOperations = {
  followKeys(): void {
    const options = { signal: this.lifetime };
    const note = ({ shiftKey, ctrlKey, metaKey }: KeyboardEvent) => {
      this.isShift = shiftKey;
      this.isCtrl = ctrlKey || metaKey;
    };
    // Before a gesture keeps the keys to itself.
    for (const type of ['keydown', 'keyup'] as const) addEventListener(type, note, { ...options, capture: true });
    addEventListener('keydown', (event) => this.pressKey(event), options);
    addEventListener('keyup', () => this.endNudge(), options);
    addEventListener('blur', () => this.endNudge(), options);
    document.addEventListener('paste', (event) => this.paste(event), options);
    // Takes the keys when they belong to the canvas, and what the system pastes.
    const field = Object.assign(document.createElement('div'), { id: 'qzclipboard', tabIndex: 0, role: 'application', ariaLabel: 'Page' });
    this.canvas.holder.prepend(field);
  },

  pressKey(event: KeyboardEvent): void {
    if (!this.hasKeys || event.defaultPrevented) return;
    const isCommand = event.ctrlKey || event.metaKey;
    const action = (isCommand ? commands : this.canvasKeysFor(event))[nameOf(event)];
    if (!action || event.altKey) return;
    event.preventDefault();
    action(this);
  },

  /** Whether keys do something on the canvas now. */
  get hasKeys(): boolean {
    return this.EDITOR && this.shortcutsFlag && this.isHandlingPointer && !document.querySelector(':modal');
  },

  canvasKeysFor({ target }: KeyboardEvent): Actions {
    // A field that was left with Enter has lost the focus by now.
    const isElsewhere = target instanceof Element && target.id !== 'qzclipboard' && target.matches(`:focus-visible, ${textInputs}`);
    if (isElsewhere) return {};
    const drawing = Object.entries(this.drawingKeys).map(([key, type]) => [key, () => this.drawThisComp(type)]);
    const canvasKeys: Actions = { ...Object.fromEntries(drawing), ' ': (editor) => editor.takeHand(), Escape: (editor) => editor.leave() };
    return this.componentSelect.length > 0 ? { ...canvasKeys, ...selectionKeys } : canvasKeys;
  },

  /** One step out: of the group that is being edited, then of the selection. */
  leave(): void {
    if (this.currentGroupEdit) this.closeGroupEditing();
    else this.clearSelection();
  },

  paste({ clipboardData, target }: ClipboardEvent): void {
    if (!this.hasKeys || (target instanceof HTMLElement && target.isContentEditable)) return;
    // The system may have refused to take the copy; the window still has it.
    void this.editManager.pasteComponent(false, clipboardData?.getData('text/plain') || undefined);
  },
} satisfies ThisType<EditorController>;

/** As the tables above have it; Shift counts for letters and named keys, which are the same without it. */
function nameOf({ key, code, shiftKey }: KeyboardEvent): string {
  // On a keyboard of another script the key's place tells the letter.
  const name = key.length === 1 ? (/^Key(.)$/.exec(code)?.[1] ?? key).toLowerCase() : key;
  return shiftKey && /^([a-z]|..+)$/.test(name) ? `Shift+${name}` : name;
}
