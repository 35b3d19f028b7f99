/*
 * Turns a user's sentence into the draft of an automation, or into a search of one app. Both ways
 * list what can be chosen, let a model fill in a zod shape whose enums hold the ids of that list,
 * and then look the chosen ids up in the same list again. `paid` wraps the work that asks the
 * model and `ask` sends the request, so a caller of `searchFor` has to bring its own payment.
 * Nothing is saved here: what the model leaves open comes back as null or a default.
 */
import { z } from 'zod';
import { time } from '#contract/ai/limits.ts';
import type { AutomationAnswers, AutomationFields } from '#contract/automations/calls.ts';
import type { App, Catalogue } from '#contract/automations/catalogue.ts';
import { setType, setWhen } from '#contract/automations/choices.ts';
import { longest, newMonthlyCap } from '#contract/automations/limits.ts';
import { placeFits } from '#contract/automations/places.ts';
import type { Automation, ReadStep, Schedule, Trigger } from '#contract/automations/record.ts';
import { dayNames, firstTime } from '#contract/automations/schedule.ts';
import { Credits } from '../ai/Credits.ts';
import { Requests } from '../ai/Requests.ts';
import { modelInstructions } from '../ai/writers.ts';
import type { Caller } from '../base/Caller.ts';
import { Refusal } from '../Refusal.ts';
import { Automations } from './Automations.ts';

/** How long a user waits for a draft, in milliseconds. */
const patience = 110_000;

/** The places that only an event has: the board or the space that it is about. */
const ownPlaces = [
  { id: 'that-board', label: 'onto the board that the event is about', mode: 'eventboard' },
  { id: 'that-space', label: 'a new board in the space that the event is about', mode: 'eventspace' },
] as const;

/**
 * The cast tells the type checker that there is a first name. `ids` and `searchFor` see to that by
 * adding 'none', even when their own list is empty.
 */
const enumOf = (...names: readonly string[]) => z.enum(names as [string, ...string[]]);

/** Makes an automation of a sentence, of what there is. All else is left to the user. */
export async function draft(caller: Caller, { text, spaces }: AutomationFields<'draft'>): Promise<AutomationAnswers['draft']> {
  const { catalogue } = caller.service.use(Automations);
  const { apps, types, quazelEvents } = catalogue;
  // Each entry pairs the id that the model sees with the finished trigger, so its answer needs no
  // taking apart. The prefix keeps equal event ids of two apps distinct: an own event `comment`
  // becomes `quazel-comment`.
  const events = [
    ...quazelEvents.map(({ id, label }) => ({ id: `quazel-${id}`, label, when: { kind: 'quazel', event: id } as Trigger })),
    ...apps.flatMap((app) =>
      app.events
        .filter(({ retired }) => !retired)
        .map(({ id, label }) => ({
          id: `${app.id}-${id}`,
          label: `In ${app.name} ${label}`,
          when: { kind: 'app', app: app.id, event: id, config: {}, watch: null } as Trigger,
        })),
    ),
  ];
  // `app` and `action` are kept beside the joined id, since an id that may hold hyphens itself
  // could not be split again with certainty.
  const actions = apps.flatMap((app) =>
    app.actions.filter(({ hidden }) => !hidden).map(({ id, label }) => ({ id: `${app.id}-${id}`, label, app: app.id, action: id })),
  );
  // With 'none' the model can decline within the enum. The lookups below then find no entry, which
  // ends as null in the draft.
  const ids = (list: readonly { readonly id: string }[]) => enumOf(...list.map(({ id }) => id), 'none');
  // The model must answer in this shape. `when` may be null if the sentence names no time or
  // event, and `monthday` stops at 28 because each month has that day; 'last' covers the end of
  // longer ones.
  const shape = z.object({
    name: z.string(),
    when: z
      .union([
        z.object({
          kind: z.literal('schedule'),
          every: z.enum(['hour', 'day', 'weekday', 'days', 'week', 'month']),
          time: time.nullable(),
          days: z.array(z.enum(dayNames)).describe('Of "days" and "week"'),
          monthday: z.union([z.int().min(1).max(28), z.literal('last')]).nullable(),
        }),
        z.object({ kind: z.literal('event'), event: enumOf(...events.map(({ id }) => id)) }),
        z.object({ kind: z.literal('manual') }),
      ])
      .nullable(),
    reads: ids(apps),
    makes: ids(types),
    prompt: z.string(),
    then: ids(actions),
    space: ids([...spaces, ...ownPlaces]),
    cannot: z.string(),
  });
  // Gives one line or none, so that spreading an empty list leaves no bare title in the
  // instructions.
  const list = (title: string, entries: readonly { readonly id: string; readonly label: string }[]) =>
    entries.length > 0 ? [`${title}: ${entries.map(({ id, label }) => `"${id}" ${label}`).join('; ')}`] : [];
  // The enums carry only ids. These lines tell the model what each id means, so both must come
  // from the same lists.
  const names = [
    ...list('Events', events),
    ...list(
      'Apps to read from',
      apps.map(({ id, name: label }) => ({ id, label })),
    ),
    ...list('What can be made', types),
    ...list('What can follow', actions),
    ...list('Spaces', [...spaces.map(({ id, title: label }) => ({ id, label })), ...ownPlaces]),
  ];
  const answer = await paid(caller, () => ask(caller, 'drafting', shape, names.join('\n'), text));
  // The check of `kind` does not reach into the callback for the type checker, hence
  // `Object(answer.when)`. An id that is not in the list gives undefined, and the trigger then
  // stays null.
  const event = answer.when?.kind === 'event' ? events.find(({ id }) => id === Object(answer.when).event)?.when : undefined;
  const when =
    answer.when?.kind === 'schedule' ? scheduleOf(answer.when) : answer.when?.kind === 'manual' ? ({ kind: 'manual' } as const) : event;
  const follow = actions.find(({ id }) => id === answer.then);
  // Starts without trigger, type and place, which are set below. The prompt falls back to the
  // user's own sentence if the model's is blank, and the config of a following action stays empty
  // for the user to fill in.
  let copy: Automation = {
    templateId: null,
    name: answer.name.trim(),
    when: null,
    in: null,
    monthlyCap: newMonthlyCap,
    then: follow ? { app: follow.app, action: follow.action, config: {}, auto: false } : null,
    sourceApp: apps.find(({ id }) => id === answer.reads)?.id ?? null,
    make: { type: null, title: '', prompt: answer.prompt.trim() || text.trim(), source: '', filter: '', read: null },
  };
  // Trigger and type go in before the place is chosen, because `placeFits` judges the copy as it
  // stands by then.
  if (when) copy = setWhen(copy, when, catalogue);
  if (answer.makes !== 'none') copy = setType(copy, answer.makes, catalogue);
  const space = spaces.find(({ id }) => id === answer.space);
  const mode = ownPlaces.find(({ id }) => id === answer.space)?.mode;
  // A place of the event counts only if it fits the draft. If the model answers 'that-board' and
  // it does not fit, no space has that id either, so the place becomes null and the user picks
  // one.
  const place = mode && placeFits(copy, { mode }, catalogue) ? { mode } : space ? { spaceid: space.id } : null;
  const { cannot } = answer;
  return { draft: { ...copy, in: place }, ...(cannot && { cannot }) };
}

