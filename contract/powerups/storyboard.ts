import { isRecord } from '../plain-data.ts';
import type { DocumentChanges } from './document.ts';
import { type ListDrop, moveWithin, takeOut } from './lists.ts';
import { type Comment, giveIds, type PlannedItem, recordsOf, tidyItem, tidyTexts } from './planning.ts';
import { choicesOf, type FrameField, type FrameFieldType, frameFieldTypes, presetFields } from './storyboard/fields.ts';
import { type FrameNumber, formatFrameNumber } from './storyboard/numbers.ts';

export interface StoryboardFrame extends PlannedItem {
  /** The position in the scene, from 1. */
  sequence: number;
  /** What the user's own fields hold, by their ids. A checkbox holds "true" or "false". */
  metadata: Record<string, string>;
  characterId?: string;
  /** One of `customScenes`. */
  customSceneId?: string;
  aiGenerated?: boolean;
  aiPromptUsed?: string;
  createdAt?: string;
}

/** What frames lie in. Mostly there is one alone; the scenes that users name are `customScenes`. */
export interface StoryboardScene {
  id: string;
  title?: string;
  isDefault?: boolean;
  color?: string;
  coverFileID?: string;
  frames: StoryboardFrame[];
}

/** A character, or a scene that the user has named. */
export interface StoryboardEntry {
  id: string;
  name?: string;
  /** Markdown. */
  description?: string;
  /** The address of a picture, or the id of one in the project. */
  image?: string;
  comments?: Comment[];
}

export type EntryList = 'characters' | 'customScenes';

export interface BrandGuide {
  primaryColor: string;
  secondaryColor: string;
  accentColor: string;
  bgColor: string;
  /** One of `artStyles`; empty for none. */
  artStyle: string;
  styleNotes: string;
}

export interface Features {
  enableCharacters: boolean;
  enableScenes: boolean;
}

export interface StoryboardSettings {
  boardTitle?: string;
  theme?: 'light' | 'dark';
  showMetadata?: boolean;
  frameSize?: string;
  storyboardSettings: Record<EntryList, StoryboardEntry[]> & {
    customFields: FrameField[];
    frameNumber: FrameNumber;
    brandGuide: BrandGuide;
    features: Features;
  };
}

export interface Storyboard {
  scenes: [StoryboardScene, ...StoryboardScene[]];
  settings: StoryboardSettings;
}

const firstSettings = {
  frameNumber: { format: 'number', prefix: '', startFrom: 1 },
  brandGuide: {
    primaryColor: '#1c7ce2',
    secondaryColor: '#6c757d',
    accentColor: '#e94560',
    bgColor: '#ffffff',
    artStyle: '',
    styleNotes: '',
  },
  features: { enableCharacters: false, enableScenes: false },
};

/**
 * Throws when the value is no storyboard. What this version does not know stays in it. What may be missing is filled in, so that two who
 * begin it at once begin the same.
 */
export function readStoryboard(value: unknown): Storyboard {
  if (!isRecord(value)) throw new TypeError('This is no storyboard');
  const scenes = recordsOf(value.scenes);
  if (scenes.length === 0) scenes.push({ id: 'scene_default', title: 'Main Story', isDefault: true, frames: [] });
  const frames = scenes.flatMap((scene) => {
    tidyTexts(scene, 'title', 'color', 'coverFileID');
    scene.frames ??= [];
    return recordsOf(scene.frames);
  });
  giveIds(scenes, 'scene');
  giveIds(frames, 'frame');
  for (const frame of frames) tidyFrame(frame);
  const board = { scenes, settings: readSettings(value.settings) } as unknown as Storyboard;
  renumberFrames(board);
  return board;
}

function tidyFrame(frame: Record<string, unknown>): void {
  tidyItem(frame);
  tidyTexts(frame, 'characterId', 'customSceneId', 'createdAt');
  const values = isRecord(frame.metadata) ? frame.metadata : {};
  frame.metadata = Object.fromEntries(Object.entries(values).map(([id, held]) => [id, typeof held === 'object' ? '' : String(held)]));
  giveIds(recordsOf(frame.comments), 'comment');
}

