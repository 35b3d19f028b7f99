/*
 * Answers the calls about automations and puts them on their addresses. Each name in
 * automationCalls becomes a POST route through pathOf, which checks the fields, requires a
 * signed-in user and hands both to the function of that name in the table of answers. The routes
 * written out beside them need no account: the return from a sign-in at another service, the logos
 * of apps, and the requests of local agents, which bring a token. Calls that can change what is
 * due next pass their answer through planned, which wakes the Runner.
 */
import { z } from 'zod';
import { automationsPath } from '#contract/automations/address.ts';
import { type AutomationAnswers, type AutomationCall, type AutomationFields, automationCalls } from '#contract/automations/calls.ts';
import { id, longText, text } from '#contract/shapes.ts';
import { Credits } from '../ai/Credits.ts';
import { Automations, readRecord } from '../automations/Automations.ts';
import { Apps } from '../automations/apps.ts';
import { draft, listFromWords } from '../automations/drafting.ts';
import { Frames } from '../automations/Frames.ts';
import { happeningTables } from '../automations/Happenings.ts';
import { agentTables, LocalAgents } from '../automations/LocalAgents.ts';
import { placeOptions } from '../automations/place-options.ts';
import { Runner } from '../automations/Runner.ts';
import { Runs } from '../automations/Runs.ts';
import { Templates } from '../automations/Templates.ts';
import { automationTables } from '../automations/tables.ts';
import { asJSON } from '../base/as-json.ts';
import type { Caller } from '../base/Caller.ts';
import { anybody, formPath, type Manager, signedIn } from '../base/manager.ts';
import type { ServicePath } from '../base/paths.ts';
import { sendPublic } from '../base/send-file.ts';
import { adapters, categories } from '../connectors/adapters.ts';
import { connectorOf } from '../connectors/connector.ts';
import { readAppLogo } from '../connectors/logos.ts';
import { SignInPages } from '../connectors/SignInPages.ts';
import { signingIn } from '../connectors/signing-in.ts';
import { Watching } from '../connectors/Watching.ts';
import { isStaff } from './packs/Store.ts';

/**
 * Ties each name to its own fields and answer. A call that is added to the contract but has no
 * function here does not compile.
 */
type Answers = {
  [Name in AutomationCall]: (caller: Caller, fields: AutomationFields<Name>) => AutomationAnswers[Name] | Promise<AutomationAnswers[Name]>;
};

/** The calls about the automations of the asking user. */
const answers: Answers = {
  // Gathers in one answer what the overview shows: the automations, the apps and templates to
  // choose from, and how much the user has used.
  async list({ service, user }) {
    // Awaited before the rest, as in save, toggle and duplicate: the calls after it do not wait,
    // so the places have to be known to Frames by then. Without an id, placesOf is asked for all
    // automations of the user.
    await service.use(Frames).learn(user, service.use(Automations).placesOf(user));
    const [automations, templates] = [service.use(Automations), service.use(Templates)];
    const { placeable, templateIndex } = automations.catalogue;
    const { totalCredits: total, availableCredits: left } = service.use(Credits).of(user.username);
    return {
      automations: automations.list(user),
      apps: service.use(Apps).listFor(user),
      placeable,
      appCategories: categories,
      templateIndex: { ...templateIndex, categories: templates.categories },
      templateRights: { publish: isStaff(user) },
      usage: { runsUsed: service.use(Runs).countOfUser(user), credits: { left, total } },
    };
  },

  async save({ service, user }, { automation }) {
    await service.use(Frames).learn(user, [automation.in]);
    // The argument is evaluated first, so the automation is saved before planned lets the Runner
    // look again.
    return planned(service, { automation: service.use(Automations).save(user, automation) });
  },
  async toggle({ service, user }, { id, active }) {
    // With the id, only the places of this one automation are learned.
    await service.use(Frames).learn(user, service.use(Automations).placesOf(user, id));
    const automation = service.use(Automations).toggle(user, id, active);
    // What comes from now on counts.
    if (active) void service.use(Watching).lookFor(service.use(Automations).find(user, id));
    return planned(service, { automation });
  },
  async duplicate({ service, user }, { id }) {
    await service.use(Frames).learn(user, service.use(Automations).placesOf(user, id));
    return { automation: service.use(Automations).duplicate(user, id) };
  },
  delete({ service, user }, { id }) {
    service.use(Automations).delete(user, id);
    return { id };
  },

  runs({ service, user }, { id, status = '' }) {
    // The find has to stay in front: it is the only step here that is told who is asking, as
    // Runs.list gets nothing but the id.
    const { name, then } = service.use(Automations).toRecord(service.use(Automations).find(user, id));
    return { runs: service.use(Runs).list(id, status), automation: { name, then } };
  },
  run: (caller, { id }) => ({ run: caller.service.use(Runner).runByHand(caller, id) }),
  send: (caller, fields) => ({ run: caller.service.use(Runner).sendByHand(caller, fields) }),

  templates: ({ service, user }, fields) => service.use(Templates).page(user, fields),
  template: ({ service, user }, { id }) => ({ template: service.use(Templates).find(user, id) }),
  deletetemplate(caller, { id }) {
    caller.service.use(Templates).delete(caller, id);
    return { id };
  },

  savetemplate(caller, fields) {
    const automation = readRecord(caller.service.use(Automations).find(caller.user, fields.id));
    return { id: caller.service.use(Templates).save(caller, automation, fields) };
  },

  boards({ service, user }, { q = '' }) {
    const projects = service.projects.listRecent(user, 100, q.trim());
    // Titles by id, for the lookup below. A board in a space that is not in this list is shown
    // with an empty space name.
    const spaces = new Map(service.spaces.list(user).map(({ id, title }) => [id, title]));
    // Leaves boards of the one drawing type which the user may also write to. The same right is
    // asked for again when the frames of a board are listed.
    const isOpen = ({ drawingType, permissionType, readonly }: (typeof projects)[number]) =>
      drawingType === 'mindcove' && permissionType !== 'Reviewer' && !readonly;
    const boards = projects
      .filter(isOpen)
      .map(({ id, title, spaceId, options }) => ({ id, title, space: spaces.get(spaceId) ?? '', icon: iconIn(options) }));
    return { boards };
  },
  async frames(caller, { boardId }) {
    // The project is opened as an Editor first, and its id is taken from there. A user without
    // that right does not get as far as Frames.
    return { frames: await caller.service.use(Frames).list(caller.project(boardId, 'Editor').id) };
  },

  ...signingIn,

  agenttoken: ({ service, user }) => ({ token: service.use(LocalAgents).issue(user.username) }),
  draft,
  listfromwords: listFromWords,
  placefields: placeOptions,
  // Settings, columns and pick are optional for a connector. One that lacks the method, or answers
  // nothing, gives an empty list, so windows need no special case.
  fields: async ({ service, user }, { app, event }) => ({
    fields: (await service.use(Apps).connected(user, app).settings?.(user, event)) ?? [],
  }),
  onlycolumns: async ({ service, user }, { app, event, scope }) => ({
    columns: (await service.use(Apps).connected(user, app).columns?.(user, event, scope)) ?? [],
  }),
  // The app only selects the connector; all other fields are handed on to it untouched.
  pick: async ({ service, user }, { app, ...picking }) => ({
    items: (await service.use(Apps).connected(user, app).pick?.(user, picking)) ?? [],
  }),

  claimdrawing: (caller) => ({ drawing: caller.service.use(Runner).claim(caller) }),
  // Keeping and ending both answer whether the drawing is still the caller's, so a window can
  // learn that it has lost its claim.
  keepdrawing: (caller, fields) => ({ isYours: caller.service.use(Runner).keep(caller, fields) }),
  enddrawing: (caller, fields) => ({ isYours: caller.service.use(Runner).end(caller, fields) }),
};