/**
 * The model fills in all of these whatever `every` is, so some may be null, empty or beside the
 * point. `scheduleOf` keeps what the rhythm needs.
 */
interface Times {
  readonly every: Schedule['every'];
  readonly time: string | null;
  readonly days: readonly (typeof dayNames)[number][];
  readonly monthday: number | 'last' | null;
}

/**
 * Days become their positions in `dayNames`. For 'week' only the first counts: positions 2 and 4
 * give `weekday: 2`, and no day gives 0, which is Monday in `patternOf`. For 'day', both `days`
 * and `monthday` are dropped.
 */
function scheduleOf({ every, time, days, monthday }: Times): Schedule {
  const indices = days.map((day) => dayNames.indexOf(day));
  return {
    kind: 'schedule',
    every,
    time: time ?? firstTime,
    ...(every === 'week' && { weekday: indices[0] ?? 0 }),
    ...(every === 'days' && { days: indices }),
    ...(every === 'month' && { monthday: monthday ?? 1 }),
  };
}

/** Finds the search of the app that has exactly what the user describes. */
export async function listFromWords(
  caller: Caller,
  { app: id, text }: AutomationFields<'listfromwords'>,
): Promise<AutomationAnswers['listfromwords']> {
  // Looked up before `paid`, so that an unknown app is refused without touching the credits.
  const app = appIn(caller.service.use(Automations).catalogue, id);
  return { read: await paid(caller, () => searchFor(caller, app, text)) };
}

/** Lets the model choose the search of the app that finds what the user describes. The caller has paid for the answer already. */
export async function searchFor(caller: Caller, app: App, text: string): Promise<Extract<ReadStep, { query: string }>> {
  // Searches with a `pick` are left out, as the answer below has room only for words and a count.
  const queries = app.queries.filter(({ isListed, pick }) => isListed && !pick);
  const cannot = `${app.name} has no search for that. Try saying it another way, or pick it from the list.`;
  if (queries.length === 0) throw new Refusal(cannot);
  const shape = z.object({
    search: enumOf(...queries.map(({ id }) => id), 'none'),
    words: z.string(),
    count: z.int().min(1).max(100).nullable(),
  });
  const names = queries.map(({ id, name, line = '', ask }) => `"${id}" ${name}. ${line}${ask ? ' It takes words.' : ''}`).join('\n');
  const { search, count, words } = await ask(caller, 'listing', shape, names, text);
  const query = queries.find(({ id }) => id === search);
  // 'none' finds no query and ends here too, as does a search that takes words when the model gave
  // none.
  if (!query || (query.ask && !words)) throw new Refusal(cannot);
  // Words are passed on only to a search that takes them, and a null count is left out altogether.
  return { query: query.id, ...(query.ask && { text: words }), ...(count && { count }) };
}

export function appIn({ apps }: Pick<Catalogue, 'apps'>, id: string): App {
  const app = apps.find((each) => each.id === id);
  if (!app) throw new Refusal('This app is no longer there. Pick another one.');
  return app;
}

const paid = <Answer>({ service, user }: Caller, work: () => Promise<Answer>): Promise<Answer> =>
  service.use(Credits).spend(user.username, work);

async function ask<Answer>({ service }: Caller, name: string, shape: z.ZodType<Answer>, names: string, words: string): Promise<Answer> {
  const { instructions } = await modelInstructions(name);
  // Whichever comes first ends the request: the end of the service or 110 seconds. The clock
  // starts once the instructions are loaded, so their loading does not count.
  const signal = AbortSignal.any([service.lifetime, AbortSignal.timeout(patience)]);
  const request = {
    instructions: `${instructions}\n\n${names}`,
    words: words.slice(0, longest.source),
    signal,
  };
  return service.use(Requests).model.fill(shape, request);
}
