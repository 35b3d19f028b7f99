import { z } from 'zod';
import { count, flag, id, longText, text } from '../shapes.ts';
import type { Catalogue, PickedItem } from './catalogue.ts';
import type { RunDrawing } from './drawing.ts';
import { longest } from './limits.ts';
import type { PlaceOptions } from './mapping.ts';
import type { Automation, FollowUp, Make, ReadStep, Trigger } from './record.ts';
import type { AutomationRun, RunStatus } from './run.ts';
import { read, savedAutomation } from './shape.ts';
import type { Template, TemplatePage } from './templates.ts';

/** The runs that the history shows; an empty text for all. */
const runStatus = z.enum(['', 'done', 'skipped', 'failed', 'waiting']);

const claimed = { run: id, claim: id };

/** Each is posted as JSON beneath `automationsPath`, with the user's `username`, `password` and `company` beside its fields. */
export const automationCalls = {
  list: {},
  save: { automation: savedAutomation },
  toggle: { id, active: flag },
  duplicate: { id },
  delete: { id },

  runs: { id, status: runStatus.optional() },
  /** Starts a run by hand. */
  run: { id },
  /** Does the last step of a run that waits for its owner, or that failed there. One that may have arrived is only sent again with `again`. */
  send: { id, run: id, again: flag.optional() },

  templates: {
    tab: z.enum(['quazel', 'team']),
    cat: text.optional(),
    app: text.optional(),
    q: text.optional(),
    sort: z.enum(['popular']).optional(),
    offset: count,
    limit: z.int().min(1).max(100),
  },
  template: { id },
  deletetemplate: { id },
  /** Keeps an automation for the team, or for everybody, without what its author has picked. */
  savetemplate: {
    id,
    name: z.string().trim().min(1).max(longest.templateName),
    description: z.string().max(longest.description),
    category: text,
    public: flag,
    look: text,
  },

  /** The boards that the user can change, and what an automation can update on one. */
  boards: { q: text.optional() },
  frames: { boardId: id },

  /** Signs the user in to an app with what its form asks for, or names the page where that is done. The browser then comes `back` to their machine. */
  connect: { appId: id, initParams: z.record(text, text), back: text.optional() },
  /** Whether the user has signed in on that page, with the `ticket` that the browser has brought back. */
  check: { appId: id, ticket: text.optional() },
  /** Forgets that sign-in. */
  disconnect: { appId: id },

  /** Lets the user's own agent ask for work. */
  agenttoken: {},
  // Calls of the builder
  /** Makes an automation of a sentence. What it leaves open, or names beyond what there is, is for the user to pick. */
  draft: { text: z.string().min(1).max(longest.sentence), spaces: z.array(z.object({ id: text, title: text })).max(200) },
  /** The settings of an app's event. */
  fields: { app: id, event: id },
  /** The columns that an event can wait for, of the thing that it watches. */
  onlycolumns: { app: id, event: id, scope: text },
  /** A list of the app, to pick from. Below the first level `parent` is the item that was picked above. */
  pick: { app: id, picker: id, parent: text, q: text },
  /** What of the app's items can be put where. */
  placefields: {
    app: id,
    event: text,
    /** The thing that the event watches. */
    watch: text.optional(),
    type: id,
    read: read.nullable(),
    readBy: z.enum(['list', 'ai']),
    boardId: id.optional(),
    itemId: text.optional(),
  },
  /** Makes a search for exact items of the user's words. */
  listfromwords: { app: id, text: z.string().min(1).max(longest.source) },

  // Calls of the hidden window that draws
  /** Takes the next drawing that waits. It belongs to the window for two minutes, and as long as that says so. */
  claimdrawing: {},
  keepdrawing: { ...claimed, stage: z.enum(['making', 'drawing', 'picture']) },
  enddrawing: {
    ...claimed,
    itemIds: z.array(text).max(1000).optional(),
    boardTitle: text.optional(),
    /** A PNG as base64. */
    picture: longText.optional(),
    /** The connection was lost meanwhile: another window may do it. */
    isLeft: flag.optional(),
    /** Why nothing was drawn. */
    problem: text.optional(),
    credits: count.optional(),
  },
};