export default {
  tables: { ...automationTables, ...agentTables, ...happeningTables },
  start(service) {
    // Connectors are registered before the Runner and Watching start, so the first thing that
    // falls due already finds its app.
    for (const adapter of adapters) service.use(Apps).connectors.set(adapter.app.id, connectorOf(service, adapter));
    service.use(Runner).start();
    service.use(Watching).start();
  },
  paths: {
    ...Object.fromEntries(Object.keys(automationCalls).map((name) => [`POST ${automationsPath}${name}`, pathOf(name as AutomationCall)])),
    [`GET ${automationsPath}signedin`]: formPath(
      { state: text, code: text.optional() },
      anybody((service, { state, code = '', reply }) => {
        // A sign-in that the user declines comes back without a code. It is passed on as '', so
        // that SignInPages hears of it too.
        const back = service.use(SignInPages).comeBack({ state, code });
        // Set before the branch, so the redirect and the plain text both carry them. The address
        // of this page holds the state and the code, and no-referrer keeps the browser from
        // telling it to the next page.
        reply.headers({ 'Content-Security-Policy': "default-src 'none'", 'Referrer-Policy': 'no-referrer' });
        if (back) return reply.redirect(back);
        return reply.type('text/plain; charset=utf-8').send('This sign-in is over. Begin it again in Quazel.');
      }),
    ),
    'GET /images/integration/connectors/:file': formPath(
      { file: text },
      anybody(async (_service, { file, reply }) => sendPublic(reply, 'image/svg+xml', await readAppLogo(file.replace(/\.svg$/, '')))),
    ),
    /** An agent proves by its token whose it is. */
    [`POST ${automationsPath}agentwork`]: formPath(
      { token: text, done: z.object({ id, answer: longText.optional(), error: longText.optional() }).optional() },
      anybody((service, { token, done, reply }) => service.use(LocalAgents).next(token, done, () => reply.raw.destroyed)),
    ),
  },
} satisfies Manager;

function pathOf<Name extends AutomationCall>(name: Name): ServicePath {
  // Looking up by a type parameter loses the tie between a name and its fields, hence the cast.
  // The shape from automationCalls in the same route keeps it true at run time.
  const answer = answers[name] as (caller: Caller, fields: unknown) => unknown;
  // The reply and the request are taken out, so the answer gets only the fields of the call. The
  // function runs inside asJSON, which is given the reply as well.
  return formPath(
    automationCalls[name],
    signedIn((caller, { reply, request: _, ...fields }) => asJSON(reply, () => answer(caller, fields))),
  );
}

/** Looks again what is due next, after a change of an automation. */
function planned<Answer>(service: Caller['service'], answer: Answer): Answer {
  // By now the change is made, since the answer was worked out before this call.
  service.use(Runner).tick();
  return answer;
}

/**
 * Options are kept as JSON text: '{"icon":"star"}' gives "star".
 */
function iconIn(options: string): string {
  try {
    // Object() turns null into an empty object, so the text "null" gives '' and does not throw.
    return String(Object(JSON.parse(options)).icon ?? '');
  } catch {
    // Text that is no JSON costs a board its icon, not the user the whole list.
    return '';
  }
}
