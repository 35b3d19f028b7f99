import { z } from 'zod';
import type { AutomationAnswers } from '../automations/calls.ts';
import type { App } from '../automations/catalogue.ts';
import { flag, id, longText, text } from '../shapes.ts';

const asked = { reqid: text.optional() };

/** What a window sends as `connectormanager`, about the apps of its user. */
export const connectorCall = z.discriminatedUnion('calltype', [
  z.looseObject({ calltype: z.literal('list'), data: z.looseObject(asked) }),
  /** Signs in with what the form of the app asks for, or names the page where that is done. */
  z.looseObject({
    calltype: z.literal('connect'),
    data: z.looseObject({ ...asked, appId: id, initParams: z.record(text, text).optional(), back: text.optional() }),
  }),
  /** Whether the user has signed in there, with the ticket that their browser has brought back. */
  z.looseObject({ calltype: z.literal('check'), data: z.looseObject({ ...asked, appId: id, ticket: text.optional() }) }),
  z.looseObject({ calltype: z.literal('disconnect'), data: z.looseObject({ ...asked, appId: id }) }),
  /** Asks what an app holds about the words of a prompt, as windows of other versions do: ours send `connectorproxy`. */
  z.looseObject({ calltype: z.literal('read'), data: z.looseObject({ ...asked, appId: id, words: longText, isTalk: flag.optional() }) }),
]);

/**
 * The answer about connected apps, for the window that has asked. A new list goes to all windows of its user, whenever a sign-in changes.
 */
export interface ConnectorAnswer extends Partial<AutomationAnswers['check']>, Partial<AutomationAnswers['disconnect']> {
  readonly cmd: 'connectormanager';
  readonly calltype: string;
  readonly reqid?: string | undefined;
  readonly apps?: readonly App[];
  readonly url?: string;
  readonly content?: string;
}
