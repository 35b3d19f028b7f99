import { type SelectionChanges, selectionChanges } from '#contract/ai/board.ts';
import { htmlEncode } from '#contract/markup.ts';
import { noteColours } from '#contract/note-colours.ts';
import { isRecord } from '#contract/plain-data.ts';
import { toolWriter } from '../writer.ts';

type Thing = Record<string, unknown>;

/** The components of a layout in the short form. */
export const thingsIn = (layout: unknown): Thing[] => {
  const { c, components } = Object(layout);
  return [components ?? c].flat().filter(isRecord);
};

/** What it says, else its kind. */
export function nameOf({ text, t }: Thing): string {
  const words = String(text ?? '')
    .replaceAll(/<[^<>]*>/g, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim();
  return words || String(t).replace(/^QZ_|\d+$/g, '');
}

/** What each says, with its colour where that tells it from the others: a small model repeats it in its texts. */
export function describe(things: readonly Thing[]): string[] {
  const colours = things.map(colourOf);
  const differ = new Set(colours).size > 1;
  return things.map((thing, index) => (differ ? `${nameOf(thing)} (${colours[index]})` : nameOf(thing)));
}

/** By the nearest name. */
function colourOf({ fc, t }: Thing): string {
  const [colour] = [fc].flat();
  const channels = (hex: string) => [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
  const away = (hex: string) =>
    channels(hex).reduce((sum, value, index) => sum + Math.abs(value - (channels(String(colour))[index] ?? 0)), 0);
  const named = Object.entries({ ...noteColours, white: '#FFFFFF' }).sort(([, one], [, other]) => away(one) - away(other));
  const isNote = String(t).includes('Note');
  return (typeof colour === 'string' && named[0]?.[0]) || (isNote ? 'yellow' : 'white');
}

/** Answers only what changes, by the ids that the window gave. */
export default toolWriter({
  asked: ['genselection'],
  answers: selectionChanges,
  reply({ changes }, { data }) {
    const things = thingsIn(data.layout);
    const changed = new Map<unknown, Thing>();
    const added: Thing[] = [];
    const change = (id: number, fields: Thing) => {
      const thing = things[id - 1];
      if (thing) changed.set(thing.id, { ...changed.get(thing.id), id: thing.id, ...fields });
    };
    const does: {
      [Do in SelectionChanges['changes'][number]['do']]: (given: Extract<SelectionChanges['changes'][number], { do: Do }>) => void;
    } = {
      write: ({ id, text }) => change(id, { text: htmlEncode(text) }),
      colour: ({ id, colour }) => change(id, { fc: [colour === 'white' ? '#FFFFFF' : noteColours[colour]], ft: 'solid' }),
      add({ after, text }) {
        const { id: _, g: __, from: ___, to: ____, ...model } = things[after - 1] ?? things.at(-1) ?? {};
        // Below all that is there, under the one that it follows.
        const foot = Math.max(0, ...[...things, ...added].filter(({ x }) => x === model.x).map(({ y, h }) => Number(y) + Number(h)));
        if (model.t) added.push({ ...model, y: foot + 20, text: htmlEncode(text) });
      },
      remove: ({ id }) => change(id, { isRemoved: true }),
    };
    for (const each of changes) does[each.do](each as never);
    const all = [...changed.values()];
    const removed = all.filter(({ isRemoved }) => isRemoved).map(({ id }) => ({ id }));
    return { generatedui: JSON.stringify({ c: [...all.filter(({ isRemoved }) => !isRemoved), ...added], removed }) };
  },
});
