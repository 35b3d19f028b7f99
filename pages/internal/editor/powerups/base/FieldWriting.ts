import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { joinUnfinished } from '#common/unfinished.ts';
import { focusedElement } from '#common/utils/focus.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { allItems, type ListItem, takeList } from '#common/utils/pasted-items.ts';
import { deletedByOthers, keepLostWords } from '#common/widgets/lost-words.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';

export interface WrittenField {
  readonly label: string;
  /** What the field starts with. Later drawings leave its text alone. */
  readonly text: string;
  /** Takes the trimmed text, when it is another one. */
  readonly write: (text: string) => void;
  /** What is written for an empty field; without it nothing is. */
  readonly whenEmpty?: string;
  /** An empty field takes the text away. */
  readonly mayBeEmpty?: boolean;
  /** How many letters there may be. */
  readonly longest?: number;
  /** Enter writes, and leaves the field open and empty for the next text. */
  readonly repeats?: boolean;
  /** Tab writes, and goes on with this. */
  readonly next?: () => void;
  /** Enter has ended the writing. */
  readonly ended?: () => void;
  /** Takes a list that is pasted in place of the text. */
  readonly takeItems?: (items: readonly ListItem[]) => void;
  /** A long text goes on in further lines, as it stands there. */
  readonly wraps?: boolean;
  /** Escape keeps the text, too, as it does in the notes and shapes of a board. */
  readonly isAlwaysKept?: boolean;
}

type Field = HTMLInputElement | HTMLTextAreaElement;

/** A field that another one will take the place of, as its user has left it. */
export interface LeftField {
  readonly name: string;
  readonly first: string;
  readonly value: string;
  readonly selection: readonly [start: number, end: number];
}

/** What its user has written; empty where the text is as it was. */
export const newWords = ({ first, value }: LeftField): string => (value === first ? '' : value);

interface Owner {
  readonly writings: FieldWriting[];
  readonly isReadonly: boolean;
  /** How often co-editors have written in it. */
  readonly writtenByOthers: number;
  redraw(): void;
  redrawNow(): void;
}

/** The texts of a power-up that are written where they stand, one at a time. Each place has a name. */
export class FieldWriting {
  /** The name of the text that is written now. */
  name = '';
  private goesOn = false;
  private open: Field | undefined;
  private left: LeftField | undefined;
  /** The names of all texts that the last drawing had. */
  private readonly drawn = new Set<string>();

  constructor(private readonly owner: Owner) {
    owner.writings.push(this);
  }

  /** Selects all words; with `goesOn` the caret stands behind them. */
  start(name: string, goesOn = false): void {
    this.name = name;
    this.goesOn = goesOn;
    this.owner.redraw();
  }

  /** The page is about to be fetched anew: the open field stores nothing any more. */
  handOver(): LeftField | undefined {
    const { name, open } = this;
    if (!name || !open?.isConnected) return undefined;
    const { value, selectionStart, selectionEnd } = open;
    handedOver.add(open);
    return { name, first: firstTexts.get(open) ?? '', value, selection: [selectionStart ?? 0, selectionEnd ?? 0] };
  }

  /** Goes on where the user wrote in another field. */
  take(left: LeftField): void {
    this.left = left;
    this.start(left.name);
    this.owner.redrawNow();
    this.left = undefined;
    if (this.open) return;
    this.start('');
    keepLostWords(deletedByOthers, newWords(left));
  }

  /** The field, while the text of this name is written. */
  field(name: string, written: WrittenField): TemplateResult | undefined {
    this.drawn.add(name);
    if (this.name !== name || this.owner.isReadonly) return undefined;
    return fieldFor(written, {
      draw: () => this.draw(name),
      writtenByOthers: () => this.owner.writtenByOthers,
      end: () => this.name === name && this.start(''),
      goesOn: this.goesOn,
      left: this.left,
      opened: (field) => {
        this.open = field;
      },
    });
  }

  /** Draws the component as it is now. Answers whether the text is still there. */
  private draw(name: string): boolean {
    const { owner, drawn } = this;
    drawn.clear();
    owner.redraw();
    owner.redrawNow();
    return drawn.has(name);
  }

  /** A text that Enter, and one click or two, turn into a field. */
  title(name: string, written: WrittenField, shown: string, clicks: 1 | 2 = 1): TemplateResult {
    const { isReadonly } = this.owner;
    const start = (event: KeyboardEvent | MouseEvent) => {
      if (isReadonly || (event instanceof KeyboardEvent ? event.key !== 'Enter' : clicks === 2 && event.detail < 2)) return;
      event.preventDefault();
      this.start(name);
    };
    const text = html`<h2 class="powerup-title qz-clip" dir="auto" tabindex=${isReadonly ? nothing : 0} @click=${start} @keydown=${start}>${shown}</h2>`;
    return this.field(name, written) ?? text;
  }
}

