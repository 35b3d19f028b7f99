import type { Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { isLetter } from '#common/utils/key-name.ts';
import { isWritable } from '#editor/canvas/text-editing/letters.ts';
import type { Path } from '#editor/components/paths/Path.ts';
import { isGroup, type Owner } from '#editor/model/PropertyStore.ts';
import { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from './BoardController.ts';

/** The distance from one note to the next. */
const gap = 16;

/** In pixels of the screen: letters that are smaller begin larger, at the least as large as the second says. */
const [tooSmall, legible] = [9, 11];

/** Texts that only show where one can write. */
const samples = ['Text', 'Heading'];

/** A board is written on without a tool. */
export const boardWritingOperations = {
  /** A letter begins the text of what is selected, or goes on with it. Answers whether it is one for a text, and no tool. */
  takeLetter(event: KeyboardEvent): boolean {
    const items = this.selectedItems;
    const [item, other] = items;
    if (!isLetter(event) || !this.hasKeys || !items.some(isWritten)) return false;
    // Nobody can tell which one of several is meant, and a word that was meant for them draws nothing.
    if (!item || other || isGroup(item)) return event.key.toLowerCase() in this.drawingKeys;
    if (!isPath(item)) return this.writeIn(item, event);
    qz_main.connectionController?.openLabel(item);
    return true;
  },

  /** Whether a letter would be written now, in the one thing that is selected. */
  get isLetterForText(): boolean {
    const [item, other] = this.selectedItems;
    // Each frame asks this: `hasKeys` looks through the whole document, so it comes last.
    return item !== undefined && !other && !isGroup(item) && isWritten(item) && this.hasKeys;
  },

  /** What somebody has written is gone on with, where the double click was or at its end. The name of a frame stays chosen: it is renamed as a whole. */
  placeCaret(event?: MouseEvent): void {
    const { textEditor } = this;
    if (!textEditor || textEditor.component.SECTION || !wordsOf(textEditor.component)) return;
    const clicked = event && document.caretPositionFromPoint(event.clientX, event.clientY);
    if (clicked && textEditor.field.contains(clicked.offsetNode)) getSelection()?.collapse(clicked.offsetNode, clicked.offset);
    else getSelection()?.collapseToEnd();
  },

  /** Tab in a note: the one beside it is written in next, a new one with the same look where there is none. */
  writeNextNote(note: QZ_Component, way: 1 | -1): void {
    if (!/^QZ_(Note2?|Sticky\w+)$/.test(note.NAME)) return;
    const neighbour = this.noteBeside(note, way) ?? (way > 0 ? this.noteAt(this.placeBeside(note), note) : undefined);
    if (!neighbour && way < 0) return;
    this.stopEditingText();
    if (neighbour) {
      this.selectItems([neighbour]);
      this.editText();
    } else {
      const next = alike(note);
      const frame = this.page?.frames?.ownerOf(note);
      const grow = () => frame && this.page?.frames?.grow(frame, next);
      this.placeComponent(next, this.placeBeside(note), false, grow);
    }
    this.scrollToComponent((neighbour ?? this.selectedItems[0]) as Owner);
  },

  /** The next note in the same row of the same section, if it is near: no other note would have room between them. */
  noteBeside(note: QZ_Component, way: 1 | -1): QZ_Component | undefined {
    const distance = (other: QZ_Component) => (way > 0 ? other.x - note.x - note.width : note.x - other.x - other.width);
    const isBeside = (other: QZ_Component) =>
      (other.x - note.x) * way > 0 &&
      Math.abs(other.y - note.y) < Math.min(note.height, other.height) / 2 &&
      distance(other) > -gap &&
      distance(other) < Math.min(note.width, other.width) &&
      this.isAlongside(note, other);
    const found = this.page?.childComponents.data.filter(isBeside) ?? [];
    return found.sort((one, other) => distance(one) - distance(other))[0];
  },

  /** A note that has this place already, but for a small shift. */
  noteAt({ x, y }: Point, note: QZ_Component): QZ_Component | undefined {
    const isThere = (other: QZ_Component) => Math.abs(other.x - x) < note.width / 2 && Math.abs(other.y - y) < note.height / 2;
    return this.page?.childComponents.data.find((other) => isThere(other) && this.isAlongside(note, other));
  },

  /** Whether Tab may lead from one to the other: both are of a kind, and in the same section or in none. */
  isAlongside(note: QZ_Component, other: QZ_Component): boolean {
    const frames = this.page?.frames;
    return other !== note && other.NAME === note.NAME && !other.transformLock && frames?.ownerOf(other) === frames?.ownerOf(note);
  },

  /** The place on the right of a note; at the end of a section's row, beneath the first note of that row. */
  placeBeside(note: QZ_Component): Point {
    const frame = this.page?.frames?.ownerOf(note);
    const x = note.x + note.width + gap;
    if (!frame || x + note.width <= frame.x + frame.width) return { x, y: note.y };
    let first = note;
    for (let left = this.noteBeside(first, -1); left; left = this.noteBeside(first, -1)) first = left;
    return { x: first.x, y: note.y + note.height + gap };
  },
} satisfies ThisType<BoardController>;

/**
 * Enlarges a component on a board that is zoomed out, so that one can read what one writes. It goes in steps of a half, so that those of a
 * row are alike.
 */
export function enlarge(component: QZ_Component, scale: number): void {
  const { fontSize, textPadding, esize } = component as QZ_Component & { fontSize: number; textPadding?: number };
  // A note beside others is rather as large as they are.
  if (fontSize * scale >= tooSmall) return;
  const factor = Math.ceil((2 * legible) / (fontSize * scale)) / 2;
  Object.assign(component, { fontSize: fontSize * factor });
  // A text becomes as wide as its words.
  if (!component.isSheet) return;
  const side = { width: esize.width * factor, height: esize.height * factor };
  Object.assign(component, { textPadding: (textPadding ?? 0) * factor, esize: side });
}

/** Another one of its kind, size and look. One that has grown with its words is a square again. */
function alike(note: QZ_Component): QZ_Component {
  const next = Object.assign(new (note.constructor as new () => QZ_Component)(), { eid: guidGenerator(), cid: guidGenerator() });
  for (const name of Object.keys(note.defaults)) {
    if (!(name in QZ_Component.prototype.defaults)) Reflect.set(next, name, Reflect.get(note, name));
  }
  next.prepare?.();
  const { width, height } = note;
  return Object.assign(next, {
    text: '',
    notePointer: '',
    esize: { width, height: note.growsWithText ? Math.min(width, height) : height },
  });
}

const isPath = (item: QZ_Component): item is Path => item.LINE_PATH === true;

/** What somebody has written there. */
function wordsOf(item: QZ_Component): unknown {
  const text = isPath(item) ? item.labelCollectionJSON[0]?.text : Reflect.get(item, 'text');
  return samples.includes(text) || text === Reflect.get(item.defaults, 'text') ? '' : text;
}

/** Whether the item holds words. After a section that has its name, one goes on with notes. */
const isWritten = (item: Owner): boolean => {
  if (isGroup(item)) return item.components.some(isWritten);
  return (isWritable(item) && !(item.SECTION && wordsOf(item))) || isPath(item) || item.beginWriting !== undefined;
};
