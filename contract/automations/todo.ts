import { type Catalogue, contentTypeOf, quazelEventOf } from './catalogue.ts';
import { type PlaceOptions, placeTodo, waitsForList } from './mapping.ts';
import { modeCan, modeOf } from './modes.ts';
import { placeFits } from './places.ts';
import { readDone } from './reads.ts';
import type { Automation } from './record.ts';
import { fromOf, readApp } from './source.ts';

/** The parts of the sentence that a user picks. "inboard" is the board of a component. */
export type SentencePart = 'from' | 'when' | 'read' | 'make' | 'how' | 'in' | 'inboard' | 'then';

export interface Todo {
  readonly part: SentencePart;
  /** The label of the main button. */
  readonly text: string;
}

/** The parts that are still to fill, in their order. With none left the service takes the automation. */
export function todosOf(automation: Automation, catalogue: Catalogue): Todo[] {
  const { when, make, in: place } = automation;
  const isBoardOpen = (place?.mode === 'board' || place?.mode === 'item') && !place.boardId;
  const isItemOpen = place?.mode === 'item' && !place.itemId;
  const todos: [SentencePart, string, boolean][] = [
    ['from', 'Pick what it starts from', !fromOf(automation)],
    ['when', 'Pick when it runs', !when || (when.kind === 'quazel' && !quazelEventOf(catalogue, when))],
    ['when', 'Pick a day', when?.kind === 'schedule' && when.every === 'days' && !when.days?.length],
    ['when', 'Pick the value it waits for', when?.kind === 'app' && when.only?.value === ''],
    ['make', 'Pick what it makes', !contentTypeOf(catalogue, automation)],
    ['from', 'Pick an app it reads from', modeOf(automation) !== 'ai' && !readApp(automation, catalogue)],
    ['read', 'Pick what it reads', !readDone(automation, catalogue) || (make.build === 'place' && waitsForList(automation, catalogue))],
    ['how', 'Pick how it is made', !modeCan(automation, modeOf(automation), catalogue).can],
    ['in', 'Pick where it goes', !place || !placeFits(automation, place, catalogue)],
    ['in', 'Pick the board', isBoardOpen],
    ['in', 'Pick what it updates', !isBoardOpen && isItemOpen],
  ];
  return todos.flatMap(([part, text, isOpen]) => (isOpen ? [{ part, text }] : []));
}

/** What the main button names: a part that is open, or one that cannot be placed. */
export function firstTodo(automation: Automation, catalogue: Catalogue, options?: PlaceOptions): Todo | undefined {
  const [first] = todosOf(automation, catalogue);
  if (first) return first;
  return placeTodo(automation, catalogue, options) && !options?.ok ? { part: 'how', text: 'Pick another way to make it' } : undefined;
}
