import { focusedElement, isTextField, targetOf } from '#common/utils/focus.ts';
import { areKeysKept } from '#common/utils/keep-typed-keys.ts';
import { keyName } from '#common/utils/key-name.ts';
import { isByUser } from '#common/utils/keys.ts';
import { addUnseenField } from '#common/utils/unseen-field.ts';
import { announce } from '#common/widgets/announce.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toldItems } from '../../components/base/told.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { followers } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import { teller } from '../selection/telling.ts';
import { openPanelByKey } from '../view/side-panels.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { type EditorCommand, keysOf } from './command.ts';
import { canvasKeys } from './keys.ts';
import { isControl, isForControl, isForWindow } from './whose-keys.ts';

/**
 * Key bindings by their names: "r", "Escape", "Ctrl+Alt+Shift+g"; on a Mac ⌘ is Ctrl. An action that returns `false` leaves the key to the
 * next one.
 */
export type Keys<Editor = EditorController> = Readonly<Record<string, (editor: Editor) => unknown>>;

/** Keys by when they work. The more special table is asked first. */
export interface KeyTables<Editor = EditorController> {
  /** The keys while the user edits and something is selected. */
  readonly selection: Keys<Editor>;
  readonly editing: Keys<Editor>;
  /** The keys while the user works inside a component, which is asked first. */
  readonly inside: Keys<Editor>;
  /** The keys while the user writes, in a component or in any field of the window. */
  readonly writing: Keys<Editor>;
  /** The keys while a dialog is open. */
  readonly dialog: Keys<Editor>;
  /** The keys while the user only views, or plays. */
  readonly viewing: Keys<Editor>;
  /** Whether the user edits or views. */
  readonly always: Keys<Editor>;
}

const editingKeys = 'Alt with the right or left arrow selects the next element, Enter opens it, and Tab goes on to its properties.';
const viewingKeys = 'The right and left arrow go on and back, and Tab goes to the links.';

