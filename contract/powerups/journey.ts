import { decoded } from '../decoded.ts';
import { isRecord } from '../plain-data.ts';
import { contrast, hex6, mixHex } from './design/colors.ts';
import type { DocumentChanges, DocumentForm } from './document.ts';
import { takeOut } from './lists.ts';
import { giveIds, recordsOf, tidyTexts } from './planning.ts';

export interface JourneyStage {
  id: string;
  stage?: string;
  color?: string;
}

/** An icon of a cell, or a level of a graph. */
export interface JourneyIcon {
  id: string;
  iconurl: string;
  /** The pack that it comes from. */
  icontype: string;
  label: string;
}

export type LabelPlacement = 'none' | 'top' | 'bottom';

/** A cell of a journey map, where a section meets a stage. It has the fields of the section's kind. */
export interface JourneyCell {
  id: string;
  section: string;
  /** The markup of a text, as a URI component. */
  content?: string;
  /** The address of a picture. */
  imgurl?: string;
  label?: string;
  labelPlacement?: LabelPlacement;
  /** The icons of an icon cell. */
  icons?: JourneyIcon[];
  color?: string;
  size?: IconSize;
  /** The index of the level on which the point of a graph lies. */
  num?: number;
}

export type IconSize = 'small' | 'medium' | 'large';
export type SectionKind = 'text' | 'image' | 'icon' | 'graph';

export interface JourneySection {
  id: string;
  name?: string;
  type: SectionKind;
  color?: string;
  /** The place of the labels of new icons and pictures. */
  subtype?: LabelPlacement;
  graphsize?: IconSize;
  graphs?: JourneyIcon[];
  graphline?: 'straight' | 'curve';
  graphtype?: 'solid' | 'dashed' | 'dotted';
  graphcolor?: string;
  /** The cells by the ids of their stages. Those of a stage that was deleted stay, so that it can come back with them. */
  items: Record<string, JourneyCell>;
}

/** A table of what happens in each stage of a journey. */
export interface Journey {
  cellWidth?: number;
  stageName?: string;
  stageColor?: string;
  stages: JourneyStage[];
  sections: JourneySection[];
}

export const newStageColor = '#A38ED9';
export const newSectionColor = '#DEEDEC';

/** What new stages take, one after the other. The last one is never given. */
const stageColors = ['#3F7CAC', '#2F8F7F', '#6E9B3A', '#B98A1D', '#C8653B', '#B34A6B', '#7E5BB0', '#51709E', '#7E7F7D'];

/** What a map begins with. */
export const firstLook = { cellWidth: 200, stageName: 'Customer Journey', stageColor: '#7E7F7D' } as const;

export function newJourney(): Journey {
  const now = new Date().toISOString();
  const about = { id: newId(), title: 'Customer Journey Map', creator: '', createDate: now, updateDate: now, theme: 'default' };
  return { ...about, ...firstLook, stages: [], sections: [], publicURL: null } as Journey;
}

const newId = () => crypto.randomUUID();

/** The fields of an empty cell, for each kind of section. */
const emptyCells: Record<SectionKind, Partial<JourneyCell>> = {
  text: { content: '' },
  image: { imgurl: '', label: '', labelPlacement: 'none' },
  icon: { color: '#444444', labelPlacement: 'none', icons: [], size: 'medium' },
  graph: { num: 0 },
};

type OfStage = { stageId: string };
type OfSection = { sectionId: string };
/** The icons of a cell; without a stage the levels of the section. */
type OfIcons = OfSection & { stageId?: string | undefined };
type Direction = { by: -1 | 1 };

