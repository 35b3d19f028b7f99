import { changes, ROOM_TYPES, type Room, readFloorPlan } from '#contract/powerups/floor-plan.ts';
import { addRoom, layOutRooms, type Wish } from '../floors/floor-layout.ts';
import { removeRooms, replaceRoom } from '../floors/floor-remove.ts';
import { resizeRoom } from '../floors/floor-resize.ts';
import { floorPlan } from '../forms/floorplan.ts';
import { hearParts, type Part, tellParts } from '../lines/parts.ts';
import { colourIn } from '../pictures/colour-in.ts';
import { type Lines, writer } from '../writer.ts';

const ofLook = 'look';
const look = 'Look: ';

/** The model says which rooms there are and how large; where they lie, and their doors and windows, follow from that. */
export default writer({
  asked: ['QZ_FloorPlan_ID'],
  answers: floorPlan,
  reply: ({ title, rooms, look }) =>
    answer(title, { ...layOutRooms(rooms.map(({ name, ...room }) => ({ ...room, label: name }))), ...(look && { theme: look }) }),
  changes: {
    as: 'lines',
    read,
    hint: () =>
      `A room has a type, which is one of ${ROOM_TYPES.map(({ id }) => id).join(', ')}, a size, and behind these "note: …" and "colour: #…". Where rooms lie is worked out, and furniture is placed by hand.`,
    write,
  },
});

const answer = (title: string, plan: object) => ({ generatedfloorplan: JSON.stringify({ title, ...plan }) });

function planIn(present: unknown) {
  const { title, theme, ...plan } = Object(present) as Record<string, unknown>;
  return { title: String(title ?? ''), theme: String(theme ?? ''), plan: readFloorPlan(structuredClone(plan)) };
}

const areaOf = ({ w, h }: Pick<Room, 'w' | 'h'>) => Math.round((w * h) / 4);

/** What a line says of a room; its size is a matter of the whole plan. */
type Said = Pick<Wish, 'label' | 'type' | 'area'> & Pick<Room, 'note' | 'fill'>;

/** As in "Kitchen | kitchen | 12 m² | note: Gas". */
const parts: readonly Part<Said>[] = [
  { say: ({ label }) => label, hear: (room, label) => void Object.assign(room, { label }) },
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
  { name: 'note', say: ({ note }) => note, hear: (room, note) => void Object.assign(room, { note }) },
  { name: 'colour', say: ({ fill }) => fill, hear: (room, text) => void Object.assign(room, { fill: colourIn(text) }) },
];

const saidOf = (room: Room): Said => ({ ...room, area: areaOf(room) });

function read(present: unknown): Lines {
  const { title, plan, theme } = planIn(present);
  const rooms = plan.rooms.map((room) => ({ text: tellParts(saidOf(room), parts), of: room.id }));
  return { title, lines: [...rooms, ...(theme ? [{ text: look + theme, of: ofLook }] : [])] };
}

function write({ title, lines: all }: Lines, present: unknown): Record<string, unknown> {
  const { plan, theme } = planIn(present);
  const lines = all.filter(({ of, text }) => of !== ofLook && !text.startsWith(look));
  const said = all.find((line) => !lines.includes(line))?.text.slice(look.length);
  const stays = new Set(lines.map(({ of }) => of));
  const gone = plan.rooms.filter(({ id }) => !stays.has(id));
  // New ones come where others go.
  const places = gone.splice(0, lines.filter(({ of }) => of === undefined).length);
  removeRooms(plan, gone);
  // A room that grows may take others along.
  const told = new Map(plan.rooms.map((room) => [room.id, saidOf(room)]));
  for (const { of, text } of lines) {
    const before = told.get(String(of));
    const { area, ...room }: Said = { label: '', type: 'other', area: 12, ...before };
    const wish = { ...room, area };
    hearParts(wish, text, parts);
    const { label, type, note, fill } = wish;
    const known = plan.rooms.find(({ id }) => id === of);
    if (!known) {
      const place = places.shift();
      const fresh = place ? replaceRoom(plan, place, wish) : addRoom(plan, wish);
      Object.assign(fresh, { ...(note && { note }), ...(fill && { fill }) });
      continue;
    }
    if (type !== known.type) changes.settype(plan, { id: known.id, type });
    Object.assign(known, { label, ...(note !== known.note && { note }), ...(fill !== known.fill && { fill }) });
    if (wish.area !== area) resizeRoom(plan, known, wish.area);
  }
  // Its frame follows from what it holds.
  delete plan.frame;
  return answer(title, { ...plan, ...(said && said !== theme && { theme: said }), isChanged: true });
}
