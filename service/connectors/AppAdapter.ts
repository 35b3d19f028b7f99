import type { DatabaseColumn, SettingField } from '#contract/automations/calls.ts';
import type { App, PickedItem } from '#contract/automations/catalogue.ts';
import type { ItemField } from '#contract/automations/mapping.ts';
import {
  type ActionRequest,
  type AppTrigger,
  type Connector,
  MaybeSent,
  type News,
  type ReadItem,
  type Reading,
} from '../automations/apps.ts';
import type { Reader } from '../base/Beside.ts';
import { ToolUnreachable } from '../managers/outside-tools/OutsideToolAdapter.ts';

/** Awaits something that must not be sent twice. When the connection is lost, the refusal says that it may have arrived. */
export async function sendOnce<Answer>(work: Promise<Answer>): Promise<Answer> {
  try {
    return await work;
  } catch (error) {
    if (!(error instanceof ToolUnreachable)) throw error;
    throw new MaybeSent('the connection was lost while it was being sent, so it may have arrived.');
  }
}

/**
 * An app: what it can do, in words, and how that is done with a user's sign-in. Each is a file, and a line in `adapters.ts`.
 * What goes wrong is a `Refusal`: a `TokenRefused` where the sign-in is no longer accepted, a `ThingGone` where there is nothing to read any more.
 */
export interface AppAdapter<SignIn = unknown> {
  readonly app: App;
  /** The id of one of the categories. */
  readonly category: string;
  /** Tries what the user has filled in, and answers what is kept of it, sealed. */
  signIn(fields: Readonly<Record<string, string>>): Promise<SignIn>;
  /** The sign-in on a page of the app's own, if it has one. */
  readonly page?: {
    /** Whether the operator of the service has registered it with the app. */
    isSetUp(): boolean;
    address(asked: { readonly state: string; readonly redirect: string; readonly challenge: string }): string;
    finish(answer: { readonly code: string; readonly redirect: string; readonly verifier: string }): Promise<SignIn>;
  };
  /** What others wrote is read by `beside`. */
  read(signIn: SignIn, reading: Reading, beside?: Reader): Promise<readonly ReadItem[]>;
  itemFields?(signIn: SignIn, reading: Pick<Reading, 'when' | 'read'>): Promise<readonly ItemField[]>;
  pick?(signIn: SignIn, picking: Parameters<NonNullable<Connector['pick']>>[1]): Promise<readonly PickedItem[]>;
  settings?(signIn: SignIn, event: string): Promise<readonly SettingField[]>;
  columns?(signIn: SignIn, event: string, watched: string): Promise<readonly DatabaseColumn[]>;
  news?(signIn: SignIn, when: AppTrigger, place: string | undefined, beside?: Reader): Promise<News>;
  send(signIn: SignIn, sending: ActionRequest): Promise<string | undefined>;
}