/** The keys of the window. */
export const keyboardOperations = {
  followKeys(): void {
    const options = { signal: this.lifetime };
    let isPointing = false;
    addEventListener('pointerdown', () => (isPointing = true), { ...options, capture: true });
    const keepsFocus = new Set(['Tab', 'Shift', 'Control', 'Alt', 'Meta']);
    // After a click on a button the keys belong to the canvas again. A user who came to it by the Tab key presses it with them.
    const clickedButton = (target: Element | null) => {
      const button = isPointing ? target?.closest('button') : null;
      return button && !button.closest('dialog') && !this.canvas.pages.contains(button) ? button : null;
    };
    const leaveButton = (event: KeyboardEvent) => {
      if (event.key === 'Tab' || (event.defaultPrevented && event.key.startsWith('Arrow'))) isPointing = false;
      const button = keepsFocus.has(event.key) || event.defaultPrevented ? null : clickedButton(targetOf(event));
      if (!button) return;
      focusCanvas(button);
      // This key is for it already.
      if (!this.isCursorInTextInput()) this.inside?.pressKey?.(event);
    };
    addEventListener('keydown', leaveButton, options);
    addEventListener('keydown', (event) => this.pressKey(event), options);
    addEventListener('keyup', () => this.nudge.end(), options);
    addEventListener('blur', () => this.nudge.end(), options);
    document.addEventListener('paste', (event) => this.paste(event), options);
    // On Linux it pastes what was last marked anywhere. Here it moves the view.
    const endMiddle = (event: MouseEvent) => event.button === 1 && !isTextField(targetOf(event)) && event.preventDefault();
    addEventListener('mouseup', endMiddle, { ...options, capture: true });
    // Takes the keys when they belong to the canvas, and what the system pastes.
    const field = Object.assign(document.createElement('div'), { id: 'qzclipboard', tabIndex: 0, role: 'application', ariaLabel: 'Page' });
    // Only who comes by the Tab key is shown where the focus is; a table takes that key for its cells.
    let pressed: KeyboardEvent | undefined;
    const keep = (event: KeyboardEvent) => {
      pressed = event;
    };
    addEventListener('keydown', keep, { ...options, capture: true });
    field.addEventListener('keyup', ({ key }) => key === 'Tab' && !pressed?.defaultPrevented && field.classList.add('is-reached'));
    field.addEventListener('blur', () => field.classList.remove('is-reached'));
    this.canvas.holder.prepend(field);
    const followLetters = addUnseenField(field, {
      takesLetters: () => this.takesLetters,
      place: () => this.getSelectedComponents()[0]?.element,
    });
    const tell = teller(this, field);
    let known: Owner | undefined;
    const follow = () => {
      field.ariaDescription = this.isEditing ? editingKeys : viewingKeys;
      const [item] = this.selectedItems;
      const focused = focusedElement();
      // An input method needs the field before the first key, as after a shape was drawn.
      const isFree = focused === document.body || (item !== known && clickedButton(focused) !== null);
      known = item;
      if (isFree && this.takesLetters) focusCanvas(focused ?? document.body);
      followLetters();
      tell();
    };
    // After a press on the canvas the browser takes the focus away, as nothing there has one.
    const leave = (event: FocusEvent) => {
      // A dialog that closes gives the focus back to the button that was clicked for it.
      if (targetOf(event)?.closest('dialog')) known = undefined;
      setTimeout(follow);
    };
    document.addEventListener('focusout', leave, options);
    const drawn = () => [this.selectorResize, this.view].filter((each) => each != null);
    const follower = {
      get followed() {
        return drawn();
      },
      renderNow: follow,
    };
    followers.add(follower);
    this.lifetime.addEventListener('abort', () => followers.delete(follower));
  },

  /** Whether letters write in what is selected. Here they do so only in a cell of a table. */
  get takesLetters(): boolean {
    const [item, other] = this.selectedItems;
    return !other && item !== undefined && !isGroup(item) && item.hasSelectedCell?.() === true && this.hasKeys;
  },

  /** Another editor overrides this, and spreads `super.keys`. */
  get keys(): KeyTables {
    const drawing = Object.entries(this.drawingKeys).map(([key, type]) => [key, () => this.drawThisComp(type)]);
    return {
      ...canvasKeys,
      editing: { ...canvasKeys.editing, ...Object.fromEntries(drawing) },
      always: { ...canvasKeys.always, ...keysOf(this.panelCommands).always },
    };
  },

  /** The side panels that a key opens. */
  get panelCommands(): EditorCommand[] {
    return this.sidePanels.flatMap(({ id, title, key }) =>
      key ? { label: title, keys: [`Ctrl+${key}`], works: 'always', run: () => openPanelByKey(this, id) } : [],
    );
  },

  pressKey(event: KeyboardEvent): void {
    // A letter that has just begun a text is kept for its field.
    if (event.defaultPrevented || areKeysKept()) return;
    const target = targetOf(event);
    if (isForControl(event, target)) {
      const hasWords = isTextField(target) && !(target instanceof HTMLInputElement && target.value === '');
      if (event.key === 'Escape' && !hasWords) leavePanel(event);
      return;
    }
    if (isForWindow(this, event, target)) return;
    // The focus may have left a field so lately that the editor has not heard of it.
    if (!isTextField(target)) this.enableShortcuts();
    const name = keyName(event);
    const inUse = keyTablesInUse(this);
    const all = [...this.activeFeatures.flatMap(({ commands = [], keys }) => [keysOf(commands), keys]), this.keys];
    const actions = all.flatMap((tables) => inUse.flatMap((table) => tables?.[table]?.[name] ?? []));
    if (!isControl(target) && this.writeLetter(event)) return;
    const isTaken = actions.some((action) => action(this) !== false);
    // What zooms the page now never enlarges the whole window a moment later.
    if (isTaken || /^Ctrl\+[-+=0]$/.test(name)) event.preventDefault();
  },

  /** Whether the key writes in what is selected, as letters do on a board. Here they are tools. */
  writeLetter(_event: KeyboardEvent): boolean {
    return false;
  },

  /** The letter begins what can be written in this component, which is all that is selected. Answers whether there is such a text. */
  writeIn(item: QZ_Component, event: KeyboardEvent): boolean {
    if (item.writeAtPress?.(event)) return true;
    if (item.beginWriting) return item.beginWriting(event) !== false;
    this.editText();
    return true;
  },

  /** Whether keys edit the page now. */
  get hasKeys(): boolean {
    return keyTablesInUse(this).includes('editing');
  },

  /** One step out: of a floating side, of the group that is being edited, then of the selection. */
  stepOut(): void {
    this.frameBeforeTool = null;
    if (this.sidebarShow && this.isSideFloating) this.foldFloatingSide();
    else if (this.currentGroupEdit) this.closeGroupEditing();
    else this.clearSelection();
  },

  paste(event: ClipboardEvent): void {
    if (!this.hasKeys || isTextField(targetOf(event))) return;
    // The system may have refused to take the copy; the window still has it.
    const text = event.clipboardData?.getData('text/plain') || undefined;
    // What the menu pastes comes where that was opened.
    const isPasted = this.editManager.pasteComponent(false, text, isByUser(event) ? null : this.menuPlace);
    const place = this.placeAtPointer;
    const before = this.selectedItems;
    const say = () => {
      const { selectedItems: items } = this;
      if (items.length > 0 && items.some((item) => !before.includes(item))) announce(`Pasted ${toldItems(items)}`);
    };
    const coming = isPasted.then(async (isPasted) => {
      if (!isPasted && text) await this.pasteText(text, place);
      return isPasted || text;
    });
    // Words come as something that may have to be loaded, too.
    this.editManager.expect(coming, { isFetched: true });
    void coming.then(say);
  },
} satisfies ThisType<WritableEditor>;

function keyTablesInUse(editor: EditorController): (keyof KeyTables)[] {
  if (document.querySelector(':modal')) return ['dialog'];
  // Within a shadow root the focus moves unheard.
  if (editor.isCursorInTextInput()) return ['writing'];
  if (!editor.shortcutsFlag) return [];
  // The page lies out of sight.
  if (editor.CURRENTMODE === 'build') return ['always'];
  if (editor.isViewing || editor.SPECMODE || editor.CURRENTMODE === 'comment') return ['viewing', 'always'];
  // A viewer who turns the pages quickly does not wait for each.
  if ((editor.VIEWER || editor.PLAYMODE) && !editor.pageloaded) return ['viewing'];
  // While a tool is active, one still moves and zooms the view.
  if (!editor.isHandlingPointer) return editor.compMode ? ['always'] : [];
  if (editor.inside) return ['inside', 'always'];
  return editor.componentSelect.length > 0 ? ['selection', 'editing', 'always'] : ['editing', 'always'];
}

/** Escape leads from the sides, the bars, the tools of a stage and what stands on the page back to the canvas. */
function leavePanel(event: KeyboardEvent): void {
  const control = event.target as Element;
  if (!control.closest('.qz-side, .qz-bar, .qz-float.is-dock, .editor-quick-settings, [data-stage], .qzWFCompCls')) return;
  event.preventDefault();
  focusCanvas(control);
}
