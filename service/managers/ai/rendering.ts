import type { ToldScreen } from '#contract/ai/wireframe.ts';
import { isRecord, parsedJSON } from '#contract/plain-data.ts';
import { cleanDoc, pageOf } from '#contract/powerups/design.ts';
import { type FloorPlan, type Room, readFloorPlan, roomContents, roomType, stampOf, UNIT } from '#contract/powerups/floor-plan.ts';
import { piecesIn, pieceWords } from '../../ai/layouts/frame-lines.ts';
import type { AnyAsking } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import { drawAddress } from './pictures.ts';

/** What each style of the dialog means to a model that draws. */
const styles: Readonly<Record<string, string>> = {
  polished: 'A polished, professional design with fine spacing and crisp lettering.',
  photo: 'Photographic: real materials, natural light, sharp lettering.',
  illustration: 'An illustration with flat shapes and soft colours.',
  playful: 'Playful: bold colours and rounded forms.',
  app: 'The polished screen of a finished app, with fine spacing and crisp lettering.',
  bold: 'Strong colours and large letters.',
  dark: 'Light words on a dark ground.',
  interior: 'A photo of real rooms with natural light and fine materials.',
  nordic: 'Nordic rooms: light wood, white walls, wool and daylight. A photo.',
  industrial: 'Industrial rooms: brick, steel and dark leather. A photo.',
  classic: 'Classic rooms: wall panels, warm wood and brass. A photo.',
  model: 'A photo of a small architectural model without a roof.',
  watercolor: 'An architect\u2019s watercolor with fine pencil lines.',
  inhand: 'A photo of the finished screen on its device, which somebody uses.',
};

/** The most characters of all that the picture has to say. */
const longestOutline = 1200;

/** Makes a finished picture of a design, after its snapshot where the server of the pictures can look at one. */
export function renderDesign(asking: AnyAsking): Promise<Record<string, unknown>> {
  const { designTitle, designData } = asking.data;
  return render(asking, 'generateddesignrender', String(designTitle || 'Design'), [
    'Make a finished picture of this design. Keep its layout.',
    outlineOf(designData),
  ]);
}

/** Makes a finished picture of the screen of an application. */
export function renderWireframe(asking: AnyAsking): Promise<Record<string, unknown>> {
  const { title, widgets } = (isRecord(asking.data.wireframeDoc) ? asking.data.wireframeDoc : {}) as Partial<ToldScreen>;
  const texts = (widgets ?? []).flatMap(({ text, items }) => [text, ...items]).filter(Boolean);
  return render(asking, 'generatedwireframerender', title || 'Screen', [
    'Make a finished picture of this wireframe of an app. Keep its layout.',
    `It says: ${texts.map((text) => `"${text}"`).join(', ')}.`.slice(0, longestOutline),
  ]);
}

/** Makes a finished picture of rooms: all of them from above, or one from the inside. */
export function renderFloorPlan(asking: AnyAsking): Promise<Record<string, unknown>> {
  const { floorPlanDoc, roomId } = asking.data;
  const { title, ...given } = isRecord(floorPlanDoc) ? floorPlanDoc : {};
  const plan = readFloorPlan(given);
  const room = plan.rooms.find(({ id }) => id === roomId);
  const told = room
    ? [
        `Show the inside of one room of this floor plan, as somebody sees it who stands in it: the room "${room.label}".`,
        tellRoom(plan, room),
      ]
    : ['Show this floor plan as finished, furnished rooms, seen from above at an angle and without a roof. Keep the walls.'];
  const rooms = room ? [] : plan.rooms.map((each) => tellRoom(plan, each));
  const name = room?.label || String(title || 'Floor plan');
  return render(asking, 'generatedfloorplanrender', name, [...told, rooms.join('\n').slice(0, longestOutline)]);
}

/** A room in words: its size, and what stands in it. */
function tellRoom(plan: FloorPlan, room: Room): string {
  const things = roomContents(plan, room).map(({ asset }) => stampOf(plan, asset)?.label ?? asset);
  const size = `${room.w * UNIT} × ${room.h * UNIT} m`;
  const note = room.note ? ` ${room.note}` : '';
  return `${room.label} (${roomType(room.type).label}), ${size}${things.length > 0 ? `, with: ${things.join(', ')}` : ''}.${note}`;
}

/** Answers where the picture lies in the field of this name. */
async function render(asking: AnyAsking, field: string, name: string, told: readonly string[]): Promise<Record<string, unknown>> {
  const { data, signal } = asking;
  const { prompt: wish, renderStyle, renderModel, snapshotUrl } = data;
  const instructions = [...told, styles[String(renderStyle)], wish];
  const request = {
    reqid: data.reqid,
    prompt: name,
    instructions: instructions.filter(Boolean).join('\n\n'),
    ...(renderModel ? { imagemodeltype: String(renderModel) } : {}),
  };
  const draw = (imageurl?: string) => drawAddress({ ...asking, data: { ...request, ...(imageurl && { imageurl }) } });
  let isReferenced = Boolean(snapshotUrl);
  const { address, imageID } = await draw(String(snapshotUrl ?? '')).catch((error) => {
    // Some servers only draw by words.
    if (!isReferenced || signal.aborted || !(error instanceof Refusal)) throw error;
    isReferenced = false;
    return draw();
  });
  return { [field]: address, renderImageID: imageID, renderCaption: '', renderReferenced: isReferenced };
}

/** The texts of the design, and what its pictures show. */
function outlineOf(designData: unknown): string {
  const { texts, pictures } = partsOf(parsedJSON(String(designData ?? '')));
  const said = texts.map((text) => `"${text}"`);
  const told = [said.length > 0 && `It says: ${said.join(', ')}.`, pictures.length > 0 && `Its pictures show: ${pictures.join('; ')}.`];
  return told.filter(Boolean).join('\n').slice(0, longestOutline);
}

/** The texts and pictures of the page that shows, or of the components that a frame holds. */
function partsOf(design: unknown): Readonly<Record<'texts' | 'pictures', readonly string[]>> {
  if (isRecord(design) && Array.isArray(design.pages)) {
    const els = (pageOf(cleanDoc(design))?.els ?? []).filter(({ hidden }) => !hidden);
    return {
      texts: els.flatMap((element) => (element.type === 'text' ? element.text.replaceAll(/\s+/g, ' ') : [])),
      pictures: els.flatMap((element) => (element.type === 'image' ? (element.prompt ?? element.name ?? []) : [])),
    };
  }
  const pieces = piecesIn(design).filter(pieceWords);
  const isPicture = ({ t }: Record<string, unknown>) => t === 'QZ_ImageComp';
  return { texts: pieces.filter((piece) => !isPicture(piece)).map(pieceWords), pictures: pieces.filter(isPicture).map(pieceWords) };
}
