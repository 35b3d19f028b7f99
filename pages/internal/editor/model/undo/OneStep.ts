import type { Owner } from '../PropertyStore.ts';
import { entriesIn, QZ_MetaUndo } from './QZ_MetaUndo.ts';
import { QZ_PropUndo } from './QZ_PropUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Edits that are made one after the other, as of a text while it is written, and that one undo takes back. */
export class OneStep {
  /** Given a step, what is added joins that, as long as it is still the last one. */
  constructor(private step?: QZ_UndoDAO) {}

  /** Whether nobody has taken it back. */
  stands(undo: readonly QZ_UndoDAO[]): boolean {
    return !this.step || undo.includes(this.step);
  }

  /** What takes all of it back, if nobody has. `undo` are the steps of the page. */
  standing(undo: readonly QZ_UndoDAO[]): QZ_UndoDAO | undefined {
    return this.step && undo.includes(this.step) ? this.step : undefined;
  }

  /** `undo` are the steps of the page. */
  add(undo: QZ_UndoDAO[], edit: () => void): void {
    const last = undo.at(-1);
    try {
      edit();
    } finally {
      // Half of an edit that has failed can be taken back, too.
      if (undo.at(-1) !== last) this.join(undo, last);
    }
  }

  /**
   * The same for what comes by itself while the user may have gone on: it joins the step wherever that stands, and what they have taken back
   * can still be done again. Where they have resized the same meanwhile, their own step leads back to what was there before both; where they
   * have moved it, to the place that it would have without that. Without a step it is one itself, unless it `isResumed`: nobody who undoes
   * expects that.
   */
  addLate({ undo, redo }: Record<'undo' | 'redo', QZ_UndoDAO[]>, edit: () => void, isResumed = false): void {
    const [last, undone] = [undo.at(-1), [...redo]];
    edit();
    const added = undo.at(-1);
    if (!added || added === last) return;
    const place = this.step ? undo.indexOf(this.step) : -1;
    const step = undo[place];
    if (!step && !isResumed) {
      this.step = added;
      return;
    }
    undo.pop();
    redo.push(...undone);
    if (!step) return;
    const whole = step instanceof QZ_MetaUndo ? step : new QZ_MetaUndo([step]);
    const later = undo.slice(place + 1);
    whole.add(new QZ_MetaUndo([...withoutChanged(added, later), ...carryAlong(added, later, redo)]));
    undo[place] = whole;
    this.step = whole;
  }

  private join(undo: QZ_UndoDAO[], last: QZ_UndoDAO | undefined): void {
    // Each entry takes back only its own difference, so what others wrote in between stays.
    if (last && last === this.step) undo.push(new QZ_MetaUndo(undo.splice(-2)));
    this.step = undo.at(-1);
  }
}

/**
 * What a late change has moved lies as far from where `later` steps lead back to, and from where those that were `undone` lead again. Answers
 * what takes the move back once the later steps are undone, too.
 */
function carryAlong(change: QZ_UndoDAO, later: readonly QZ_UndoDAO[], undone: readonly QZ_UndoDAO[]): QZ_PropUndo[] {
  const ways = new Map(movesIn([change]).map(({ obj, name, val }) => [obj, wayOf(val, obj.e2xml.settings.properties[name])]));
  const first = new Map<Owner, QZ_PropUndo>();
  for (const { obj, name, val } of movesIn(later)) if (ways.has(obj) && !first.has(obj)) first.set(obj, new QZ_PropUndo(obj, name, val));
  for (const move of movesIn([...later, ...undone])) move.val = carried(move.val, ways.get(move.obj) ?? {});
  return [...first.values()];
}

type Place = Readonly<Record<string, number>>;

const movesIn = (steps: readonly QZ_UndoDAO[]) => steps.flatMap(propertiesIn).filter(({ name }) => name === 'ecoordinates');

const wayOf = (from: unknown, to: unknown): Place =>
  Object.fromEntries(Object.entries(to as Place).map(([side, place]) => [side, place - ((from as Place)[side] ?? place)]));

const carried = (place: unknown, way: Place): unknown =>
  Object.fromEntries(Object.entries(place as Place).map(([side, at]) => [side, at + (way[side] ?? 0)]));

/** The entries of a step but for those about what one of the others changes, too. */
function withoutChanged(step: QZ_UndoDAO, others: readonly QZ_UndoDAO[]): QZ_UndoDAO[] {
  const changed = new Map<string, Set<Owner>>();
  for (const { obj, name } of others.flatMap(propertiesIn)) changed.set(name, (changed.get(name) ?? new Set()).add(obj));
  return entriesIn(step).filter((entry) => !(entry instanceof QZ_PropUndo && changed.get(entry.name)?.has(entry.obj)));
}

const propertiesIn = (step: QZ_UndoDAO) => entriesIn(step).filter((entry) => entry instanceof QZ_PropUndo);
