import { expect, test } from 'vitest';
import { frameOrder, readStoryboard, type Storyboard } from '#contract/powerups/storyboard.ts';
import { contentOf, writers } from './writers.ts';

const kind = writers.get('storyboard');
const read = ({ generatedtext }: Record<string, unknown> = {}) => JSON.parse(String(generatedtext));

const frame = (title: string, shows: string) => ({ title, shows });
const letter = {
  title: 'The late letter',
  characters: [
    { name: 'Ida', looks: 'An old postwoman.' },
    { name: 'Theo', looks: 'A boy with glasses.' },
  ],
  scenes: [
    { name: 'Post office', looks: 'Dusty light.', frames: [frame('The find', 'Ida pulls a letter from behind a shelf.')] },
    {
      name: 'Street',
      looks: 'Rain.',
      frames: [frame('A helper', 'Theo mends the chain, and Ida waits.'), frame('The door', 'A blue door.')],
    },
  ],
};

test('frames of a new story name who is in them and where they are', () => {
  const { scenes, characters, customScenes, settings } = read(kind?.reply(letter, { asked: '', data: { prompt: 'a letter' } }));
  const [ida, theo] = characters;
  const [office, street] = customScenes;
  expect(settings).toEqual({ boardTitle: 'The late letter' });
  expect(scenes[0].frames).toMatchObject([
    { title: 'The find', characterId: ida.id, customSceneId: office.id, aiGenerated: true, aiPromptUsed: 'a letter' },
    { title: 'A helper', characterId: theo.id, customSceneId: street.id },
    { title: 'The door', customSceneId: street.id },
  ]);
  const [only] = letter.scenes;
  expect(read(kind?.reply({ ...letter, scenes: [only] }, { asked: '', data: {} })).customScenes).toEqual([]);
});

test('whoever is known already looks the same in a new story', () => {
  const data = { prompt: 'a letter', cast: [{ name: 'ida', looks: 'A young pilot.' }] };
  const wanted = { asked: '', data };
  const { characters } = read(kind?.reply(letter, wanted));
  expect(characters).toMatchObject([{ description: 'A young pilot.' }, { description: 'A boy with glasses.' }]);
  expect([kind?.told?.(wanted), kind?.told?.({ asked: '', data: {} })]).toEqual([expect.stringContaining('ida: A young pilot.'), '']);
});

test('a changed story keeps covers, comments and other scenes, and knows characters from frames', () => {
  if (kind?.changes?.as !== 'lines') throw new Error('Its changes are lines');
  const present = {
    scenes: [
      {
        id: 's',
        frames: [
          { id: 'a', title: 'One', description: 'Ida\n\n*waits*', coverType: 'image', coverFileID: 'p', customSceneId: 'hall' },
          { id: 'b', title: 'Two' },
        ],
      },
      { id: 'other', frames: [{ id: 'c', title: 'Elsewhere' }] },
    ],
    settings: { boardTitle: 'Wait', storyboardSettings: { characters: [{ id: 'ida', name: 'Ida', image: 'face' }] } },
  };
  const { title, lines } = kind.changes.read(present);
  expect(lines.map(({ text }) => text)).toEqual(['One | Ida\\n\\n*waits*', 'Two', 'Character: Ida']);
  const [one, , ida] = lines as [(typeof lines)[0], (typeof lines)[0], (typeof lines)[0]];
  const changed = [
    { text: 'Zero | Ida runs' },
    one,
    { text: 'Last | A dog' },
    { ...ida, text: 'Character: Ida | A nurse' },
    { text: 'Character: Rex | A dog' },
  ];
  const board: Storyboard = readStoryboard(read(kind.changes.write({ title, lines: changed }, present)));
  expect(frameOrder(board).map(({ frame }) => [frame.title, frame.description, frame.characterId, frame.customSceneId])).toEqual([
    ['Zero', 'Ida runs', 'ida', undefined],
    ['One', 'Ida\n\n*waits*', undefined, 'hall'],
    ['Last', 'A dog', undefined, 'hall'],
    ['Elsewhere', undefined, undefined, undefined],
  ]);
  expect(frameOrder(board)[1]?.frame).toMatchObject({ id: 'a', sequence: 2, coverFileID: 'p' });
  expect(board.settings.storyboardSettings.characters).toMatchObject([
    { id: 'ida', name: 'Ida', description: 'A nurse', image: 'face' },
    { name: 'Rex', description: 'A dog' },
  ]);
  expect(contentOf('QZ_StoryBoard_ID', present)).toBe('Title: Wait\nOne | Ida\\n\\n*waits*\nTwo\nCharacter: Ida');
});
