import type { DatabaseColumn, KeptAutomation, SettingField, UpdatableFrame, Usage } from '#contract/automations/calls.ts';
import type { App, Catalogue, PickedItem } from '#contract/automations/catalogue.ts';
import type { PlaceOptions } from '#contract/automations/mapping.ts';
import type { TargetSpace } from '#contract/automations/places.ts';
import type { automationCall } from '#subjects/automations/call.ts';
import { AnswerCache } from './AnswerCache.ts';

export interface TargetBoard {
  readonly id: string;
  readonly title: string;
  readonly space: string;
}

export interface BridgeState {
  /** This window can reach one. */
  readonly isOffered: boolean;
  readonly isConnected: boolean;
  readonly agent: string;
  /** The user is connecting it. */
  readonly isAwaited: boolean;
  /** Answers whether it is connected by then. */
  connect(): Promise<boolean>;
}

/** The surroundings of a builder, as the page of the automations provides them. */
export interface Around {
  readonly catalogue: Catalogue;
  readonly appCategories: readonly { readonly id: string; readonly label: string }[];
  readonly targets: readonly TargetSpace[];
  /** The board beneath the page. */
  readonly board: { readonly id: string; readonly title: string } | null;
  readonly timezone: string;
  readonly usage: Usage | undefined;
  /** The models for texts. */
  readonly models: readonly { readonly id: string; readonly label: string }[];
  /** The user's own agent, on this machine. */
  readonly bridge: BridgeState;
  readonly lists: Lists;
  readonly call: typeof automationCall;
  redraw(): void;
  find(id: string): KeptAutomation | undefined;
  /** Puts what was saved into the list. */
  keep(automation: KeptAutomation): void;
  /** The automation has got its id. */
  tellAddress(): void;
  run(automation: KeptAutomation): Promise<void>;
  /** A new automation is on. */
  finish(automation: KeptAutomation): void;
  /** Signs the user in to an app, and then goes on with the automation. Nothing where the page cannot. */
  connect?(app: App, turnsOn: boolean): void;
  /** All apps, or what one of them can do. */
  showApps?(id?: string): void;
}

/** The lists that the service has given the builder. Those to pick from are fetched anew at each opening of the page, the rest once. */
export class Lists {
  readonly picks: AnswerCache<readonly PickedItem[]>;
  readonly boards: AnswerCache<readonly TargetBoard[]>;
  readonly frames: AnswerCache<readonly UpdatableFrame[]>;
  readonly settings: AnswerCache<readonly SettingField[]>;
  readonly columns: AnswerCache<readonly DatabaseColumn[]>;
  readonly places: AnswerCache<PlaceOptions>;

  constructor(changed: () => void) {
    this.picks = new AnswerCache(changed);
    this.boards = new AnswerCache(changed);
    this.frames = new AnswerCache(changed);
    this.settings = new AnswerCache(changed);
    this.columns = new AnswerCache(changed);
    this.places = new AnswerCache(changed);
  }

  renew(): void {
    for (const list of [this.picks, this.boards, this.frames]) list.clear();
  }

  /** Empties the lists after a new sign-in, as all of them may be different. */
  forget(): void {
    for (const list of [this.picks, this.settings, this.columns, this.places]) list.clear();
  }

  /** Forgets what could not be fetched, so that it is asked for again. */
  retry(): void {
    for (const list of [this.settings, this.columns, this.places]) list.forgetFailures();
  }
}
