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
  const differ = new Set(things.filter((thing) => !isFrame(thing)).map(colourOf)).size > 1;
  return things.map((thing) =>
    isFrame(thing) ? `Section ${nameOf(thing)}` : differ ? `${nameOf(thing)} (${colourOf(thing)})` : nameOf(thing),
  );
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
        const parts = things.filter((thing) => !isFrame(thing));
        const followed = things[after - 1];
        const { id: _, g: __, from: ___, to: ____, ...model } = (followed && !isFrame(followed) ? followed : parts.at(-1)) ?? {};
        if (model.t) added.push({ ...model, ...spotFor(model, [...parts, ...added], things.find(isFrame)), text: htmlEncode(text) });
      },
      remove: ({ id }) => change(id, { isRemoved: true }),
    };
    for (const each of changes) does[each.do](each as never);
    const all = [...changed.values()];
    const removed = all.filter(({ isRemoved }) => isRemoved).map(({ id }) => ({ id }));
    return { generatedui: JSON.stringify({ c: [...all.filter(({ isRemoved }) => !isRemoved), ...added], removed }) };
  },
});

const isFrame = ({ t }: Thing) => t === 'QZ_Section';

/** Below all that is there, under the one that it follows; in a section the next place in its rows. */
function spotFor(model: Thing, others: readonly Thing[], section?: Thing): { x: number; y: number } {
  const [x, y, w, h] = placeOf(model);
  const places = others.map(placeOf);
  if (!section) return { x, y: Math.max(0, ...places.filter(([left]) => left === x).map(([, top, , height]) => top + height)) + gap };
  const [start, , width] = placeOf(section);
  const left = Math.min(...places.map(([each]) => each));
  const count = Math.max(1, Math.floor((start + width - left) / (w + gap)));
  const isFree = (spot: { x: number; y: number }) =>
    !places.some(([ox, oy, ow, oh]) => spot.x < ox + ow && ox < spot.x + w && spot.y < oy + oh && oy < spot.y + h);
  for (let index = 0; ; index++) {
    const spot = { x: left + (index % count) * (w + gap), y: y + Math.floor(index / count) * (h + gap) };
    if (isFree(spot)) return spot;
  }
}

const gap = 20;
const placeOf = ({ x, y, w, h }: Thing) => [x, y, w, h].map((side) => Number(side) || 0) as [number, number, number, number];
