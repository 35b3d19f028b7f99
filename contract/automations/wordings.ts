import { actionOf, appEventOf, appOf, type Catalogue, contentTypeOf, quazelEventOf, queryOf } from './catalogue.ts';
import type { Automation, ResultPlace, Trigger } from './record.ts';
import { scheduleText } from './schedule.ts';
import { readApp } from './source.ts';
import { filledWording, withSmallFirst } from './words.ts';

// The wordings of the single parts. A part that has not been picked has none.

export function whenPhrase(when: Trigger | null, catalogue: Catalogue): string {
  if (!when) return '';
  if (when.kind === 'schedule') return scheduleText(when);
  return when.kind === 'manual' ? 'When I press Run' : eventText(when, catalogue);
}

export function eventText(when: Trigger, catalogue: Catalogue): string {
  const quazelEvent = quazelEventOf(catalogue, when);
  if (quazelEvent) return `When ${withSmallFirst(quazelEvent.label).replace(/\.$/, '')}`;
  const event = appEventOf(catalogue, when);
  if (when.kind !== 'app' || !event) return 'When it happens';
  const { only, watch } = when;
  const watched = watchSay(when, catalogue);
  const what = (label: string) => `When ${label}${watched && ` ${watched}`}`;
  if (event.only && only?.value) return what(`${only.propertyName} changes to ${only.value}`);
  return watch && event.watch?.label ? `When ${filledWording(event.watch.label, watch)}` : what(event.label);
}

/** The thing that an event watches, as it follows the event. */
export function watchSay(when: Trigger | null, catalogue: Catalogue): string {
  const say = appEventOf(catalogue, when)?.watch?.say;
  return say && when?.kind === 'app' && when.watch ? filledWording(say, when.watch) : '';
}

/** What a user's own words are called, which have no short wording. */
const described = 'what I describe';

export function readSay(automation: Automation, catalogue: Catalogue): string {
  const { read, source } = automation.make;
  const app = readApp(automation, catalogue);
  if (!app) return '';
  if (!read) return source.trim() && described;
  if ('fromEvent' in read) return appEventOf(catalogue, automation.when)?.reads?.say ?? '';
  const { text = '', value, parent, count } = read;
  const query = queryOf(app, read.query);
  if (!query || (query.pick && !value) || (query.ask && !text.trim())) return '';
  const say = (value?.id === 'current' && query.sayCurrent) || query.say;
  const values = {
    text,
    ...value?.fields,
    ...(value && { id: value.id, name: value.name }),
    parentId: parent?.id,
    parentName: parent?.name,
  };
  return filledWording(say, values) + (count && String(count) !== text ? ` (the latest ${count})` : '');
}

/** What is read, told to the user by somebody else. */
export const readSaidToUser = (automation: Automation, catalogue: Catalogue): string =>
  readSay(automation, catalogue).replace(described, 'what you describe');

/** The noun of what is made, without an article. */
export const makeNoun = (automation: Pick<Automation, 'make'>, catalogue: Catalogue): string =>
  contentTypeOf(catalogue, automation)?.noun ?? 'board';

export function placePhrase(place: ResultPlace | null): string {
  const title = place?.title;
  switch (place?.mode) {
    case 'board':
      return `on the Quazel board ${title ? `“${title}”` : 'you pick'}`;
    case 'item':
      return `${place.how === 'add' ? 'adding to' : 'updating'} “${place.itemTitle || 'the frame'}” on the Quazel board ${title ? `“${title}”` : ''}`;
    case 'eventboard':
      return 'on that Quazel board';
    case 'eventspace':
      return 'as a new Quazel board in that space';
    default:
      return `as a new Quazel board in ${title || 'Private boards'}`;
  }
}

/** What happens to a component, as a step of its own. */
export const componentPhrase = ({ how, itemTitle, title }: ResultPlace): string =>
  `${how === 'add' ? 'add what is new to' : 'rewrite'} “${itemTitle || 'the frame'}” on the Quazel board ${title ? `“${title}”` : 'you pick'}`;

/** The last step, as it also follows "It waits for you to ". */
export function thenPhrase(automation: Pick<Automation, 'then'>, catalogue: Catalogue): string {
  if (!automation.then) return '';
  const app = appOf(catalogue, automation.then.app);
  return withSmallFirst(actionOf(catalogue, automation)?.label ?? (app ? `send it to ${app.name}` : 'send it'));
}
