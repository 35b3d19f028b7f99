import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { type FloorPlan, floorPlanChanges, MAX_ROOMS, ROOM_TYPES, type Room, readFloorPlan } from '#contract/powerups/floor-plan.ts';
import { furnishRoom, furnitureInWords, furnitureNames } from '../floors/floor-furniture.ts';
import { addRoom, layOutRooms, type WantedRoom } from '../floors/floor-layout.ts';
import { removeRooms, replaceRoom } from '../floors/floor-remove.ts';
import { resizeRoom } from '../floors/floor-resize.ts';
import { lineOfAll, WrongForm } from '../lines/lines.ts';
import { colourPart, hearParts, type LinePart, tellParts, textPart } from '../lines/parts.ts';
import { type ContentLines, writer } from '../writer.ts';

/** A floor plan as a model writes it: which rooms there are, and how large. Where they lie is worked out, and where in them their furniture stands. */
const floorPlan = z.object({
  title: z.string(),
  rooms: z
    .array(
      z.object({
        name,
        type: z.enum(ROOM_TYPES.map(({ id }) => id)),
        area: z.number().min(1).describe('in square metres'),
        /** What stands in it, each thing by its name. */
        furniture: z.array(name).optional(),
      }),
    )
    .min(1)
    .max(MAX_ROOMS),
  /** "marker" is drawn by hand. */
  look: z.enum(['soft', 'blueprint', 'marker']).optional(),
});

const look = lineOfAll('Look: ');

/** The model says which rooms there are, how large, and what stands in them; where all of it lies, and their doors and windows, follow from that. */
export default writer({
  asked: ['QZ_FloorPlan_ID'],
  answers: floorPlan.superRefine((given, { addIssue }) => {
    try {
      planFor(given);
    } catch (error) {
      if (!(error instanceof WrongForm)) throw error;
      addIssue({ code: 'custom', message: error.message });
    }
  }),
  told: () => `Furniture goes by these names: ${furnitureNames}.`,
  reply: ({ look, ...given }) => answer(given.title, { ...planFor(given), ...(look && { theme: look }) }),
  changes: {
    as: 'lines',
    read,
    hint: () =>
      `A room has a type, which is one of ${ROOM_TYPES.map(({ id }) => id).join(', ')}, a size, and behind these "furniture: Double bed, Desk", "note: …" and "colour: #…". Where all of it lies is worked out. There is this furniture: ${furnitureNames}.`,
    write,
  },
});

const answer = (title: string | undefined, plan: object) => ({ generatedfloorplan: JSON.stringify({ title, ...plan }) });

function planFor({ rooms }: Pick<z.output<typeof floorPlan>, 'rooms'>): FloorPlan {
  const wishes = rooms.map(({ name, ...room }) => ({ ...room, label: name, id: crypto.randomUUID() }));
  const plan = readFloorPlan({ ...layOutRooms(wishes), labels: [] });
  for (const { id, furniture = [] } of wishes) {
    const room = plan.rooms.find((each) => each.id === id);
    if (room) furnishRoom(plan, room, furniture);
  }
  return plan;
}

function planIn(present: unknown) {
  const { title, theme, ...plan } = Object(present) as Record<string, unknown>;
  return { title: String(title ?? ''), theme: String(theme ?? ''), plan: readFloorPlan(structuredClone(plan)) };
}

const areaOf = ({ w, h }: Pick<Room, 'w' | 'h'>) => Math.round((w * h) / 4);

/** What a line says of a room; its size is a matter of the whole plan. */
type Said = Pick<WantedRoom, 'label' | 'type' | 'area'> & Pick<Room, 'note' | 'fill'> & { readonly furniture: string };

/** The parts of a line, as in "Kitchen | kitchen | 12 m² | furniture: Stove, Fridge | note: Gas". */
const parts: readonly LinePart<Said>[] = [
  textPart('label'),
  {
    form: new RegExp(`^(?:${ROOM_TYPES.map(({ id }) => id).join('|')})$`),
    say: ({ type }) => type,
    hear: (room, type) => void Object.assign(room, type && { type }),
  },
  {
    form: /^\d+(?:\.\d+)? ?m²$/,
    say: ({ area }) => `${area} m²`,
    hear: (room, text) => void Object.assign(room, text && { area: Number.parseFloat(text) }),
  },
  textPart('furniture', 'furniture'),
  textPart('note', 'note'),
  colourPart('fill'),
];

const saidOf = (plan: FloorPlan, room: Room): Said => ({ ...room, area: areaOf(room), furniture: furnitureInWords(plan, room) });

function read(present: unknown): ContentLines {
  const { title, plan, theme } = planIn(present);
  const rooms = plan.rooms.map((room) => ({ text: tellParts(saidOf(plan, room), parts), of: room.id }));
  return { title, lines: [...rooms, ...look.tell(theme)] };
}

function write({ title, lines: all }: ContentLines, present: unknown): Record<string, unknown> {
  const { title: name, plan, theme } = planIn(present);
  const { said, others: lines } = look.read(all);
  const stays = new Set(lines.map(({ of }) => of));
  const gone = plan.rooms.filter(({ id }) => !stays.has(id));
  // New ones come where others go.
  const places = gone.splice(0, lines.filter(({ of }) => of === undefined).length);
  removeRooms(plan, gone);
  // A room that grows may take others along.
  const told = new Map(plan.rooms.map((room) => [room.id, saidOf(plan, room)]));
  const furnished: (readonly [Room, string])[] = [];
  for (const { of, text } of lines) {
    const before = told.get(String(of));
    const { area, ...room }: Said = { label: '', type: 'other', area: 12, furniture: '', ...before };
    const wish = { ...room, area };
    hearParts(wish, text, parts);
    const { label, type, note, fill, furniture } = wish;
    const known = plan.rooms.find(({ id }) => id === of);
    if (!known) {
      const place = places.shift();
      const fresh = place ? replaceRoom(plan, place, wish) : addRoom(plan, wish);
      Object.assign(fresh, { ...(note && { note }), ...(fill && { fill }) });
      furnished.push([fresh, furniture]);
      continue;
    }
    if (type !== known.type) floorPlanChanges.settype(plan, { id: known.id, type });
    Object.assign(known, { label, ...(note !== known.note && { note }), ...(fill !== known.fill && { fill: fill || undefined }) });
    if (wish.area !== area) resizeRoom(plan, known, wish.area);
    if (furniture !== before?.furniture) furnished.push([known, furniture]);
  }
  for (const [room, furniture] of furnished) furnishRoom(plan, room, furniture.split(/(?<!\s)\s*,\s*/).filter(Boolean));
  // The frame follows from what the plan holds.
  delete plan.frame;
  return answer(title === name ? undefined : title, { ...plan, ...(said && said !== theme && { theme: said }), isChanged: true });
}
