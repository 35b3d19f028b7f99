/*
 * Checks that merging two edits of one storyboard keeps what each side made. Boards travel as
 * encoded text: a test decodes the text, changes the board through `storyboardChanges`, encodes it
 * again and hands three such texts to `mergeProperty` in the order base, changed, current. Two
 * tests pin down exact results, while the last one lets two editors make random edits round after
 * round and keeps its own record of what must survive.
 */
import { expect, test } from 'vitest';
import { decodeDocument, encodeDocument } from '#contract/powerups/document.ts';
import {
  frameOrder,
  getDefaultScene,
  readStoryboard,
  type Storyboard,
  storyboardChanges,
  storyboardEntries,
} from '#contract/powerups/storyboard.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

const storyboard = new QZ_StoryBoard_ID();

/**
 * Each character becomes the id of one frame, so 'ab' gives a single scene with the frames a and
 * b, titled 'Title a' and 'Title b'.
 */
const sample = (ids: string) => ({ scenes: [{ id: 's', frames: [...ids].map((id) => ({ id, title: `Title ${id}` })) }] });

test('a sound and another picture that are chosen for one frame at once do not mix', () => {
  const withCover = (coverType: 'image' | 'audio', coverFileID: string) => {
    const board = readStoryboard(sample('a'));
    storyboardChanges.setframecover(board, { frameId: 'a', coverType, coverFileID });
    return encodeDocument(board);
  };
  // The picture has the same cover type as the base and differs only in its file. A merge that
  // went field by field would take 'audio' from the sound and 'new.png' from the picture, a pair
  // that nobody chose.
  const [base, sound, picture] = [withCover('image', 'old.png'), withCover('audio', 'sea.mp3'), withCover('image', 'new.png')];
  const merged = decodeDocument(mergeProperty(storyboard, 'storyboardData', base, picture, sound)) as Storyboard;
  expect(merged.scenes[0].frames[0]).toMatchObject({ coverType: 'image', coverFileID: 'new.png' });
});

test('what somebody adds while another replaces the whole board is there afterwards, and after an undo', () => {
  const edit = (text: string, change: (board: Storyboard) => unknown) => {
    const board = readStoryboard(decodeDocument(text));
    change(board);
    return encodeDocument(board);
  };
  // The new board shares no scene or frame id with the old one: 'script' brings the scene script
  // with the frame script1.
  const replace = (id: string) => (board: Storyboard) =>
    storyboardChanges.replaceboard(board, { data: { scenes: [{ id, isDefault: true, frames: [{ id: `${id}1`, title: id }] }] } });
  const merge = (...texts: [base: string, changed: string, current: string]) => mergeProperty(storyboard, 'storyboardData', ...texts);
  const titles = (text: string) => getDefaultScene(decodeDocument(text) as Storyboard).frames.map(({ title }) => title);

  const base = encodeDocument(readStoryboard(sample('ab')));
  const [script, other] = [edit(base, replace('script')), edit(base, replace('other'))];
  const added = edit(base, (board) => storyboardChanges.addframe(board, { frame: { title: 'new' } }));
  // Both orders are tried, as the added frame must move into the new default scene whichever edit
  // is already there.
  expect([merge(base, script, added), merge(base, added, script)].map(titles)).toEqual([
    ['script', 'new'],
    ['script', 'new'],
  ]);
  // With two replacements the frames of both stay, those of the changed side first.
  const both = merge(base, other, script);
  expect(titles(both)).toEqual(['other', 'script']);
  // An undo is a merge too: its base is the board that was replaced in, and its changed side is
  // the old board. So 'script' goes, a and b return, and what came from the other person stays.
  expect(titles(merge(script, base, both))).toEqual(['Title a', 'Title b', 'other']);
  expect(titles(merge(script, base, merge(base, script, added)))).toEqual(['Title a', 'Title b', 'new']);
});

test.each([1, 2, 3, 4])('of what two people make at once, again and again, only what somebody deleted is gone (%i)', (seed) => {
  const { next, pick } = randomNumbers(seed);
  // `made` maps the id of each new thing to the frame that holds it, or to an empty text if it
  // stands on its own. `gone` has the ids of deleted frames.
  const [made, gone] = [new Map<string, string>(), new Set<string>()];
  const make = (id: string | undefined, within = '') => id && made.set(id, within);
  const edited = (text: string) => {
    const board = readStoryboard(text ? decodeDocument(text) : {});
    for (let edits = 0; edits < 3; edits++) {
      const frames = frameOrder(board).map(({ frame }) => frame.id);
      const characters = storyboardEntries(board, 'characters').map(({ id }) => id);
      const [id = '', character = ''] = [pick(frames), pick(characters)];
      // One of the edits is picked and run at once. A frame is noted in `gone` right before it is
      // deleted, and a comment is noted together with its frame.
      pick([
        () => make(storyboardChanges.addframe(board)),
        () => make(storyboardChanges.addentry(board, { list: 'characters' })),
        () => id && make(storyboardChanges.addcomment(board, { list: 'frames', id, comment: { text: 'Closer' } }), id),
        () => storyboardChanges.moveframe(board, { id, before: frames.slice(next(frames.length + 1)) }),
        () =>
          storyboardChanges.moveentry(board, {
            id: character,
            listId: 'characters',
            before: characters.slice(next(characters.length + 1)),
          }),
        () => next(3) === 0 && gone.add(id) && storyboardChanges.deleteframe(board, { frameId: id }),
        () => storyboardChanges.setfeatures(board, { enableCharacters: true }),
      ])();
    }
    return encodeDocument(board);
  };
  let text = pick(['', encodeDocument({}), encodeDocument(sample('abc'))]);
  for (let round = 0; round < 40; round++) {
    // Both editors start from the same text, which is therefore the true base of the merge below.
    // The result is the base of the next round, so that an error would add up.
    const [one, two] = [edited(text), edited(text)];
    text = mergeProperty(storyboard, 'storyboardData', text, two, one);
  }
  const board = decodeDocument(text) as Storyboard;
  // A comment goes with its frame, so it is expected only while neither its own id nor that of the
  // frame is in `gone`.
  const left = [...made].filter(([id, within]) => !gone.has(id) && !gone.has(within)).map(([id]) => id);
  // Without this the next check could pass on an empty list.
  expect(left.length).toBeGreaterThan(10);
  expect(left.filter((id) => !text.includes(id))).toEqual([]);
  // The numbers of the frames must run 1, 2, 3 in the order of the list, without gaps or repeats
  // after the merges.
  expect(board.scenes[0].frames.map(({ sequence }) => sequence)).toEqual(board.scenes[0].frames.map((_, index) => index + 1));
});