/** What can be done to a map. What is gone by then is left alone. */
export const journeyChanges = {
  /** Answers the id of the new stage, which is the last one. */
  addstage({ stages }: Journey): string {
    const id = newId();
    const count = stages.length + 1;
    const color = count < stageColors.length ? stageColors[count - 1] : undefined;
    stages.push({ id, stage: `Stage ${count}`, color: color ?? newStageColor });
    return id;
  },
  updatestage({ stages }: Journey, { stageId, stage }: OfStage & { stage: Partial<Omit<JourneyStage, 'id'>> }): void {
    Object.assign(stages.find(({ id }) => id === stageId) ?? {}, stage);
  },
  movestage: ({ stages }: Journey, { stageId, by }: OfStage & Direction): void => move(stages, stageId, by),
  /** Deletes a stage, but not its cells. Somebody may just begin to write in one, which has to be there for the words to find it. */
  deletestage(journey: Journey, { stageId }: OfStage): void {
    if (takeOut(journey.stages, stageId)) for (const { id } of journey.sections) cellFor(journey, id, stageId);
  },
  /** Sets the title and the colour of the first column, which names the sections. */
  settitle(journey: Journey, title: Partial<Pick<Journey, 'stageName' | 'stageColor'>>): void {
    Object.assign(journey, title);
  },
  setwidth(journey: Journey, { cellWidth }: { cellWidth: number }): void {
    journey.cellWidth = cellWidth;
  },
  /** Answers the id of the new section, which is the last one. */
  addsection({ sections }: Journey, { section }: { section: Omit<JourneySection, 'id' | 'items'> }): string {
    const id = newId();
    sections.push({ ...section, id, items: {} });
    return id;
  },
  /** Changes a section. The position of the labels goes for all its cells. */
  updatesection(
    { sections }: Journey,
    { sectionId, section }: OfSection & { section: Partial<Omit<JourneySection, 'id' | 'items'>> },
  ): void {
    const found = sections.find(({ id }) => id === sectionId);
    if (!found) return;
    Object.assign(found, section);
    if (section.subtype) for (const cell of Object.values(found.items)) cell.labelPlacement = section.subtype;
  },
  movesection: ({ sections }: Journey, { sectionId, by }: OfSection & Direction): void => move(sections, sectionId, by),
  deletesection: ({ sections }: Journey, { sectionId }: OfSection): void => void takeOut(sections, sectionId),
  /** A cell comes to be when somebody first writes in it. */
  setcell(
    journey: Journey,
    { sectionId, stageId, cell }: OfSection & OfStage & { cell: Partial<Omit<JourneyCell, 'id' | 'section'>> },
  ): void {
    Object.assign(cellFor(journey, sectionId, stageId) ?? {}, cell);
  },
  addicon(
    journey: Journey,
    { icon, ...place }: OfIcons & { icon: Pick<JourneyIcon, 'iconurl' | 'icontype'> & Partial<JourneyIcon> },
  ): void {
    iconsFor(journey, place)?.push({ label: '', ...icon, id: newId() });
  },
  updateicon(journey: Journey, { iconId, icon, ...place }: OfIcons & { iconId: string; icon: Partial<Omit<JourneyIcon, 'id'>> }): void {
    Object.assign(iconsFor(journey, place)?.find(({ id }) => id === iconId) ?? {}, icon);
  },
  /** Moves an icon before that of the id `before`, or else behind all. */
  moveicon(journey: Journey, { iconId, before, ...place }: OfIcons & { iconId: string; before: string | undefined }): void {
    const icons = iconsFor(journey, place);
    const icon = icons && takeOut(icons, iconId);
    const index = icons?.findIndex(({ id }) => id === before) ?? -1;
    if (icon) icons?.splice(index < 0 ? icons.length : index, 0, icon);
  },
  deleteicon(journey: Journey, { iconId, ...place }: OfIcons & { iconId: string }): void {
    takeOut(iconsFor(journey, place) ?? [], iconId);
  },
  /** Takes the stages and sections of another map, and what its first column says. */
  fill(journey: Journey, { map: { stages, sections, stageName, stageColor } }: { map: Journey }): void {
    Object.assign(journey, { stages, sections, ...(stageName && { stageName }), ...(stageColor && { stageColor }) });
  },
} satisfies DocumentChanges<Journey>;

function move(list: { id: string }[], itemId: string, by: -1 | 1): void {
  const from = list.findIndex(({ id }) => id === itemId);
  const to = from + by;
  if (from < 0 || to < 0 || to >= list.length) return;
  list.splice(to, 0, ...list.splice(from, 1));
}

/** The cell of a stage, which may be gone: it may come back. */
function cellFor({ sections }: Journey, sectionId: string, stageId: string): JourneyCell | undefined {
  const section = sections.find(({ id }) => id === sectionId);
  if (!section || !stageId) return undefined;
  const { subtype, type, items } = section;
  const placement = subtype && (type === 'icon' || type === 'image') ? { labelPlacement: subtype } : {};
  items[stageId] ??= { id: newId(), section: sectionId, ...structuredClone(emptyCells[type]), ...placement };
  return items[stageId];
}

function iconsFor(journey: Journey, { sectionId, stageId }: OfIcons): JourneyIcon[] | undefined {
  const holder = stageId === undefined ? journey.sections.find(({ id }) => id === sectionId) : cellFor(journey, sectionId, stageId);
  const key = stageId === undefined ? 'graphs' : 'icons';
  if (!holder) return undefined;
  const icons: JourneyIcon[] = Reflect.get(holder, key) ?? [];
  Reflect.set(holder, key, icons);
  return icons;
}

/** The level on which the point of a cell lies: the first one for whatever names none. */
export const levelOf = ({ graphs = [] }: JourneySection, cell: JourneyCell | undefined): number => {
  const { num } = cell ?? {};
  return Number.isInteger(num) && graphs[num as number] ? (num as number) : 0;
};

