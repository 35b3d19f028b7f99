import type { ProposedItem } from '../ai/hands.ts';
import type { PlacedComponent } from '../ai/persona.ts';

export type { PlacedComponent };

// What the windows of a board hear of its personas.

/** A question back to the user, which a click answers. */
export type Interaction =
  | { readonly type: 'single' | 'multi'; readonly options: readonly string[] }
  | { readonly type: 'confirm'; readonly yesLabel?: string; readonly noLabel?: string }
  | { readonly type: 'number'; readonly min?: number; readonly max?: number; readonly step?: number; readonly unit?: string };

/** Things that the persona would make, from which the user chooses. */
export interface Proposal {
  readonly title: string;
  readonly items: readonly ProposedItem[];
  readonly canDraw: boolean;
  /** What the user has taken; nothing while the proposal is open. */
  readonly taken?: readonly string[];
}

/** What an answer has. */
export interface PersonaAnswer {
  readonly id: string;
  readonly content: string;
  readonly interaction?: Interaction;
  /** The older form of a question with single choices. */
  readonly suggestions?: readonly string[];
  readonly proposal?: Proposal;
  readonly placed?: readonly PlacedComponent[];
  /** The text says why there is no answer. */
  readonly isProblem?: boolean;
}

export interface PersonaMessage extends PersonaAnswer {
  readonly role: 'user' | 'assistant';
  /** Counts the questions; an answer has that of its question. */
  readonly turn: number;
  /** The user who has asked. */
  readonly userid?: string;
  readonly user_name?: string;
}

/** The history of a persona. */
export interface PersonaHistory {
  readonly cid: string;
  readonly sharedMemory: boolean;
  readonly messages: readonly PersonaMessage[];
  /** The window has asked for what was said before this turn. */
  readonly before?: number | undefined;
  readonly hasOlder: boolean;
  /** Somebody has reset the memory. */
  readonly isReset?: boolean;
}

/** What windows hear of a turn, by the event. Each has the session that has asked. */
export interface PersonaNews {
  'conceptbuilder-token': { readonly data: string };
  'conceptbuilder-tool-start': { readonly label: string };
  'conceptbuilder-step': {
    readonly stepId: string;
    readonly tool: string;
    readonly phase: 'start' | 'end';
    readonly [shown: string]: unknown;
  };
  'conceptbuilder-complinks': { readonly components: readonly { readonly cid: string; readonly label?: string; readonly type?: string }[] };
  /** The turn has ended. Whoever may read along hears it too. */
  'conceptbuilder-done': { readonly fulldata: PersonaDone };
}

export interface PersonaDone {
  readonly sharedMemory: boolean;
  readonly messages: readonly PersonaMessage[];
  /** What the answer says by itself. Like `functions`, which are to be carried out, it is for the window that has asked. */
  readonly answer?: string | undefined;
  readonly functions?: readonly { readonly name: string; readonly result?: unknown }[];
  readonly error?: string;
}

export const personaEvents = [
  'conceptbuilder-token',
  'conceptbuilder-tool-start',
  'conceptbuilder-step',
  'conceptbuilder-complinks',
  'conceptbuilder-done',
] as const satisfies readonly (keyof PersonaNews)[];

export type HeardOf<Name extends keyof PersonaNews> = PersonaNews[Name] & {
  readonly sessionID: string;
  readonly cid: string;
  readonly reqid: string;
};

/** The events about personas, as the room's socket takes them. */
export type PersonaEvents = { [Name in keyof PersonaNews]: (handshakeName: string, news: HeardOf<Name>) => void };

/** The longest question to a persona, in characters. */
export const longestQuestion = 5000;
