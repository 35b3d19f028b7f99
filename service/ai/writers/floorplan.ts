import { floorPlan, mostRooms } from '#contract/ai/floorplan.ts';
import { changes, ROOM_TYPES, type Room, readFloorPlan } from '#contract/powerups/floor-plan.ts';
import { addRoom, layOutRooms, type Wish } from '../floor-layout.ts';
import { removeRooms, replaceRoom } from '../floor-remove.ts';
import { resizeRoom } from '../floor-resize.ts';
import { inOneLine } from '../parts.ts';
import { type Lines, writer } from '../writer.ts';

/** The model says which rooms there are and how large; where they lie, and their doors and windows, follow from that. */
export default writer({
  asked: ['QZ_FloorPlan_ID'],
  answers: floorPlan,
  reply({ title, rooms }, { data }) {
    const theme = themeIn(String(data.userPrompt ?? data.prompt ?? ''));
    return answer(title, { ...layOutRooms(meant(rooms).map(({ name, ...room }) => ({ ...room, label: name }))), ...(theme && { theme }) });
  },
  changes: { as: 'lines', read, write },
});

const answer = (title: string, plan: object) => ({ generatedfloorplan: JSON.stringify({ title, ...plan }) });

/** A small model that knows no end tells the same room again until there is no room left. */
function meant<Named extends { readonly name: string }>(rooms: readonly Named[]): readonly Named[] {
  const first = rooms.findLastIndex(({ name }) => name !== rooms.at(-1)?.name) + 1;
  return rooms.length === mostRooms && rooms.length - first > 3 ? rooms.slice(0, first + 1) : rooms;
}

/** "Blueprint of a workshop", "Sketched floor plan of a cabin". */
function themeIn(words: string): string | undefined {
  if (/\b(?:blueprint|blaupause)/i.test(words)) return 'blueprint';
  return /\b(?:sketch|skizz|hand-?drawn)/i.test(words) ? 'marker' : undefined;
}

function planIn(present: unknown) {
  const { title, ...plan } = Object(present) as Record<string, unknown>;
  return { title: String(title ?? ''), plan: readFloorPlan(structuredClone(plan)) };
}

const areaOf = ({ w, h }: Room) => Math.round((w * h) / 4);
const lineOf = (room: Room) => `${inOneLine(room.label)}: ${areaOf(room)} m²`;

/** The size stands at the end: "Room 2 with bath: 16 m²", also without its colon. */
const sized = /^(.*?)(?:\s*[:|–]\s*|\s+)(\d+(?:[.,]\d+)?) *(?:m²|m2|m\^2|sqm|qm|sq\.? *m|square met\w+|quadratmeter|m)\.?$/i;

/** "Kitchen: 12 m²", of which a model may leave out all but the name. With another name a room may be of another type. */
function roomIn(text: string, room?: Room): Wish {
  const [, name = text, area = ''] = sized.exec(text.trim()) ?? [];
  const label = name.replace(/[\s:|–]+$/, '').trim() || (room?.label ?? '');
  const isRenamed = label !== inOneLine(room?.label);
  const type = (isRenamed && typeIn(label)) || (room?.type ?? 'other');
  return { label: isRenamed || !room ? label : room.label, type, area: Number(area.replace(',', '.')) || (room ? areaOf(room) : 12) };
}

/** A second bathroom is "Bathroom 2". */
function ownName(rooms: readonly Room[], label: string): string {
  const names = new Set(rooms.map((room) => room.label));
  let name = label;
  for (let count = 2; names.has(name); count++) name = `${label} ${count}`;
  return name;
}

const typeWords: Readonly<Partial<Record<string, RegExp>>> = {
  living: /living|lounge/i,
  kitchen: /kitchen/i,
  dining: /dining/i,
  kids: /kid|child|nursery/i,
  bedroom: /bed/i,
  bathroom: /bath|toilet|wc|shower|restroom/i,
  hallway: /hall|corridor|entrance|lobby/i,
  office: /office|study|work/i,
  meeting: /meeting|conference/i,
  storage: /stor|closet|pantry|archive/i,
  laundry: /laundry/i,
  garage: /garage/i,
  outdoor: /balcon|garden|terrace|patio/i,
};

const typeIn = (label: string) => ROOM_TYPES.find(({ id }) => typeWords[id]?.test(label))?.id;

function read(present: unknown): Lines {
  const { title, plan } = planIn(present);
  return { title, lines: plan.rooms.map((room) => ({ text: lineOf(room), of: room.id })) };
}

function write({ title, lines }: Lines, present: unknown): Record<string, unknown> {
  const { plan } = planIn(present);
  const stays = new Set(lines.map(({ of }) => of));
  const gone = plan.rooms.filter(({ id }) => !stays.has(id));
  const places = gone.splice(0, lines.filter(({ of }) => of === undefined).length);
  removeRooms(plan, gone);
  const before = plan.rooms.filter((room) => !places.includes(room));
  // A room that grows may take others along.
  const told = new Map(before.map((room) => [room.id, lineOf(room)]));
  for (const { of, text } of lines) {
    const known = before.find(({ id }) => id === of);
    if (known && text === told.get(known.id)) continue;
    // A small model miscounts: what it calls by the name of another room is about that.
    const said = roomIn(text, known).label;
    const room = known && said !== known.label ? (before.find(({ label }) => label === said) ?? known) : known;
    const { label, type, area } = roomIn(text, room);
    if (!room) {
      const place = places.shift();
      const others = plan.rooms.filter((each) => each !== place && !places.includes(each));
      const wish = { label: ownName(others, label), type, area };
      if (place) replaceRoom(plan, place, wish);
      else addRoom(plan, wish);
      continue;
    }
    if (type !== room.type) changes.settype(plan, { id: room.id, type });
    room.label = label;
    if (area !== areaOf(room)) resizeRoom(plan, room, area);
  }
  // Its frame follows from what it holds.
  delete plan.frame;
  return answer(title, { ...plan, isChanged: true });
}
