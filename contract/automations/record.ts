import type { z } from 'zod';
import type { followUp, makingShape, placeMode, read, savedAutomation, trigger } from './shape.ts';

export type Trigger = z.output<typeof trigger>;
export type Schedule = Extract<Trigger, { kind: 'schedule' }>;
export type ReadStep = z.output<typeof read>;
export type FollowUp = z.output<typeof followUp>;
/** What a save sends. */
export type SavedAutomation = z.output<typeof savedAutomation>;

export interface Make extends Omit<z.output<typeof makingShape>, 'type'> {
  type: string | null;
}

/** The place that the result goes to. */
export interface ResultPlace {
  mode: z.output<typeof placeMode>;
  /** The space of a new board; empty for the default one. */
  spaceid?: string;
  boardId?: string;
  itemId?: string;
  /** "add" gives a component only what is new; otherwise it is written anew. */
  how?: string;
  /** The names of the space or board and of the component are only shown. */
  title?: string;
  itemTitle?: string;
}

/** Makes something on a board by itself. What is null has not been picked yet. */
export interface Automation {
  /** A new one has none. */
  readonly id?: string | null;
  readonly active?: boolean;
  readonly templateId: string | null;
  readonly name: string;
  readonly when: Trigger | null;
  /** What it reads from. */
  readonly sourceApp: string | null;
  readonly make: Make;
  readonly in: ResultPlace | null;
  readonly then: FollowUp | null;
  /** The most runs in a month. */
  readonly monthlyCap: number;
  /** Why the service paused it. */
  readonly pausedReason?: string;
  /** The user chose no app, or Quazel, and has picked no trigger since. */
  readonly fromNone?: boolean;
  readonly fromQuazel?: boolean;
}
