import { type Catalogue, contentTypeOf, quazelEventOf } from './catalogue.ts';
import { modeOf } from './modes.ts';
import type { Automation, ResultPlace } from './record.ts';

/** A space that the user can add boards to. */
export interface TargetSpace {
  readonly spaceid: string;
  readonly title: string;
  /** "private" for the user's private space. */
  readonly gid: string;
}

/** A place to choose. */
export interface PlaceRow {
  readonly label: string;
  readonly place: ResultPlace;
  readonly isPrivate: boolean;
  readonly isSelected: boolean;
  /** The automation could put its result there. */
  readonly isOpen: boolean;
}

export function placeFits(automation: Automation, { mode }: ResultPlace, catalogue: Catalogue): boolean {
  const { when, make } = automation;
  if (make.build !== 'place') {
    if (mode === 'eventboard') return when?.kind === 'quazel' && quazelEventOf(catalogue, when)?.isAboutBoard !== false;
    return mode !== 'eventspace' || when?.kind === 'quazel';
  }
  const type = contentTypeOf(catalogue, automation);
  if (type?.needsItem) return mode === 'item';
  if (mode === 'item') return !type?.each;
  // Otherwise each event would bring a board of its own for one item.
  return mode === 'board' || (mode === 'new' && !(when?.kind === 'app' && modeOf(automation) === 'copy'));
}

/** Leaves a place that no longer fits to the user. */
export const fixIn = (automation: Automation, catalogue: Catalogue): Automation =>
  automation.in && !placeFits(automation, automation.in, catalogue) ? { ...automation, in: null } : automation;

/** The place in which a new automation puts its result, with or without a template. */
export function defaultIn(
  targets: readonly TargetSpace[],
  template?: { readonly in?: ResultPlace | null; readonly space?: string },
): ResultPlace {
  const mode = template?.in?.mode;
  if (mode && mode !== 'new') return { mode };
  const named = targets.find(({ title }) => title.toLowerCase() === template?.space?.toLowerCase());
  const { spaceid, title } = named ?? targets[0] ?? { spaceid: '', title: 'Default space' };
  return { mode: 'new', spaceid, title };
}

/** The places that a menu offers at first. */
export function targetsFor(
  automation: Automation,
  catalogue: Catalogue,
  { targets, board }: { readonly targets: readonly TargetSpace[]; readonly board: { readonly id: string; readonly title: string } | null },
): PlaceRow[] {
  const { when, in: chosen } = automation;
  const row = (label: string, place: ResultPlace, isPrivate = false): PlaceRow => ({
    label,
    place,
    isPrivate,
    isSelected: chosen !== null && isSame(chosen, place),
    isOpen: placeFits(automation, place, catalogue),
  });
  const rows = targets.map(({ spaceid, title, gid }) => row(title, { mode: 'new', spaceid, title }, gid === 'private'));
  if (board) rows.push(row(`Add to ${board.title}`, { mode: 'board', boardId: board.id, title: board.title }));
  if (when?.kind !== 'quazel') return rows;
  if (quazelEventOf(catalogue, when)?.isAboutBoard) rows.push(row('The board it is about', { mode: 'eventboard' }));
  return [...rows, row('The space it is about', { mode: 'eventspace' })];
}

function isSame(one: ResultPlace, other: ResultPlace): boolean {
  if (one.mode === 'board') return other.mode === 'board' && one.boardId === other.boardId;
  if (one.mode === 'new') return other.mode === 'new' && (one.spaceid ?? '') === (other.spaceid ?? '');
  return one.mode === other.mode;
}
