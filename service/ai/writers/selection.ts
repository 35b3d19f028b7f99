import { type Colour, colours, type SelectionChanges, selectionChanges } from '#contract/ai/board.ts';
import { speaksOfColours } from '#contract/ai/colour-wish.ts';
import { htmlEncode } from '#contract/markup.ts';
import { noteColours } from '#contract/note-colours.ts';
import { contrast, inkOn } from '#contract/powerups/design.ts';
import { Refusal } from '../../Refusal.ts';
import { piecesIn } from '../frame-lines.ts';
import { toolWriter } from '../writer.ts';

type Thing = Record<string, unknown>;

/** What it says, else its kind. */
export const nameOf = (thing: Thing): string => wordsOf(thing) || kindOf(thing);

const wordsOf = ({ text }: Thing) =>
  String(text ?? '')
    .replaceAll(/<[^<>]*>/g, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim();
const kindOf = ({ t }: Thing) => String(t).replace(/^QZ_|\d*(_(?:ID|html))?$/g, '');

/**
 * What each says, and of what has no words what it is. Where the user speaks of colours, each has its own, if these differ: a small model
 * repeats in its texts whatever it reads.
 */
export function describe(things: readonly Thing[], wish: string): string[] {
  const colours = new Set(things.filter((thing) => !isFrame(thing)).map(colourOf));
  const tellsColours = colours.size > 1 && speaksOfColours.test(wish);
  return things.map((thing) => {
    if (isFrame(thing)) return `Section ${nameOf(thing)}`;
    const told = wordsOf(thing) || `[${kindOf(thing).toLowerCase()} without words]`;
    return tellsColours ? `${told} (${colourOf(thing)})` : told;
  });
}

const channels = (hex: string) => [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
const distance = (one: string, other: string) => {
  const others = channels(other);
  return channels(one).reduce((sum, value, index) => sum + Math.abs(value - (others[index] ?? 0)), 0);
};

/** Each colour with its pale form, as far as it has one. */
const named = [...Object.entries(colours), ...Object.entries(noteColours)] as [Colour, string][];
const nameOfColour = (hex: string) => named.toSorted(([, one], [, other]) => distance(one, hex) - distance(other, hex))[0]?.[0] ?? 'white';

const isHex = (value: unknown): value is string => typeof value === 'string' && /^#[\da-f]{6}$/i.test(value);
const isNote = ({ t }: Thing) => String(t).includes('Note');
/** Its colour is that of its letters. */
const isInk = ({ t, ft }: Thing) => ft === 'none' || /^QZ_(Text|Label|Icon|BulletList)\d*(_html)?$/.test(String(t));

/** By the nearest name. */
function colourOf(thing: Thing): string {
  const colour = isInk(thing) ? thing.fontColor : [thing.fc].flat()[0];
  if (isHex(colour)) return nameOfColour(colour);
  return isNote(thing) ? 'yellow' : isInk(thing) ? 'black' : 'white';
}

/** A note has the colours of notes, anything else those of its page, and what is written on it stays readable. */
function painted(thing: Thing, colour: Colour, page: readonly string[]): Thing {
  const pale = isNote(thing) && Reflect.get(noteColours, colour);
  const fill: string = pale || page.find((hex) => nameOfColour(hex) === colour && !isPale(hex, colour)) || colours[colour];
  if (isInk(thing)) return { fontColor: fill };
  const [before, edge] = [thing.fc, thing.bc].map((each) => [each].flat()[0]);
  // The layout leaves out what a new one has: a button an edge in its own colour.
  const isPlainButton = edge === undefined && /^QZ_Button\d?$/.test(String(thing.t));
  const ink = isHex(thing.fontColor) ? thing.fontColor : '#000000';
  return {
    fc: [fill],
    ft: 'solid',
    ...((isPlainButton || (isHex(edge) && edge === before)) && { bc: [fill] }),
    ...(!pale && wordsOf(thing) && contrast(ink, fill) < 4 && { fontColor: inkOn(fill) }),
  };
}

/** A text has larger letters, and the room for them; anything else grows as a whole. */
function resized(thing: Thing, factor: number): Thing {
  const [, , w, h] = placeOf(thing);
  const by = (length: number) => Math.round(length * factor);
  if (!isInk(thing)) return { w: by(w), h: by(h) };
  const hugsWords = thing.wordsWidth === thing.w;
  return { fontSize: by(Number(thing.fontSize) || usualLetters), h: by(h), ...(hugsWords && { w: by(w), wordsWidth: by(w) }) };
}

/** In pixels. */
const usualLetters = 14;

/** By what users call each kind: "make the buttons green". */
const kindNames = [
  [/Button/, /\bbuttons?\b|knopf|knöpfe|schaltfläche/i],
  [/Text|Label|BulletList/, /\b(?:texts?|headings?|titles?|labels?)\b|überschrift|titel|beschriftung/i],
  [/Icon/, /\bicons?\b/i],
  [/Note/, /\bnotes?\b|notiz|zettel/i],
  [/Rectangle/, /\b(?:rectangles?|background)\b|rechteck|hintergrund/i],
] as const;

/** Those of the kinds that the wish names, else all: a small model paints whatever it reads. */
function paintable(things: readonly Thing[], wish: string): readonly Thing[] {
  const kinds = kindNames.flatMap(([kind, name]) => (name.test(wish) ? [kind] : []));
  const named = things.filter(({ t }) => kinds.some((kind) => kind.test(String(t))));
  return named.length > 0 ? named : things;
}

/** Such a tint is there to carry something. */
const isPale = (hex: string, colour: Colour) => colour !== 'white' && channels(hex).every((value) => value > 190);

/** Answers only what changes, by the ids that the window gave. */
export default toolWriter({
  asked: ['genselection'],
  answers: selectionChanges,
  reply({ changes }, { data }) {
    const things = piecesIn(data.layout);
    const page = [data.pageColors].flat().filter(isHex);
    const painting = paintable(things, String(data.userPrompt ?? data.prompt ?? ''));
    const areBlank = !things.some(wordsOf);
    const changed = new Map<unknown, Thing>();
    const added: Thing[] = [];
    const change = (id: number, fields: Thing) => {
      const thing = things[id - 1];
      if (thing) changed.set(thing.id, { ...changed.get(thing.id), id: thing.id, ...fields });
    };
    const does: {
      [Do in SelectionChanges['changes'][number]['do']]: (given: Extract<SelectionChanges['changes'][number], { do: Do }>) => void;
    } = {
      write({ id, text }) {
        const thing = things[id - 1] ?? {};
        const before = wordsOf(thing);
        // What it was told about a thing is none of its words.
        if (before || (areBlank && isNote(thing)))
          change(id, { text: htmlEncode(before.endsWith(')') ? text : text.replace(/(?<=\S)\s*\([^()]*\)$/, '')) });
      },
      colour({ id, colour }) {
        const thing = things[id - 1];
        if (thing && painting.includes(thing)) change(id, painted(thing, colour, page));
      },
      size: ({ id, size }) => change(id, resized(things[id - 1] ?? {}, size === 'larger' ? 1.4 : 0.7)),
      add({ after, text }) {
        const parts = things.filter((thing) => !isFrame(thing));
        const followed = things[after - 1];
        const { id: _, g: __, from: ___, to: ____, ...model } = (followed && !isFrame(followed) ? followed : parts.at(-1)) ?? {};
        if (model.t) added.push({ ...model, ...spotFor(model, [...parts, ...added], things.find(isFrame)), text: htmlEncode(text) });
      },
      remove: ({ id }) => change(id, { isRemoved: true }),
    };
    for (const each of changes) does[each.do](each as never);
    if (changed.size + added.length === 0) throw new Refusal('The AI has found nothing here to change. Say in other words what you want.');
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
