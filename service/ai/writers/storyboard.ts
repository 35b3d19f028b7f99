import { knownCast, storyboard } from '#contract/ai/storyboard.ts';
import {
  type EntryList,
  getDefaultScene,
  readStoryboard,
  renumberFrames,
  type Storyboard,
  type StoryboardEntry,
  type StoryboardFrame,
  storyboardChanges,
  storyboardEntries,
} from '#contract/powerups/storyboard.ts';
import { WrongForm } from '../lines/lines.ts';
import { hearParts, type LinePart, tellParts, textPart } from '../lines/parts.ts';
import { type ContentLine, writer } from '../writer.ts';

type List = EntryList | 'frames';

/** How the lines of each list begin. Frames come first, so that the third one has the number 3. */
const marks: Readonly<Record<List, string>> = { frames: '', characters: 'Character: ', customScenes: 'Scene: ' };
const lists = Object.keys(marks) as List[];

interface Known {
  readonly list: List;
  readonly id: string;
}

export default writer({
  asked: ['QZ_StoryBoard_ID'],
  answers: storyboard,
  told({ data }) {
    const lines = knownCast.parse(data.cast).map(({ name, looks }) => `${name}: ${looks}`);
    return lines.length > 0 ? `These are known already, and keep their names and looks where they take part:\n${lines.join('\n')}` : '';
  },
  /** The storyboard that takes the answer keeps its own settings. */
  reply({ title, characters, scenes, frames }, { data }) {
    const board = readStoryboard({});
    const aiPromptUsed = String(data.userPrompt ?? data.prompt ?? '');
    const add = (list: EntryList, { name, looks }: (typeof scenes)[0]) =>
      storyboardChanges.addentry(board, { list, entry: { name, description: looks } });
    for (const character of characters) add('characters', character);
    for (const scene of scenes) add('customScenes', scene);
    for (const { title, shows: description, character, scene } of frames) {
      const [characterId, customSceneId] = [idOf(board, 'characters', character), idOf(board, 'customScenes', scene)];
      const places = { ...(characterId && { characterId }), ...(customSceneId && { customSceneId }) };
      storyboardChanges.addframe(board, { frame: { title, description, ...places, aiGenerated: true, aiPromptUsed } });
    }
    const { storyboardSettings } = board.settings;
    const entries = { characters: storyboardSettings.characters, customScenes: storyboardSettings.customScenes };
    return answer({ scenes: board.scenes, settings: { boardTitle: title }, ...entries });
  },
  changes: {
    as: 'lines',
    read(present) {
      const board = readStoryboard(structuredClone(present));
      const linesOf = (list: List) =>
        itemsOf(board, list).map((item): ContentLine => {
          const of: Known = { list, id: item.id };
          return { text: marks[list] + tellParts(item, partsOf(list, board)), of };
        });
      return { title: board.settings.boardTitle ?? '', lines: lists.flatMap(linesOf) };
    },
    hint(present) {
      const fields = readStoryboard(structuredClone(present)).settings.storyboardSettings.customFields.map(({ name }) => `"${name}: …"`);
      return `Behind a frame can stand what it shows, ${['"character: …"', '"scene: …"', ...fields].join(', ')}. Characters and scenes have lines of their own, "Character: Ida | An old postwoman" and "Scene: Kitchen | Dusty light".`;
    },
    write({ title, lines }, present) {
      const [board, before] = [readStoryboard(structuredClone(present)), readStoryboard(structuredClone(present))];
      if (title) board.settings.boardTitle = title;
      const order = lines.map(({ text, of }) => {
        const list = lists.findLast((each) => text.startsWith(marks[each])) ?? 'frames';
        const frame = { title: '', description: '', aiGenerated: true };
        const entry = { name: '', description: '' };
        const add = (): Known => ({
          list,
          id: list === 'frames' ? storyboardChanges.addframe(board, { frame }) : storyboardChanges.addentry(board, { list, entry }),
        });
        return { text, ...((of as Known | undefined) ?? add()) };
      });
      for (const list of lists) {
        const items = itemsOf(board, list);
        items.splice(0, items.length, ...order.flatMap(({ id }) => items.find((item) => item.id === id) ?? []));
      }
      // Frames name characters and scenes, which have to be there by then.
      for (const { text, list, id } of order.toReversed()) {
        const item = itemsOf(board, list).find((each) => each.id === id);
        if (item) hearParts(item, text.slice(text.startsWith(marks[list]) ? marks[list].length : 0), partsOf(list, board, before));
      }
      renumberFrames(board);
      return answer(board);
    },
  },
});

const answer = (document: object) => ({ generatedtext: JSON.stringify(document) });

const itemsOf = (board: Storyboard, list: List): (StoryboardFrame | StoryboardEntry)[] =>
  list === 'frames' ? getDefaultScene(board).frames : storyboardEntries(board, list);

const idOf = (board: Storyboard, list: EntryList, wanted: string | undefined) =>
  storyboardEntries(board, list).find(({ name }) => name === wanted)?.id;

/** What a line says, as in "The find | Ida pulls out a letter | character: Ida | scene: Post office". */
function partsOf(list: List, board: Storyboard, before = board): readonly LinePart<StoryboardFrame | StoryboardEntry>[] {
  if (list !== 'frames')
    return [textPart<StoryboardEntry>('name'), textPart<StoryboardEntry>('description')] as LinePart<StoryboardFrame | StoryboardEntry>[];
  // An entry that gets another name in the same answer still has the old one in all frames.
  const named = (name: string, of: EntryList, field: 'characterId' | 'customSceneId'): LinePart<StoryboardFrame> => ({
    name,
    say: (frame) => storyboardEntries(before, of).find(({ id }) => id === frame[field])?.name,
    hear(frame, text) {
      const found = idOf(board, of, text) ?? idOf(before, of, text);
      if (text && !found) throw new WrongForm(`“${text}” is in a frame, and has no line.`);
      if (found) frame[field] = found;
      else delete frame[field];
    },
  });
  const own = board.settings.storyboardSettings.customFields.map(
    ({ id, name }): LinePart<StoryboardFrame> => ({
      name,
      say: ({ metadata }) => metadata[id],
      hear: (frame, text) => void Object.assign(frame, { metadata: { ...frame.metadata, [id]: text } }),
    }),
  );
  return [
    textPart<StoryboardFrame>('title'),
    textPart<StoryboardFrame>('description'),
    named('character', 'characters', 'characterId'),
    named('scene', 'customScenes', 'customSceneId'),
    ...own,
  ] as LinePart<StoryboardFrame | StoryboardEntry>[];
}