function readSettings(value: unknown): object {
  const settings = isRecord(value) ? value : {};
  const stored = isRecord(settings.storyboardSettings) ? settings.storyboardSettings : {};
  const listOf = (name: string) => {
    const records = recordsOf(stored[name]);
    giveIds(records, name);
    for (const record of records) tidyTexts(record, 'name', 'description', 'image', 'type', 'icon', 'placeholder');
    return records;
  };
  const [characters, customScenes, customFields] = ['characters', 'customScenes', 'customFields'].map(listOf);
  for (const field of customFields ?? []) field.options = [field.options ?? []].flat().map(String);
  for (const entry of [...(characters ?? []), ...(customScenes ?? [])]) {
    tidyItem(entry);
    giveIds(recordsOf(entry.comments), 'comment');
  }
  const records = Object.entries(firstSettings).map(([name, first]) => [name, { ...first, ...Object(stored[name]) }]);
  return { ...settings, storyboardSettings: { ...stored, characters, customScenes, customFields, ...Object.fromEntries(records) } };
}

/** Numbers count within a scene. */
export function renumberFrames({ scenes }: Storyboard): void {
  for (const { frames } of scenes) for (const [index, frame] of frames.entries()) frame.sequence = index + 1;
}

/** The one whose frames show, and that new ones go to. */
export const getDefaultScene = ({ scenes }: Storyboard): StoryboardScene => scenes.find(({ isDefault }) => isDefault === true) ?? scenes[0];

export interface PlacedFrame {
  readonly frame: StoryboardFrame;
  readonly scene: StoryboardScene;
  /** The number as the user wants it to read: "Shot 003". */
  readonly number: string;
}

/** Every frame in the order of the story. */
export const frameOrder = ({ scenes, settings }: Storyboard): PlacedFrame[] =>
  scenes.flatMap((scene, place) =>
    scene.frames.map((frame) => {
      const number = formatFrameNumber(settings.storyboardSettings.frameNumber, frame.sequence, place);
      return { frame, scene, number };
    }),
  );

export const findFrame = (board: Storyboard, frameId: string): PlacedFrame | undefined =>
  frameOrder(board).find(({ frame }) => frame.id === frameId);

export const storyboardEntries = ({ settings }: Storyboard, list: EntryList): StoryboardEntry[] => settings.storyboardSettings[list];

export const findEntry = (board: Storyboard, list: EntryList, id: string | undefined): StoryboardEntry | undefined =>
  storyboardEntries(board, list).find((entry) => entry.id === id);

export const entryNouns: Readonly<Record<EntryList, 'character' | 'scene'>> = { characters: 'character', customScenes: 'scene' };

/** The moment, and some digits that keep apart what two people add within one millisecond. */
const newId = (prefix: string): string => `${prefix}_${Date.now()}${String(Math.random()).slice(2, 6).padEnd(4, '0')}`;

type OfFrame = { frameId: string };
type OfEntry = { list: EntryList; id: string };
type OfField = { fieldId: string };
/** Frames, characters and scenes are talked about alike. */
type Discussed = { list: EntryList | 'frames'; id: string };

