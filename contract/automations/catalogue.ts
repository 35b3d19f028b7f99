import type { Automation, Trigger } from './record.ts';

// What automations can read, make and send. Wordings have places for names, as in "messages in {name}".

export interface Catalogue {
  readonly apps: readonly App[];
  readonly types: readonly ContentType[];
  /** The types that can take an app's items as they are. */
  readonly placeable: Readonly<Record<string, boolean>>;
  readonly quazelEvents: readonly QuazelEvent[];
  /** What templates make from which source: the id of an app, "quazel" or nothing. */
  readonly templateIndex: { readonly fits: readonly { readonly from: string; readonly type: string }[] };
}

export interface App {
  readonly id: string;
  readonly name: string;
  /** The nouns of what it holds: "email" and "emails". */
  readonly item: string;
  readonly items: string;
  /** One of the categories that the list of automations comes with. */
  readonly category?: string;
  /** The user is signed in to it. */
  readonly connected?: boolean;
  /** The sign-in has run out. */
  readonly expired?: boolean;
  /** When the user has signed in, in milliseconds. */
  readonly since?: number;
  /** How one signs in: on a page of the app's own, or not at all, as this service is not set up for it. Otherwise by the form. */
  readonly signIn?: 'page' | 'none';
  /** What the user fills in to sign in. */
  readonly form?: readonly KeyField[];
  readonly events: readonly AppEvent[];
  readonly queries: readonly AppQuery[];
  readonly actions: readonly AppAction[];
  readonly pickers: readonly Picker[];
  /** Help with the prompt that the app is applied to. */
  readonly guidance?: Guidance;
}

export interface Guidance {
  /** Stands in the empty field. */
  readonly placeholder: string;
  /** Prompts to try. */
  readonly tips: readonly string[];
}

export interface KeyField {
  readonly key: string;
  readonly label: string;
  readonly required?: boolean;
  readonly isSecret?: boolean;
  readonly help?: string;
}

export interface AppEvent {
  readonly id: string;
  /** Follows "When ". */
  readonly label: string;
  /** Only an automation that has it already still shows it. */
  readonly retired?: boolean;
  /** False where the user's sign-in does not reach so far. */
  readonly available?: boolean;
  /** The interface of the app that tells of it. */
  readonly api?: string;
  /** The event happens many times a day. */
  readonly often?: boolean;
  /** What it passes on. Its ideas are those of the query, unless it has its own. */
  readonly reads?: { readonly say: string; readonly query?: string; readonly ideas?: readonly Idea[] };
  readonly watch?: EventWatch;
  /** The event can wait for a column of the watched thing to change to a value. */
  readonly only?: boolean;
}

/** How an event watches one thing. */
export interface EventWatch {
  readonly picker: string;
  /** The user may also leave it open which thing is watched. */
  readonly any?: boolean;
  /** The setting that receives the id of the item, or its name. */
  readonly key?: string;
  /** What the setting receives. An object names several settings, each with the field of the item that goes into it. */
  readonly set?: 'id' | 'name' | Readonly<Record<string, string>>;
  /** Follows the label of the event. */
  readonly say?: string;
  /** Takes the place of that label. */
  readonly label?: string;
}

export interface AppQuery {
  readonly id: string;
  readonly name: string;
  /** What it finds, in one sentence. */
  readonly line?: string;
  readonly api?: string;
  /** The query finds exact items, without AI. */
  readonly isListed?: boolean;
  readonly say: string;
  /** The sentence for the item with the id "current". */
  readonly sayCurrent?: string;
  /** The id of the picker whose item it reads. */
  readonly pick?: string;
  /** The field in which the user types what is searched for. */
  readonly ask?: { readonly label: string; readonly placeholder: string; readonly chips: readonly string[]; readonly isCode?: boolean };
  readonly ideas?: readonly Idea[];
}

/** Something to make of what was read. */
export interface Idea {
  readonly label: string;
  readonly sub: string;
  readonly type?: string;
  readonly prompt: string;
}

export interface AppAction {
  readonly id: string;
  /** A verb phrase that says where to: "post it in Slack". */
  readonly label: string;
  /** Anyone can see what it posts. */
  readonly public?: boolean;
  readonly hidden?: boolean;
  readonly available?: boolean;
  readonly apis?: readonly string[];
  /** The types that it is meant for; without them all. */
  readonly makes?: readonly string[];
  readonly fields: readonly ActionField[];
}

export interface ActionField {
  readonly key: string;
  readonly label: string;
  readonly required?: boolean;
  readonly picker?: string;
  readonly long?: boolean;
  readonly placeholder?: string;
}

export interface Picker {
  readonly id: string;
  readonly name: string;
  /** The pickers that lead to it, from the top. */
  readonly levels?: readonly string[];
}

/** An item that a picker lists. */
export interface PickedItem {
  readonly id: string;
  readonly name: string;
  readonly fields?: Readonly<Record<string, string | boolean | string[]>>;
}

/** Something that an automation can make. */
export interface ContentType {
  readonly id: string;
  readonly label: string;
  /** The name within a sentence: "Kanban board", "mind map". */
  readonly noun: string;
  readonly icon: string;
  readonly look: ContentTypeLook;
  /** AI cannot make it. */
  readonly placeOnly?: boolean;
  /** The user's own agent can make it. */
  readonly agent?: boolean;
  /** Items can only be placed into a component that exists. */
  readonly needsItem?: boolean;
  /** Each item becomes a component of its own. */
  readonly each?: boolean;
}

/** The small drawing that stands for a type: one of its own, pictures of components, or its icon in a frame. */
export type ContentTypeLook =
  | 'empathy'
  | 'decisions'
  | 'retro'
  | 'kanban'
  | 'themes'
  | 'mind'
  | 'timeline'
  | 'gantt'
  | 'design'
  | 'wireframe'
  | 'flow'
  | 'kit'
  | `thumb:${string}`
  | 'frame';

export interface QuazelEvent {
  readonly id: string;
  readonly label: string;
  readonly isAboutBoard: boolean;
}

const withId = <Entry extends { readonly id: string }>(entries: readonly Entry[] | undefined, id: string | null | undefined) =>
  entries?.find((entry) => entry.id === id);

export const appOf = ({ apps }: Catalogue, id: string | null | undefined): App | undefined => withId(apps, id);

export const appEventOf = (catalogue: Catalogue, when: Trigger | null): AppEvent | undefined =>
  when?.kind === 'app' ? withId(appOf(catalogue, when.app)?.events, when.event) : undefined;

export const quazelEventOf = ({ quazelEvents }: Catalogue, when: Trigger | null): QuazelEvent | undefined =>
  when?.kind === 'quazel' ? withId(quazelEvents, when.event) : undefined;

export const queryOf = (app: App | undefined, id: string | undefined): AppQuery | undefined => withId(app?.queries, id);

export const contentTypeOf = ({ types }: Catalogue, { make }: Pick<Automation, 'make'>): ContentType | undefined =>
  withId(types, make.type);

export const actionOf = (catalogue: Catalogue, { then }: Pick<Automation, 'then'>): AppAction | undefined =>
  withId(appOf(catalogue, then?.app)?.actions, then?.action);