const firstTexts = new WeakMap<Element, string>();
/** What has been stored of an open field by now, where that is not its first text. */
const storedTexts = new WeakMap<Element, string>();
/** What each field writes in, as it was last drawn. */
const latest = new WeakMap<Element, WrittenField>();
const openFields = new WeakMap<Element, AbortController>();
/** How often others had written in the component when the field appeared. */
const othersBefore = new WeakMap<Element, number>();
/** These store nothing any more. */
const handedOver = new WeakSet<Element>();

interface Following {
  readonly draw: () => boolean;
  readonly writtenByOthers: () => number;
  readonly end: () => void;
  readonly goesOn: boolean;
  readonly left: LeftField | undefined;
  readonly opened: (field: Field) => void;
}

/**
 * The field of a text that is being written. It takes the focus as it appears. Enter and leaving it keep the text; Escape does so only
 * where it `isAlwaysKept`.
 */
function fieldFor(written: WrittenField, { draw, writtenByOthers, end, goesOn, left, opened }: Following): TemplateResult {
  const {
    label,
    text,
    whenEmpty = '',
    mayBeEmpty = false,
    repeats = false,
    wraps = false,
    longest = nothing,
    isAlwaysKept = false,
  } = written;
  const start = (field?: Element) => {
    if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
    latest.set(field, written);
    if (firstTexts.has(field)) return;
    firstTexts.set(field, left?.first ?? text);
    othersBefore.set(field, writtenByOthers());
    field.value = left?.value ?? text;
    opened(field);
    // What stands there already is brought up to date while its user goes on; anything new begins with its whole name.
    const open = new AbortController();
    openFields.set(field, open);
    if (text) joinUnfinished({ store: () => field.isConnected && store(field) }, open.signal);
    queueMicrotask(() => {
      if (left) field.setSelectionRange(...left.selection);
      else if (goesOn) field.setSelectionRange(text.length, text.length);
      else field.select();
      field.focus({ preventScroll: true });
    });
  };
  const store = (field: Field, isLast = false) => {
    if (handedOver.has(field)) return;
    const first = firstTexts.get(field) ?? '';
    const before = storedTexts.get(field) ?? first;
    const typed = field.value === first ? '' : field.value;
    const words = field.value.trim().replace(/\s*\n\s*/g, ' ') || whenEmpty;
    const isChanged = (words !== '' || mayBeEmpty) && words !== before;
    if (isLast) {
      field.value = first;
      storedTexts.delete(field);
    }
    if (!isChanged && field.isConnected) return;
    // Others may have written in it since the field appeared, and after the last drawing.
    const isThere = draw();
    if (!isThere && writtenByOthers() > (othersBefore.get(field) ?? 0)) {
      handedOver.add(field);
      keepLostWords(deletedByOthers, typed);
      return;
    }
    if (!isChanged) return;
    if (!isLast) storedTexts.set(field, words);
    const { text: present, write } = latest.get(field) ?? written;
    write(mergePlainWords(before, words, present));
  };
  const press = (event: KeyboardEvent) => {
    const field = event.currentTarget as Field;
    const { next, ended } = latest.get(field) ?? written;
    const isNext = next !== undefined && event.key === 'Tab' && !event.shiftKey;
    if (!(isNext || event.key === 'Enter' || event.key === 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Enter' && !repeats && !text && !whenEmpty && !mayBeEmpty && !field.value.trim()) return;
    const isRepeated = repeats && event.key === 'Enter' && field.value.trim() !== '';
    if (event.key === 'Escape' && !isAlwaysKept) field.value = firstTexts.get(field) ?? '';
    store(field, true);
    if (isNext) return next();
    if (!isRepeated) {
      field.closest<HTMLElement>('.powerup')?.focus({ preventScroll: true });
      if (event.key === 'Enter') ended?.();
      return;
    }
    // What has just been added may have moved it out of sight.
    draw();
    field.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };
  const leave = ({ currentTarget }: Event) => {
    // A drawing that only moves the field gives it the focus back.
    queueMicrotask(() => {
      if (document.hasFocus() && focusedElement() === currentTarget) return;
      store(currentTarget as Field, true);
      openFields.get(currentTarget as Field)?.abort();
      end();
    });
  };
  const paste = (event: ClipboardEvent) => {
    const field = event.currentTarget as Field;
    const { takeItems, write } = latest.get(field) ?? written;
    if (repeats) takeList(event, (items) => QZ_ChangeManager.edit(allItems(items), ({ text }) => write(text)));
    else if (takeItems)
      takeList(event, (items) => {
        handedOver.add(field);
        takeItems(items);
        end();
      });
  };
  if (wraps)
    return html`<textarea class="powerup-writing" rows="1" aria-label=${label} placeholder=${label} ${ref(start)} @keydown=${press} @paste=${paste} @blur=${leave}></textarea>`;
  return html`<input class="powerup-writing" maxlength=${longest} aria-label=${label} placeholder=${label} ${ref(start)} @keydown=${press} @paste=${paste} @blur=${leave} />`;
}