export type AutomationCall = keyof typeof automationCalls;
export type AutomationFields<Name extends AutomationCall> = z.input<z.ZodObject<(typeof automationCalls)[Name]>>;

/** An automation as the service returns it, with the names of its places. */
export interface KeptAutomation extends Automation {
  readonly id: string;
  readonly active: boolean;
  readonly timezone: string;
  /** The latest first. */
  readonly runs: readonly AutomationRun[];
  /** The next time that a schedule which is on starts it. */
  readonly nextRun?: string;
}

/** The runs of this month, and the AI credits; a total of 0 where those are not counted. */
export interface Usage {
  readonly runsUsed: number;
  readonly credits: { readonly left: number; readonly total: number };
}

/** The types and Quazel's events are tables of this folder. */
export interface AutomationList extends Pick<Catalogue, 'apps' | 'placeable'> {
  readonly automations: readonly KeptAutomation[];
  readonly appCategories: readonly { readonly id: string; readonly label: string }[];
  readonly templateIndex: Catalogue['templateIndex'] & { readonly categories: readonly string[] };
  readonly templateRights: { readonly publish: boolean };
  readonly usage: Usage;
}

/** A component that an automation can update. */
export interface UpdatableFrame {
  readonly id: string;
  readonly title: string;
  /** What an automation makes there. */
  readonly type: string;
}

/** A setting of an app's event. Its value goes into `config` of the trigger. */
export interface SettingField {
  readonly key: string;
  readonly label: string;
  /** "list" holds several values. */
  readonly type: 'text' | 'number' | 'checkbox' | 'select' | 'list';
  readonly required?: boolean;
  /** What counts where nothing is set. */
  readonly defaultValue?: string | number | boolean | null;
  readonly options?: readonly { readonly value: string; readonly label: string; readonly help?: string }[];
  readonly help?: string;
}

/** A column of a watched database, with the values that it can take. */
export interface DatabaseColumn {
  readonly id: string;
  readonly name: string;
  readonly options: readonly string[];
}

/** What a sentence says of an automation. */
export interface AutomationDraft {
  readonly name: string;
  readonly when: Trigger | null;
  readonly sourceApp: string | null;
  readonly make: Make;
  readonly in: { readonly spaceid: string } | { readonly mode: 'eventboard' | 'eventspace' } | null;
  readonly then: FollowUp | null;
}

/** A refusal is `{ error }`. */
export interface AutomationAnswers {
  list: AutomationList;
  save: { automation: KeptAutomation };
  toggle: { automation: KeptAutomation };
  duplicate: { automation: KeptAutomation };
  delete: { id: string };
  runs: { runs: readonly AutomationRun[]; automation: Pick<KeptAutomation, 'name' | 'then'> };
  run: { run: AutomationRun };
  send: { run: AutomationRun };
  templates: TemplatePage;
  template: { template: Template | null };
  deletetemplate: { id: string };
  savetemplate: { id: string };
  boards: { boards: readonly { readonly id: string; readonly title: string; readonly space: string; readonly icon: string }[] };
  frames: { frames: readonly UpdatableFrame[] };
  /** `resumed` counts the automations that go on, or that have to wait. */
  connect: { connected: true; resumed: number } | { url: string };
  check: { connected: boolean; resumed?: number; error?: string };
  disconnect: { paused: number };
  agenttoken: { token: string };
  /** `cannot` says what of the sentence no automation does; that is left open. */
  draft: { draft: AutomationDraft; cannot?: string };
  fields: { fields: readonly SettingField[] };
  onlycolumns: { columns: readonly DatabaseColumn[] };
  pick: { items: readonly PickedItem[] };
  placefields: { options: PlaceOptions };
  listfromwords: { read: ReadStep };
  claimdrawing: { drawing: RunDrawing | null };
  /** False when another window has the drawing by now. */
  keepdrawing: { isYours: boolean };
  enddrawing: { isYours: boolean };
}

/** What stands beside the `error` of a refusal. */
export interface AutomationRefusal {
  readonly error: string;
  /** The automation is no longer there. */
  readonly isGone?: boolean;
  /** The id of an app that has to be connected first. */
  readonly needsConnect?: string;
}

export type HistoryFilter = z.output<typeof runStatus>;
export type { RunStatus };
