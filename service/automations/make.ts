import { z } from 'zod';
import type { RequestData } from '#contract/ai/requests.ts';
import { thingOf } from '#contract/ai/things.ts';
import type { DrawingWish, MadeContent, RunDrawing } from '#contract/automations/drawing.ts';
import { mappedKeys, type PlaceSlot } from '#contract/automations/mapping.ts';
import { modeOf } from '#contract/automations/modes.ts';
import type { PlacedItem } from '#contract/automations/placing.ts';
import type { SavedAutomation } from '#contract/automations/record.ts';
import { componentOf, type MadeType, madeTypeOf } from '#contract/automations/types.ts';
import { parseDate } from '#contract/powerups/boardtable/values.ts';
import type { WindowAsking } from '../ai/Requests.ts';
import { answerComponentRequest, toolFor } from '../managers/ai/writing.ts';
import { Refusal } from '../Refusal.ts';
import type { ReadItem } from './apps.ts';
import { slotsOf, typeNames } from './slots.ts';

type Writer = Pick<WindowAsking, 'caller' | 'model' | 'signal'>;

/** Picks the items that are about the topic; without a topic these are all. */
export async function aboutTopic({ model, signal }: Writer, topic: string, items: readonly ReadItem[]): Promise<readonly ReadItem[]> {
  if (!topic.trim() || items.length === 0) return items;
  // The model has to answer for each text, so that it forgets none.
  const shape = z.object(Object.fromEntries(items.map((_, index) => [`text${index + 1}`, z.boolean()])));
  const content = items.map(({ text }, index) => `text${index + 1}: ${text}`).join('\n\n');
  const instructions = 'You sort texts. Say of each text whether it is about the topic that the user names: true or false.';
  const answer = await model.fill(shape, { instructions, words: `The topic: ${topic}`, content, signal });
  return items.filter((_, index) => answer[`text${index + 1}`] === true);
}

const numbered = (items: readonly ReadItem[]) => items.map(({ text }, index) => `${index + 1}. ${text}`).join('\n\n');

/** What a window then puts onto the board. */
export async function makeOf(
  writer: Writer,
  { name, make, when, in: place }: SavedAutomation,
  items: readonly ReadItem[],
): Promise<RunDrawing['what']> {
  const type = madeTypeOf(make.type);
  if (!type) throw new Refusal('This can no longer be made. Pick something else.');
  const itemId = place.mode === 'item' ? place.itemId : undefined;
  if (make.build === 'place') {
    const slots = await slotsOf(writer.caller.service, type.id, { boardId: place.boardId, itemId });
    const placed = await mapItems(writer, make, items, slots, modeOf({ make }) === 'pick');
    // What it was read from, such as a database, has a name of its own.
    const source = (make.read && 'query' in make.read && make.read.value?.name) || (when.kind === 'app' && when.watch?.name);
    return {
      kind: 'items',
      type: type.id,
      items: placed,
      ...(itemId ? { itemId } : { title: make.title.trim() || source || name || type.label }),
    };
  }
  const wish = wishOf(make, type, items);
  if (itemId) return { kind: 'update', itemId, how: place.how === 'add' ? 'add' : 'rewrite', wish };
  return { kind: 'made', made: await write(writer, type, wish) };
}

function wishOf(
  { prompt, modeltype }: SavedAutomation['make'],
  { brief, reading, label }: MadeType,
  items: readonly ReadItem[],
): DrawingWish {
  const content = items.map(({ text }) => text).join('\n\n');
  const words = [prompt.trim() || (content ? `All of this as: ${label}` : label), brief, content && reading].filter(Boolean).join('\n\n');
  return { prompt: words, ...(content && { content }), ...(modeltype && { modeltype }) };
}

/** Asks the AI as a window does for something new. */
async function write(writer: Writer, type: MadeType, wish: DrawingWish): Promise<MadeContent> {
  const data: RequestData = { reqid: crypto.randomUUID(), userPrompt: wish.prompt, container: true, ...wish };
  const asking: WindowAsking = { ...writer, projectId: '', data, together: (_wish, make) => make() };
  const comp = componentOf(type);
  if (comp) {
    const answer = await answerComponentRequest(comp, asking);
    return { ...answer, aitype: 'gencomp', comp, charts: 'generatedcharts' in (answer.data ?? {}), data: answer.data ?? {} };
  }
  const { aitype = '' } = thingOf(type.thing);
  const answer = await toolFor(aitype)(asking);
  return { ...answer, aitype: answer.aitype ?? aitype, data: { ...data, ...answer.data } };
}

/** The texts for each item's parts. What the mapping leaves to AI is filled in from the whole item. */
async function mapItems(
  { model, signal }: Writer,
  make: SavedAutomation['make'],
  items: readonly ReadItem[],
  slots: readonly PlaceSlot[],
  isAllByAI: boolean,
): Promise<PlacedItem[]> {
  const { fields = {} } = make.place ?? {};
  const slotOf = (key: string) => slots.find((slot) => slot.key === key);
  const keys = slots.length > 0 && isAllByAI ? slots.map(({ key }) => key) : mappedKeys({ make });
  const gone = slots.length > 0 ? keys.find((key) => !slotOf(key)) : undefined;
  if (gone) throw new Refusal(`“${gone}” is no longer there to fill in. Open the automation and look at what goes where.`);
  const byAI = keys.filter((key) => isAllByAI || fields[key] === '*');
  const shape = z.object({ forms: z.array(z.object(Object.fromEntries(byAI.map((key) => [key, z.string()])))).length(items.length) });
  const instructions =
    'You fill in a form from each of the numbered texts, in their order and in few words. What a text does not say stays an empty text. A day is written like 2027-03-14.';
  const asked = byAI.map((key) => {
    const { label = key, choices = [] } = slotOf(key) ?? {};
    return choices.length > 0 ? `${label} (one of: ${choices.join('; ')})` : label;
  });
  // An app and a model write them in their own ways. Where one is needed, what has none cannot be placed.
  const days = slots.filter(({ type }) => type === typeNames.day);
  const words = `Fill in: ${asked.join(', ')}`;
  const { forms } = byAI.length > 0 ? await model.fill(shape, { instructions, words, content: numbered(items), signal }) : { forms: [] };
  const placed: PlacedItem[] = [];
  for (const [index, { fields: values }] of items.entries()) {
    const mapped = keys.map((key) => [key, mappedValue(fields[key] ?? '', values)]);
    const item: Record<string, string> = { ...Object.fromEntries(mapped), ...forms[index] };
    for (const { key } of days) if (item[key]) item[key] = parseDate(item[key].trim()) ?? '';
    if (!days.every(({ key, required }) => !required || item[key])) continue;
    placed.push(slots.length > 0 ? item : Object.fromEntries(keys.map((key) => [columnKey(key), item[key] ?? ''])));
  }
  if (placed.length === 0) throw new Refusal('None of it says a day, so it has no place there.');
  return placed;
}

/** Objects put keys that are whole numbers before all others. With a blank, which the board takes away, such a column stays where it is. */
const columnKey = (name: string): string => (/^\d+$/.test(name) ? ` ${name}` : name);

/** A fixed value, or that of one of the item's fields. */
const mappedValue = (mapping: string, values: Readonly<Record<string, string>>): string =>
  mapping.startsWith('=') ? mapping.slice(1) : Object.hasOwn(values, mapping) ? (values[mapping] ?? '') : '';
