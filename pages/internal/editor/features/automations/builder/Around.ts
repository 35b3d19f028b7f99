import type { BoardFrame, Column, KeptAutomation, SettingField, Usage } from '#contract/automations/calls.ts';
import type { App, Catalogue, PickedItem } from '#contract/automations/catalogue.ts';
import type { PlaceOptions } from '#contract/automations/mapping.ts';
import type { Target } from '#contract/automations/places.ts';
import type { automationCall } from '#subjects/automations/call.ts';
import { Asked } from './Asked.ts';

export interface Board {
  readonly id: string;
  readonly title: string;
  readonly space: string;
}

export interface Bridge {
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
  readonly targets: readonly Target[];
  /** The board beneath the page. */
  readonly board: { readonly id: string; readonly title: string } | null;
  readonly timezone: string;
  readonly usage: Usage | undefined;
  /** The models for texts. */
  readonly models: readonly { readonly id: string; readonly label: string }[];
  /** The user's own agent, on this machine. */
  readonly bridge: Bridge;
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
  readonly picks: Asked<readonly PickedItem[]>;
  readonly boards: Asked<readonly Board[]>;
  readonly frames: Asked<readonly BoardFrame[]>;
  readonly settings: Asked<readonly SettingField[]>;
  readonly columns: Asked<readonly Column[]>;
  readonly places: Asked<PlaceOptions>;

  constructor(changed: () => void) {
    this.picks = new Asked(changed);
    this.boards = new Asked(changed);
    this.frames = new Asked(changed);
    this.settings = new Asked(changed);
    this.columns = new Asked(changed);
    this.places = new Asked(changed);
  }

  renew(): void {
    for (const list of [this.picks, this.boards, this.frames]) list.clear();
  }

  /** After a new sign-in all of it may be different. */
  forget(): void {
    for (const list of [this.picks, this.settings, this.columns, this.places]) list.clear();
  }

  /** Whoever comes back to something that could not be had asks again. */
  retry(): void {
    for (const list of [this.settings, this.columns, this.places]) list.forgetFailures();
  }
}
