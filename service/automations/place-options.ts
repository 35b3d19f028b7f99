/*
 * Answers which fields an app's items have and which parts of a board item they can fill, with a
 * first guess at what goes where. The asked type leads to the parts through slotsOf, the connector
 * gives the fields, and fieldFor pairs the two by the words in their names. Missing rights or a
 * missing app throw, while what another choice of the user can settle comes back as a reason in
 * the answer.
 */
import type { AutomationAnswers, AutomationFields } from '#contract/automations/calls.ts';
import type { ItemField, PlaceSlot } from '#contract/automations/mapping.ts';
import { placings } from '#contract/automations/placing.ts';
import type { Trigger } from '#contract/automations/record.ts';
import type { Caller } from '../base/Caller.ts';
import { Refusal } from '../Refusal.ts';
import { Apps } from './apps.ts';
import { slotsOf } from './slots.ts';

/** What such a part is called in most apps, the best first. */
const likely: Readonly<Record<string, readonly string[]>> = {
  title: ['title', 'subject', 'name', 'summary'],
  text: ['text', 'subject', 'title', 'message', 'name', 'summary'],
  description: ['description', 'body', 'text', 'content', 'message', 'snippet'],
  due: ['due', 'deadline', 'end'],
  day: ['date', 'day', 'start', 'due', 'received'],
  start: ['start', 'begin', 'date'],
  end: ['end', 'due', 'deadline'],
  list: ['status', 'list', 'column', 'state'],
};

/** Which fields the app's items have, and which parts there are to fill. */
export async function placeOptions(caller: Caller, asked: AutomationFields<'placefields'>): Promise<AutomationAnswers['placefields']> {
  const { app: id, event, watch, type, read, readBy, boardId, itemId } = asked;
  const { service, user } = caller;
  // slotsOf gets the service and the ids but no caller, so the role has to be checked here, before
  // the documents of the board are read.
  if (boardId) caller.project(boardId, 'Editor');
  const connector = service.use(Apps).connectors.get(id);
  const placing = placings[type];
  const refuse = (reason: string) => ({ options: { ok: false, reason } });
  if (!connector) throw new Refusal('This app is no longer there. Pick another one.');
  const { name, items, queries } = connector.app;
  if (!placing) return refuse('This can only be made by AI. Pick another way.');
  const slots = await slotsOf(service, type, { boardId, itemId });
  // Without an itemId, a type that has no parts of its own is a new table, where empty slots are
  // expected. With one, they mean that no table with fields was found.
  const isTable = placing.slots.length === 0 && !itemId;
  if (!isTable && slots.length === 0) return refuse('This table is no longer on the board. Pick another one.');
  if (readBy === 'ai')
    return { options: { ok: true, aiFills: true, fields: [], ...(isTable ? { columns: true, defaults: {} } : { slots }) } };

  const query = read && 'query' in read ? queries.find((each) => each.id === read.query) : undefined;
  if (query && !query.isListed)
    return refuse(`“${query.name}” is read by AI, so there are no exact ${items}. Pick another read, or let AI fill in the details.`);
  const when: Trigger = event ? { kind: 'app', app: id, event, watch: watch ? { id: watch, name: '' } : null } : { kind: 'manual' };
  const fields = (await connector.itemFields?.(user, { when, read })) ?? [];
  if (fields.length === 0) return refuse(`${name} does not say what its ${items} hold. Let AI fill in the details.`);
  // These defaults go from column name to path. Of two fields with the same trimmed label the
  // later one wins, so four fields can give fewer than four columns.
  if (isTable) {
    const defaults = Object.fromEntries(fields.slice(0, 4).map(({ path, label }) => [label.trim(), path]));
    return { options: { ok: true, columns: true, fields, defaults } };
  }
  const defaults: Record<string, string> = {};
  for (const slot of slots) {
    const field = fieldFor(slot, fields);
    if (field) defaults[slot.key] = field.path;
  }
  return { options: { ok: true, fields, slots, defaults } };
}

/**
 * The order of the words counts before the order of the fields: for a title, "Subject" wins over
 * an earlier "Name", as "subject" is tried first.
 */
function fieldFor({ key, label, required }: PlaceSlot, fields: readonly ItemField[]): ItemField | undefined {
  // The field of a table has a name that somebody has given it.
  const words = likely[key.toLowerCase()] ?? [label.toLowerCase(), ...(required ? (likely.title ?? []) : [])];
  for (const word of words) {
    // A "sender" is no "end".
    const found = fields.find(({ path, label }) => wordsOf(`${path} ${label}`).includes(` ${word}`));
    if (found) return found;
  }
  return undefined;
}

/**
 * Puts a space before each word, so "endDate" becomes " end date", which " end" finds. Only the
 * start of a word has to fit: " date" finds "dates", too.
 */
const wordsOf = (text: string) => ` ${text.replaceAll(/(?<=\p{Ll})(?=\p{Lu})|[\s\p{P}]+/gu, ' ').toLowerCase()}`;
