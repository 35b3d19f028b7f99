/*
 * Joins an app's adapter to the sign-ins that Connections keeps, so that callers name a user and
 * never handle a sign-in. Calls to the adapter go through one helper, which fetches the sign-in,
 * runs the work and turns a refused one into an expired connection and a request to reconnect.
 * Other errors pass unchanged, except that news reports a watched thing that is gone as WatchGone.
 */
import type { App } from '#contract/automations/catalogue.ts';
import { type AppTrigger, type Connector, WatchGone } from '../automations/apps.ts';
import { Beside } from '../base/Beside.ts';
import { ThingGone, TokenRefused } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import type { AppAdapter } from './AppAdapter.ts';
import { Connections } from './Connections.ts';

/** The app with the sign-in of whoever uses it. */
export function connectorOf(service: Service, adapter: AppAdapter): Connector {
  const { app, category } = adapter;
  const connections = service.use(Connections);
  const beside = service.use(Beside);

  /** A refused sign-in is noted before anybody else tries it. */
  const as = async <Answer>(user: UserRow, work: (signIn: unknown) => Promise<Answer> | undefined): Promise<Answer | undefined> => {
    // Kept for the comparison below: only the sign-in that was refused may expire, not a newer
    // one.
    const signIn = connections.signInOf(user, app);
    try {
      // Without await a rejected promise would leave this block uncaught, and the sign-in would
      // not expire.
      return await work(signIn);
    } catch (error) {
      if (!(error instanceof TokenRefused)) throw error;
      // The user may have signed in anew meanwhile.
      if (JSON.stringify(connections.signInOf(user, app)) === JSON.stringify(signIn)) connections.expire(user, app);
      throw new Refusal(`Reconnect ${app.name}. It no longer accepts your sign-in.`);
    }
  };

  return {
    app,
    category,
    isConnected: (user) => connections.isConnected(user, app.id),
    signIn: (user) => connections.stateOf(user, app.id),
    read: async (user, reading) => (await as(user, (signIn) => adapter.read(signIn, reading, beside))) ?? [],
    // An adapter may lack this method. The work is then undefined, and the answer is an empty
    // list.
    itemFields: async (user, reading) => (await as(user, (signIn) => adapter.itemFields?.(signIn, reading))) ?? [],
    pick: async (user, picking) => (await as(user, (signIn) => adapter.pick?.(signIn, picking))) ?? [],
    settings: async (user, event) => (await as(user, (signIn) => adapter.settings?.(signIn, event))) ?? [],
    columns: async (user, event, watched) => (await as(user, (signIn) => adapter.columns?.(signIn, event, watched))) ?? [],
    ...(adapter.news && {
      // A refused sign-in is already a Refusal when it gets to refuseGone, which passes it on.
      news: async (user, when, place) =>
        (await as(user, (signIn) => adapter.news?.(signIn, when, place, beside)).catch((error) => refuseGone(app, when, error))) ?? {
          place: place ?? '',
          events: [],
        },
    }),
    send: (user, sending) => as(user, (signIn) => adapter.send(signIn, sending)),
  };
}

/** Waiting for it would never end. */
function refuseGone({ name }: App, { watch }: AppTrigger, error: unknown): never {
  // Without a watched thing there is nothing to name or to pick anew, so the error stays as it is.
  if (!(error instanceof ThingGone) || !watch) throw error;
  throw new WatchGone(`“${watch.name}” is no longer there, or ${name} does not let you read it. Pick another one.`);
}
