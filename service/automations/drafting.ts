import { z } from 'zod';
import type { AutomationAnswers, AutomationFields, Draft } from '#contract/automations/calls.ts';
import type { App, Catalogue, Query } from '#contract/automations/catalogue.ts';
import { setType, setWhen } from '#contract/automations/choices.ts';
import { longest, newMonthlyCap } from '#contract/automations/limits.ts';
import type { Automation, Read, Schedule, Trigger } from '#contract/automations/record.ts';
import { dayNames, firstTime } from '#contract/automations/schedule.ts';
import { withCapitalFirst } from '#contract/automations/words.ts';
import { Credits } from '../ai/Credits.ts';
import type { Example } from '../ai/Model.ts';
import { Requests } from '../ai/Requests.ts';
import { instructionsOf } from '../ai/writers.ts';
import type { Caller } from '../base/Caller.ts';
import { Refusal } from '../Refusal.ts';
import { Automations } from './Automations.ts';

/** So long somebody waits for it. In milliseconds. */
const patience = 110_000;

/** What a moment that comes round speaks of. */
const time = /day|week|month|hour|morning|evening|noon|night/i;
/** A small model takes these for all days. */
const workdays = /\b(?:work|week|working |business )days?\b/i;
/** They say which, and not about what. */
const order = /^(?:the|my|all|last|latest|newest|recent)$/i;

const enumOf = (...names: readonly string[]) => z.enum(names as [string, ...string[]]);

/** Makes an automation of a sentence, of what there is. All else is left to the user. */
export async function draft(caller: Caller, { text, spaces }: AutomationFields<'draft'>): Promise<AutomationAnswers['draft']> {
  const { catalogue } = caller.service.use(Automations);
  const { apps, types, quazelEvents } = catalogue;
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
  const actions = apps.flatMap((app) =>
    app.actions.filter(({ hidden }) => !hidden).map(({ id, label }) => ({ id: `${app.id}-${id}`, label, app: app.id, action: id })),
  );
  const shape = z.object({
    app: z.string().max(40),
    moment: z.string().max(200),
    starts: enumOf('schedule', 'manual', 'unsaid', ...events.map(({ id }) => id)),
    every: enumOf('hour', 'day', 'weekday', 'week', 'month', 'unsaid'),
    day: enumOf(...dayNames, 'unsaid'),
    monthday: enumOf(...Array.from({ length: 28 }, (_, at) => String(at + 1)), 'last', 'unsaid'),
    time: z.string().regex(/^(([01][0-9]|2[0-3]):[0-5][0-9])?$/),
    makes: enumOf(...types.map(({ id }) => id), 'unsaid'),
    then: enumOf(...actions.map(({ id }) => id), 'none'),
    name: z.string().max(60),
  });
  const list = (title: string, entries: readonly { readonly id: string; readonly label: string }[]) =>
    entries.length > 0 ? [`${title}: ${entries.map(({ id, label }) => `"${id}" ${label}`).join('; ')}`] : [];
  const names = [...list('starts', events), ...list('makes', types), ...list('then', actions)].join('\n');
  const answer = await paid(caller, () => ask(caller, 'drafting', shape, names, text));

  const said = apps.filter((app) => isNamed(app, text));
  const sent = actions.find(({ id, app }) => id === answer.then && said.some(({ id }) => id === app));
  const read = said.filter(({ id }) => id !== sent?.app || said.length === 1);
  const source = read.find(({ name }) => name === answer.app) ?? (read.length === 1 ? read[0] : undefined);
  const elsewhere = answer.app.trim() !== '' && !source && has(text, answer.app) && !has('Quazel', answer.app);
  const event = events.find(({ id }) => id === answer.starts)?.when;
  // All of the sentence is no moment of it.
  const rest = withoutMoment(text, answer.moment);
  const isSaid = answer.moment.trim() !== '' && has(text, answer.moment) && rest !== '';
  const isHere = event?.kind === 'app' ? said.some(({ id }) => id === event.app) : !elsewhere;
  let copy: Automation = {
    templateId: null,
    name: answer.name.trim(),
    when: null,
    in: null,
    monthlyCap: newMonthlyCap,
    then: sent ? { app: sent.app, action: sent.action, config: {}, auto: false } : null,
    sourceApp: source?.id ?? null,
    make: { type: null, title: '', prompt: rest || withCapitalFirst(text.trim()), source: '', filter: '', read: null },
  };
  const own = () => {
    // A small model takes a day for an event, or forgets its own quote.
    if (answer.starts === 'schedule' ? isSaid || time.test(text) : isSaid && event && time.test(answer.moment)) return scheduleOf(answer);
    if (!isSaid) return undefined;
    return answer.starts === 'manual' ? ({ kind: 'manual' } as const) : isHere ? event : undefined;
  };
  const when = own();
  if (when) copy = setWhen(copy, when, catalogue);
  if (answer.makes !== 'unsaid') copy = setType(copy, answer.makes, catalogue);
  return { draft: { ...copy, in: spaceIn(text, spaces) } };
}

/** The instructions are the user's own words: a model would change them. */
function withoutMoment(text: string, moment: string): string {
  const at = moment.trim() ? text.toLowerCase().indexOf(moment.trim().toLowerCase()) : -1;
  const rest = at < 0 ? text : text.slice(0, at) + text.slice(at + moment.trim().length);
  return withCapitalFirst(rest.replace(/\s+/g, ' ').replace(/^[\s,.:;]+|[\s,:;]+$/g, ''));
}