/** What can be done to a storyboard. What is gone by then is left alone. */
export const storyboardChanges = {
  setboardtitle: ({ settings }: Storyboard, { boardTitle }: { boardTitle: string }): void => void Object.assign(settings, { boardTitle }),

  setcards: ({ settings }: Storyboard, cards: Pick<StoryboardSettings, 'frameSize' | 'showMetadata'>): void =>
    void Object.assign(settings, cards),

  /** Answers its id. */
  addframe(board: Storyboard, { frame }: { frame?: Partial<StoryboardFrame> } = {}): string {
    const { frames } = getDefaultScene(board);
    const id = `frame_${crypto.randomUUID()}`;
    const sequence = frames.length + 1;
    const first: StoryboardFrame = {
      id,
      sequence,
      title: `Frame ${sequence}`,
      description: '',
      coverType: null,
      coverFileID: null,
      metadata: { field1: '', field2: '', field3: '', field4: '' },
      comments: [],
      aiGenerated: false,
      aiPromptUsed: '',
      createdAt: new Date().toISOString(),
    };
    frames.push({ ...first, ...frame, id });
    renumberFrames(board);
    return id;
  },
  /** Frames of elsewhere, behind that one or all others. Each gets an id of its own. */
  addframes(board: Storyboard, { frames, after = '' }: { frames: readonly object[]; after?: string }): void {
    const scene = findFrame(board, after)?.scene ?? getDefaultScene(board);
    const at = scene.frames.findIndex(({ id }) => id === after) + 1 || scene.frames.length;
    scene.frames = [...scene.frames.slice(0, at), ...framesWithNewIds(frames), ...scene.frames.slice(at)];
    renumberFrames(board);
  },
  /** Changes only the given fields. */
  updateframe(board: Storyboard, { frameId, frame }: OfFrame & { frame: Partial<StoryboardFrame> }): void {
    const { id, sequence, metadata, ...fields } = frame;
    if (fields.title !== undefined) fields.title = fields.title.trim() || 'Untitled Frame';
    const found = findFrame(board, frameId)?.frame;
    if (found) Object.assign(found, fields, { metadata: { ...found.metadata, ...metadata } });
  },
  /** What one of the user's own fields holds. */
  setframefield: (board: Storyboard, { frameId, fieldId, value }: OfFrame & OfField & { value: string }): void =>
    storyboardChanges.updateframe(board, { frameId, frame: { metadata: { [fieldId]: value } } }),
  setframecover: (
    board: Storyboard,
    { frameId, coverType, coverFileID }: OfFrame & Pick<StoryboardFrame, 'coverType' | 'coverFileID'>,
  ): void => storyboardChanges.updateframe(board, { frameId, frame: { coverType, coverFileID } }),
  removeframecover: (board: Storyboard, { frameId }: OfFrame): void =>
    storyboardChanges.updateframe(board, { frameId, frame: { coverType: undefined, coverFileID: undefined } }),
  /** Moves a frame within its scene. */
  moveframe(board: Storyboard, drop: Omit<ListDrop, 'listId'>): void {
    moveWithin(findFrame(board, drop.id)?.scene.frames ?? [], drop);
    renumberFrames(board);
  },
  deleteframe(board: Storyboard, { frameId }: OfFrame): void {
    takeOut(findFrame(board, frameId)?.scene.frames ?? [], frameId);
    renumberFrames(board);
  },

  /** Answers its id. */
  addentry(board: Storyboard, { list, entry }: { list: EntryList; entry?: Partial<StoryboardEntry> }): string {
    const entries = storyboardEntries(board, list);
    const id = newId(list === 'characters' ? 'char' : 'scene');
    const name = `${list === 'characters' ? 'Character' : 'Scene'} ${entries.length + 1}`;
    const first: StoryboardEntry = { id, name, description: '', image: '' };
    entries.push({ ...first, ...entry, id });
    return id;
  },
  /** Changes only the given fields. */
  updateentry(board: Storyboard, { list, id, entry }: OfEntry & { entry: Partial<StoryboardEntry> }): void {
    Object.assign(findEntry(board, list, id) ?? {}, entry, { id });
  },
  moveentry: (board: Storyboard, drop: ListDrop): void => moveWithin(storyboardEntries(board, drop.listId as EntryList), drop),
  /** Frames that name it keep its id, and show none. */
  deleteentry(board: Storyboard, { list, id }: OfEntry): void {
    takeOut(storyboardEntries(board, list), id);
  },

  /** Answers its id; nothing for a text of blanks. */
  addcomment(board: Storyboard, { comment, ...of }: Discussed & { comment: Comment }): string | undefined {
    const [text, item] = [comment.text?.trim(), findDiscussed(board, of)];
    if (!text || !item) return undefined;
    const id = newId('comment');
    item.comments = [...(item.comments ?? []), { createdAt: new Date().toISOString(), ...comment, id, text }];
    return id;
  },
  /** Only its author takes a comment back: `by` is their e-mail address. */
  deletecomment(board: Storyboard, { commentId, by, ...of }: Discussed & { commentId: string; by: string }): void {
    const comments = findDiscussed(board, of)?.comments ?? [];
    const index = comments.findIndex(({ id, authorEmail }) => id === commentId && authorEmail === by);
    if (index >= 0) comments.splice(index, 1);
  },

  /** Answers its id; nothing without a name. `choices` are those of a dropdown, with commas between them. */
  addfield(board: Storyboard, { name, type, choices = '' }: { name: string; type: FrameFieldType; choices?: string }): string | undefined {
    if (!name.trim()) return undefined;
    const id = newId('custom');
    const options = type === 'dropdown' ? choicesOf(choices) : [];
    fieldsOf(board).push({ id, name: name.trim(), type, icon: frameFieldTypes[type].icon, placeholder: '', options, isPreset: false });
    return id;
  },
  /** Adds a field that is offered ready, at most once. */
  addpresetfield(board: Storyboard, { key }: { key: string }): void {
    const preset = Object.hasOwn(presetFields, key) ? presetFields[key] : undefined;
    if (!preset || fieldsOf(board).some(({ id }) => id === key)) return;
    const { name, type, icon, placeholder = '', options = [] } = preset;
    fieldsOf(board).push({ id: key, name, type, icon, placeholder, options: [...options], isPreset: true });
  },
  renamefield(board: Storyboard, { fieldId, name }: OfField & { name: string }): void {
    const field = fieldsOf(board).find(({ id }) => id === fieldId);
    if (field) field.name = name.trim() || field.name;
  },
  movefield: (board: Storyboard, drop: Omit<ListDrop, 'listId'>): void => moveWithin(fieldsOf(board), drop),
  /** What frames hold in it stays there, for when it is added again. */
  deletefield(board: Storyboard, { fieldId }: OfField): void {
    takeOut(fieldsOf(board), fieldId);
  },

  setframenumber: (board: Storyboard, fields: Partial<FrameNumber>): void => set(board, 'frameNumber', fields),
  setbrandguide: (board: Storyboard, fields: Partial<BrandGuide>): void => set(board, 'brandGuide', fields),
  setfeatures: (board: Storyboard, fields: Partial<Features>): void => set(board, 'features', fields),

  /** Another document takes its place. Settings that it lacks stay, and its own `characters` and `customScenes` count before others. */
  replaceboard(board: Storyboard, { data }: { data: object }): void {
    const { scenes, settings, characters, customScenes } = data as Readonly<Record<string, unknown>>;
    const merged = { ...board.settings, ...Object(settings) };
    const lists = { ...(characters ? { characters } : {}), ...(customScenes ? { customScenes } : {}) };
    merged.storyboardSettings = { ...Object(merged.storyboardSettings), ...lists };
    Object.assign(board, readStoryboard(structuredClone({ scenes, settings: merged })));
  },
} satisfies DocumentChanges<Storyboard>;

/** Gives frames new ids, so that several windows can tell them apart, even if two people bring in the same ones at once. */
export const framesWithNewIds = (frames: readonly object[]): StoryboardFrame[] =>
  frames.map((frame) => {
    const own: Record<string, unknown> = { ...frame, id: `frame_${crypto.randomUUID()}` };
    tidyFrame(own);
    return own as unknown as StoryboardFrame;
  });

const fieldsOf = ({ settings }: Storyboard): FrameField[] => settings.storyboardSettings.customFields;

const findDiscussed = (board: Storyboard, { list, id }: Discussed): StoryboardFrame | StoryboardEntry | undefined =>
  list === 'frames' ? findFrame(board, id)?.frame : findEntry(board, list, id);

function set({ settings }: Storyboard, name: keyof typeof firstSettings, fields: object): void {
  Object.assign(settings.storyboardSettings[name], fields);
}