/** The markup of a text. A text that was never encoded stands as it is. */
export const cellMarkup = (cell: Partial<JourneyCell> | undefined): string => decoded(cell?.content ?? '');

/** The colour of words on a column: black only on the lightest. */
export function getContrastYIQ(color: string): 'black' | 'white' {
  const number = Number.parseInt(hex6(color).slice(1), 16);
  const [red = 0, green = 0, blue = 0] = [16, 8, 0].map((bits) => (number >> bits) & 255);
  return (299 * red + 587 * green + 114 * blue) / 1000 >= 220 ? 'black' : 'white';
}

const shares = [0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9];

/** Offers readable colours, near to the given one, for a column whose words are hard to read in it. Empty where they are readable. */
export function readableColors(color: string): string[] {
  const isReadable = (each: string) => contrast(each, getContrastYIQ(each) === 'white' ? '#ffffff' : '#000000') >= 3;
  if (isReadable(color)) return [];
  const [darker, lighter] = ['#000000', '#ffffff'].map((end) => shares.map((share) => mixHex(color, end, share)).filter(isReadable));
  return [...(darker?.slice(0, 3) ?? []), ...(lighter?.slice(0, 1) ?? [])];
}

/** Throws when the value is no such map. What this version does not know stays in it, and nothing that is missing is made up. */
export function readJourney(value: unknown): Journey {
  if (!isRecord(value)) throw new TypeError('This is no customer journey');
  const [stages, sections] = [recordsOf(value.stages), recordsOf(value.sections)];
  giveIds(stages, 'stage');
  giveIds(sections, 'section');
  for (const stage of stages) tidyTexts(stage, 'stage', 'color');
  for (const section of sections) {
    tidyTexts(section, 'name', 'color', 'graphcolor');
    if (section.graphs) giveIds(recordsOf(section.graphs), 'level');
    section.items ??= {};
    if (!isRecord(section.items)) throw new TypeError('These are no cells');
    for (const [stageId, cell] of Object.entries(section.items)) {
      if (!isRecord(cell)) throw new TypeError('This is no cell');
      tidyTexts(cell, 'content', 'imgurl', 'label', 'color');
      if (cell.icons) giveIds(recordsOf(cell.icons), 'icon');
      cell.id ||= `${section.id}-${stageId}`;
    }
  }
  return { ...value, stages, sections } as unknown as Journey;
}

/** The fields in the order in which they are stored. Others come after them. */
const order = {
  journey: 'id title creator createDate updateDate theme cellWidth stageName stageColor stages sections publicURL steps'.split(' '),
  stage: 'id stage default add color fontColor'.split(' '),
};

/** The journey as it is stored: each stage says besides what colour its words have. */
function inOrder(journey: Journey): object {
  const stages = journey.stages.map((stage) =>
    ordered({ default: false, add: false, ...stage, fontColor: stage.color ? getContrastYIQ(stage.color) : '#ffffff' }, order.stage),
  );
  return ordered({ ...journey, stages }, order.journey);
}

function ordered(record: object, names: readonly string[]): object {
  const known = names.filter((name) => Object.hasOwn(record, name)).map((name) => [name, Reflect.get(record, name)]);
  return { ...Object.fromEntries(known), ...record };
}

/** An empty text is a new map. */
export const journeyForm: DocumentForm = {
  read: (text) => (text.trim() ? JSON.parse(text) : newJourney()),
  write: (document) => JSON.stringify(inOrder(document as Journey)),
};

/**
 * Prepares a journey map for merging the changes of two people: a text as its words, and a cell also where nobody has written yet.
 * Undefined for what is no map. An empty one has its first look already, so that a user who undoes the first step leaves it to the others.
 */
export function journeyForMerging(value: unknown): unknown {
  let journey: Journey;
  try {
    journey = readJourney(structuredClone(value ?? firstLook));
  } catch {
    return undefined;
  }
  for (const { type, items } of journey.sections) {
    for (const { id } of journey.stages) items[id] ??= (type === 'icon' ? { icons: [] } : {}) as unknown as JourneyCell;
    if (type === 'text')
      for (const cell of Object.values(items)) {
        Object.assign(cell, { text: cellMarkup(cell) });
        delete cell.content;
      }
  }
  return journey;
}

/** Turns a merged journey map back into the form in which it is stored. */
export function journeyFromMerged(value: unknown): unknown {
  const journey = structuredClone(value) as Journey;
  for (const section of journey.sections) {
    const written = Object.entries(section.items).filter(([, { id }]) => id);
    section.items = Object.fromEntries(written);
    if (section.type !== 'text') continue;
    for (const cell of Object.values(section.items) as (JourneyCell & { text?: string })[]) {
      cell.content = encodeURIComponent(cell.text ?? '');
      delete cell.text;
    }
  }
  return inOrder(journey);
}
