import { type KnownCast, knownCast, storyboard } from '#contract/ai/storyboard.ts';
import { isSameName } from '#contract/powerups/storyboard/looks.ts';
import {
  changes,
  type Entry,
  type EntryList,
  entriesOf,
  type Frame,
  getDefaultScene,
  readStoryboard,
  renumberFrames,
  type Storyboard,
} from '#contract/powerups/storyboard.ts';
import { hearParts, inOneLine, type Part, tellParts } from '../parts.ts';
import { type Line, writer } from '../writer.ts';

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
    const lines = knownCast.parse(data.cast).map(({ name, looks }) => `${name}: ${inOneLine(looks).slice(0, 100)}`);
    return lines.length > 0 ? `These are known already, and keep their names where they take part:\n${lines.join('\n')}` : '';
  },
  /** Whoever takes it keeps their own settings. */
  reply({ title, characters, scenes }, { data }) {
    const board = readStoryboard({});
    const cast = knownCast.parse(data.cast);
    /** Whoever is known looks as before, also in the pictures that are drawn next. */
    const looksOf = ({ name, looks }: KnownCast[0]) => cast.find((known) => isSameName(known.name, name))?.looks || looks;
    const aiPromptUsed = String(data.userPrompt ?? data.prompt ?? '');
    for (const character of characters)
      changes.addentry(board, { list: 'characters', entry: { name: character.name, description: looksOf(character) } });
    for (const { frames, ...scene } of scenes) {
      const entry = { name: scene.name, description: looksOf(scene) };
      // The only scene is the whole story.
      const customSceneId = scenes.length > 1 ? changes.addentry(board, { list: 'customScenes', entry }) : undefined;
      for (const { title, shows: description } of frames) addFrame(board, { title, description, customSceneId, aiPromptUsed });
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
        itemsOf(board, list).map((item): Line => {
          const of: Known = { list, id: item.id };
          return { text: lineOf(list, item), of };
        });
      return { title: board.settings.boardTitle ?? '', lines: lists.flatMap(linesOf) };
    },
    write({ title, lines }, present) {
      const board = readStoryboard(structuredClone(present));
      if (title) board.settings.boardTitle = title;
      let scene: string | undefined;
      const order = lines.map(({ text, of }) => {
        const { list, id } = (of as Known | undefined) ?? begin(board, text, scene);
        const item = itemsOf(board, list).find((each) => each.id === id);
        if (item && of) hearParts(item, text, partsOf(list));
        if (list === 'frames') scene = (item as Frame | undefined)?.customSceneId;
        return id;
      });
      for (const list of lists) {
        const items = itemsOf(board, list);
        items.splice(0, items.length, ...order.flatMap((id) => items.find((item) => item.id === id) ?? []));
      }
      renumberFrames(board);
      return answer(board);
    },
  },
});

const answer = (document: object) => ({ generatedtext: JSON.stringify(document) });

const itemsOf = (board: Storyboard, list: List): (Frame | Entry)[] =>
  list === 'frames' ? getDefaultScene(board).frames : entriesOf(board, list);

/** Whoever it names first takes part in it. */
function addFrame(board: Storyboard, frame: Partial<Frame>): string {
  const words = `${frame.title} ${frame.description}`;
  const placeOf = ({ name }: Entry) => (name ? words.indexOf(name) : -1);
  const [character] = entriesOf(board, 'characters')
    .filter((entry) => placeOf(entry) >= 0)
    .sort((one, other) => placeOf(one) - placeOf(other));
  return changes.addframe(board, { frame: { ...frame, aiGenerated: true, ...(character && { characterId: character.id }) } });
}

/** For a new line. A frame is in the scene of the one before it. */
function begin(board: Storyboard, line: string, customSceneId: string | undefined): Known {
  const list = lists.findLast((list) => line.startsWith(marks[list])) ?? 'frames';
  const item = { description: '' } as Frame & Entry;
  hearParts(item, line, partsOf(list));
  return { list, id: list === 'frames' ? addFrame(board, { ...item, customSceneId }) : changes.addentry(board, { list, entry: item }) };
}

// A line says what something is called, and how it looks: "Character: Ida | An old postwoman".

const nameIn = (list: List) => (list === 'frames' ? 'title' : 'name');

const partsOf = (list: List): readonly Part<Frame | Entry>[] => [
  {
    say: (item) => marks[list] + inOneLine(Reflect.get(item, nameIn(list)) || (list === 'frames' ? 'Untitled Frame' : '')),
    hear: (item, text) => void Object.assign(item, { [nameIn(list)]: text.replace(marks[list], '').trim() }),
  },
  { say: ({ description }) => description, hear: (item, description) => void Object.assign(item, { description }) },
];

const lineOf = (list: List, item: Frame | Entry): string => tellParts(item, partsOf(list));
