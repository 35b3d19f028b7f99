import type { DatabaseColumn, SettingField } from '#contract/automations/calls.ts';
import type { App, PickedItem } from '#contract/automations/catalogue.ts';
import type { ItemField } from '#contract/automations/mapping.ts';
import type { ReadStep, Trigger } from '#contract/automations/record.ts';
import { Refusal } from '../Refusal.ts';
import type { UserRow } from '../store/Accounts.ts';

/** One thing that was read, such as a mail or a comment. */
export interface ReadItem {
  /** All of it, as the AI reads it. */
  readonly text: string;
  /** What can be placed as it is, by the paths that a mapping names. */
  readonly fields: Readonly<Record<string, string>>;
}

export interface Reading {
  /** The run begins with what its event passed on; one by hand takes the latest. */
  readonly when: Trigger;
  readonly read: ReadStep | null;
  /** The source in the user's own words, where nothing was picked. */
  readonly source: string;
  readonly signal: AbortSignal;
}

/** What the last step sends. */
export interface ActionRequest {
  readonly action: string;
  readonly config: Readonly<Record<string, unknown>>;
  /** Names one run alike at each try: an app that knows such a key takes it once. */
  readonly key: string;
  readonly board: { readonly title: string; readonly address: string };
  /** The picture of what was made, as a PNG. */
  readonly picture: Buffer | undefined;
  readonly signal: AbortSignal;
}

export type AppTrigger = Extract<Trigger, { kind: 'app' }>;

export interface News {
  readonly place: string;
  readonly events: readonly ReadItem[];
}

/** The refusal of a last step that may have been sent all the same. */
export class MaybeSent extends Refusal {}

/** What an automation watches is no longer there. */
export class WatchGone extends Refusal {}

/** An app as automations use it. What goes wrong is a `Refusal`; that of a sign-in begins with "Connect NAME. " or "Reconnect NAME. " */
export interface Connector {
  readonly app: App;
  /** The id of one of the `appCategories`. */
  readonly category: string;
  isConnected(user: UserRow): boolean;
  /** What else the user sees of the sign-in. */
  signIn?(user: UserRow): Pick<App, 'expired' | 'since' | 'signIn'>;
  read(user: UserRow, reading: Reading): Promise<readonly ReadItem[]>;
  /** What `ReadItem.fields` will hold for this, without reading. */
  itemFields?(user: UserRow, reading: Pick<Reading, 'when' | 'read'>): Promise<readonly ItemField[]>;
  /** The items of one of its pickers. */
  pick?(user: UserRow, picking: { readonly picker: string; readonly parent: string; readonly q: string }): Promise<readonly PickedItem[]>;
  /** The settings of one of its events. */
  settings?(user: UserRow, event: string): Promise<readonly SettingField[]>;
  /** The columns that the event can wait for, of the thing that it watches. */
  columns?(user: UserRow, event: string, watched: string): Promise<readonly DatabaseColumn[]>;
  /** What has happened since `place`, an event each; without that only the place to begin from. */
  news?(user: UserRow, when: AppTrigger, place: string | undefined): Promise<News>;
  /** Answers where it can be seen. */
  send(user: UserRow, sending: ActionRequest): Promise<string | undefined>;
}

/** The apps that automations can read from and send to. */
export class Apps {
  readonly connectors: Map<string, Connector> = new Map();

  get list(): readonly App[] {
    return Array.from(this.connectors.values(), ({ app }) => app);
  }

  /** The apps with what this user can do with them. */
  listFor(user: UserRow): readonly App[] {
    return Array.from(this.connectors.values(), (each) => ({
      ...each.app,
      category: each.category,
      connected: each.isConnected(user),
      ...each.signIn?.(user),
    }));
  }

  /** One that the user is signed in to. */
  connected(user: UserRow, id: string): Connector {
    const connector = this.connectors.get(id);
    if (!connector) throw new Refusal('This app is no longer there. Pick another one.');
    if (!connector.isConnected(user)) throw new Refusal(`Connect ${connector.app.name}. Then pick from it.`);
    return connector;
  }
}