const has = (text: string, part: string): boolean => text.toLowerCase().includes(part.trim().toLowerCase());

/** Whether a sentence speaks of the app, by its name or by what it holds. A small model picks one in any case. */
const isNamed = (app: App, text: string): boolean =>
  has(text, app.name) || (text.match(/\p{L}{4,}/gu) ?? []).some((word) => isItem(app, word));

/** "mails" for an app with emails. */
const isItem = ({ item }: App, word: string): boolean =>
  word.length > 3 && item.toLowerCase().endsWith(word.toLowerCase().replace(/s$/, ''));

interface Times {
  readonly moment: string;
  readonly every: string;
  readonly day: string;
  readonly monthday: string;
  readonly time: string;
}

/** A schedule that is said by halves is for the user to pick. */
function scheduleOf({ moment, every, day, monthday, time }: Times): Schedule | null {
  const said = every === 'day' && workdays.test(moment) ? 'weekday' : every;
  const rhythm = said === 'unsaid' ? (day !== 'unsaid' ? 'week' : monthday !== 'unsaid' ? 'month' : undefined) : said;
  if (!rhythm) return null;
  return {
    kind: 'schedule',
    every: rhythm as Schedule['every'],
    time: time || firstTime,
    ...(rhythm === 'week' && { weekday: Math.max(0, dayNames.indexOf(day as (typeof dayNames)[number])) }),
    ...(rhythm === 'month' && { monthday: monthday === 'last' ? 'last' : Number(monthday) || 1 }),
  };
}

/** The space that the sentence names, the longest name first. */
function spaceIn(text: string, spaces: AutomationFields<'draft'>['spaces']): Draft['in'] {
  const said = text.toLowerCase();
  const [named] = spaces
    .filter(({ title }) => title.trim() && said.includes(title.trim().toLowerCase()))
    .sort((one, other) => other.title.length - one.title.length);
  return named ? { spaceid: named.id } : null;
}

/** Finds the search of the app that has exactly what the user describes. */
export async function listFromWords(
  caller: Caller,
  { app: id, text }: AutomationFields<'listfromwords'>,
): Promise<AutomationAnswers['listfromwords']> {
  const app = appIn(caller.service.use(Automations).catalogue, id);
  return { read: await paid(caller, () => searchFor(caller, app, text)) };
}

/** That search, for whoever has paid for it. */
export async function searchFor(caller: Caller, app: App, text: string): Promise<Extract<Read, { query: string }>> {
  const queries = app.queries.filter(({ isListed, pick }) => isListed && !pick);
  const cannot = `${app.name} has no search for that. Try saying it another way, or pick it from the list.`;
  if (queries.length === 0) throw new Refusal(cannot);
  const shape = z.object({
    words: z.string().max(200),
    count: z.int().min(0).max(100),
    search: enumOf(...queries.map(({ id }) => id), 'none'),
  });
  const names = queries.map(({ id, name, line = '' }) => `"${id}" ${name}. ${line}`).join('\n');
  const { search, count, ...found } = await ask(caller, 'listing', shape, names, text, examplesOf(app, queries));
  const tells = (word: string) => word !== '' && !order.test(word) && !isItem(app, word);
  const words = found.words.split(/\s+/).filter(tells).join(' ');
  // One without words would find all else too.
  const fitting = queries.filter(({ ask }) => Boolean(ask) === (words !== ''));
  const query =
    search === 'none' ? undefined : (fitting.find(({ id }) => id === search) ?? (fitting.length === 1 ? fitting[0] : undefined));
  if (!query) throw new Refusal(cannot);
  // A number that nobody has said is none.
  const isSaid = count > 0 && text.includes(String(count));
  return { query: query.id, ...(query.ask && { text: words }), ...(isSaid && { count }) };
}

/** The searches are those of the app, so the examples are too. */
function examplesOf({ items }: App, queries: readonly Query[]): Example[] {
  const [asking, whole] = [queries.find(({ ask }) => ask), queries.find(({ ask }) => !ask)];
  return [
    ...(asking
      ? [{ words: `the last 5 ${items} about the new prices`, answer: { words: 'new prices', count: 5, search: asking.id } }]
      : []),
    ...(whole ? [{ words: `all ${items}`, answer: { words: '', count: 0, search: whole.id } }] : []),
    { words: `${items} that make me happy`, answer: { words: '', count: 0, search: 'none' } },
  ];
}

export function appIn({ apps }: Pick<Catalogue, 'apps'>, id: string): App {
  const app = apps.find((each) => each.id === id);
  if (!app) throw new Refusal('This app is no longer there. Pick another one.');
  return app;
}

const paid = <Answer>({ service, user }: Caller, work: () => Promise<Answer>): Promise<Answer> =>
  service.use(Credits).spend(user.username, work);

async function ask<Answer>(
  { service }: Caller,
  name: string,
  shape: z.ZodType<Answer>,
  names: string,
  words: string,
  more: readonly Example[] = [],
): Promise<Answer> {
  const { instructions, examples } = await instructionsOf(name);
  const signal = AbortSignal.any([service.lifetime, AbortSignal.timeout(patience)]);
  const request = {
    instructions: `${instructions}\n\n${names}`,
    examples: [...examples, ...more],
    words: words.slice(0, longest.source),
    signal,
  };
  return (await service.use(Requests).model.fill(shape, request)).answer;
}
