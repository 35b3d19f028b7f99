/*
 * Lets a user sign in to an app, finish a sign-in and end it. An app either takes its fields at
 * once or sends the user to a page, whose sign-in is completed by a later call with a ticket.
 */
import type { AutomationAnswers, AutomationFields } from '#contract/automations/calls.ts';
import type { Caller } from '../base/Caller.ts';
import { adapterOf, Connections } from './Connections.ts';
import { SignInPages } from './SignInPages.ts';

/** What windows ask of the sign-ins of their user, wherever they show them. */
export const signingIn = {
  async connect(
    { service, user }: Caller,
    { appId, initParams = {}, back = '' }: AutomationFields<'connect'>,
  ): Promise<AutomationAnswers['connect']> {
    // With a page, nothing is connected yet: the answer holds only the address to open, and
    // `initParams` is not used.
    if (adapterOf(appId).page) return { url: service.use(SignInPages).begin(user, appId, back) };
    return { connected: true, resumed: await service.use(Connections).connect(user, appId, initParams) };
  },

  check: ({ service, user }: Caller, { appId, ticket = '' }: AutomationFields<'check'>): Promise<AutomationAnswers['check']> =>
    service.use(SignInPages).finish(user, appId, ticket),

  disconnect: ({ service, user }: Caller, { appId }: AutomationFields<'disconnect'>): AutomationAnswers['disconnect'] => ({
    paused: service.use(Connections).disconnect(user, appId),
  }),
};
