/*
 * Runs the storyboard changes against plain in-memory documents and checks what they leave behind.
 * Most tests build a board through `readStoryboard`, so defaults and ids are filled in first, then
 * call `storyboardChanges`, which edit that same object in place. Results are read back through
 * `frameOrder`, `findFrame` or the settings, so the order of calls within a test matters.
 */
import { expect, test } from 'vitest';
import { decodeDocument, encodeDocument } from './document.ts';
import { formatFrameNumber, numberToLetter, numberToRoman } from './storyboard/numbers.ts';
import { findFrame, frameOrder, getDefaultScene, readStoryboard, type Storyboard, storyboardChanges } from './storyboard.ts';

/**
 * Each letter of `frames` becomes the id and title of one frame, so 'abc' gives three. `more` is
 * spread last and could replace `scenes`.
 */
const board = (frames = 'abc', more: object = {}): Storyboard =>
  readStoryboard({ scenes: [{ id: 's', frames: [...frames].map((id) => ({ id, title: id })) }], ...more });
/**
 * Joins id and position, so 'c1' means that frame c comes first in its scene.
 */
const order = (storyboard: Storyboard) => frameOrder(storyboard).map(({ frame }) => `${frame.id}${frame.sequence}`);
const fields = (storyboard: Storyboard) => storyboard.settings.storyboardSettings.customFields;

// The sequence counts from 1 and the scene from 0. Starting at 10, the third frame reads 10 + 3 -
// 1 = 12, while 'scene-frame' leaves `startFrom` out: scene 1, frame 3 gives '2.3'. 'constructor'
// is a key that plain objects inherit, and it must read like an unknown format.
test.each([
  [{}, 3, 0, '3'],
  [{ startFrom: 10 }, 3, 0, '12'],
  [{ startFrom: 0 }, 1, 0, '1'],
  [{ format: 'padded', startFrom: 10 }, 3, 0, '012'],
  [{ format: 'padded' }, 1234, 0, '1234'],
  [{ format: 'padded', prefix: 'Shot' }, 12, 0, 'Shot 012'],
  [{ format: 'scene-frame', startFrom: 10 }, 3, 1, '2.3'],
  [{ format: 'roman', startFrom: 5 }, 1, 0, 'V'],
  [{ format: 'letter' }, 28, 0, 'AB'],
  [{ format: 'constructor' }, 3, 0, '3'],
])('with %j, frame %i of scene %i reads %s', (settings, sequence, scene, text) => {
  expect(formatFrameNumber({ format: 'number', prefix: '', startFrom: 1, ...settings }, sequence, scene)).toBe(text);
});

test('numbers below 1 have a form, too', () => {
  // 4000 repeats M, as there is no larger numeral here, and 0 reads as 1 does.
  expect([4, 14, 1994, 4000, 0].map(numberToRoman)).toEqual(['IV', 'XIV', 'MCMXCIV', 'MMMM', 'I']);
  expect([1, 26, 27, 0].map(numberToLetter)).toEqual(['A', 'Z', 'AA', 'A']);
});

test('an empty document gets a scene, and its first frame', () => {
  const empty = readStoryboard({});
  const id = storyboardChanges.addframe(empty);
  // The trip through the encoded form shows that nulls and empty strings are still there after
  // storing.
  const [scene] = (decodeDocument(encodeDocument(empty)) as Storyboard).scenes;
  expect(scene).toMatchObject({ id: 'scene_default', title: 'Main Story', isDefault: true });
  expect(scene.frames).toMatchObject([{ id, title: 'Frame 1', sequence: 1, coverType: null, metadata: { field1: '', field4: '' } }]);
});

test('what this version does not know stays, and frames without ids get some', () => {
  const stored = {
    scenes: [{ frames: [{ id: null, action: 'Runs' }, { id: null }] }, { isDefault: true, frames: [{ id: 'x' }] }],
    settings: { a: 1, storyboardSettings: { b: 2 } },
  };
  // Reads a clone, so that `stored` stays as written for the comparison below.
  const read = readStoryboard(structuredClone(stored));
  expect(read).toMatchObject({ scenes: [{ frames: [{ action: 'Runs' }, {}] }, {}], settings: stored.settings });
  // Ids must differ across scenes, not just within one, because `findFrame` searches them all.
  expect(new Set(frameOrder(read).map(({ frame }) => frame.id)).size).toBe(3);
  expect(getDefaultScene(read).frames[0]?.id).toBe('x');
  expect(() => readStoryboard({ scenes: 'none' })).toThrow();
});

test('numbers follow what is moved and deleted', () => {
  const storyboard = board('abcd');
  // 'gone' is no frame here, so 'a' decides the place: c, a, b, d. Without a, that leaves c, b, d.
  storyboardChanges.moveframe(storyboard, { id: 'c', before: ['gone', 'a'] });
  storyboardChanges.deleteframe(storyboard, { frameId: 'a' });
  // `updateframe` drops the given `id` and `sequence`, so the frame is still found as 'd' and
  // stays third. The blank title is replaced.
  storyboardChanges.updateframe(storyboard, { frameId: 'd', frame: { sequence: 1, id: 'z', title: '  ' } });
  expect(order(storyboard)).toEqual(['c1', 'b2', 'd3']);
  expect(findFrame(storyboard, 'd')?.frame.title).toBe('Untitled Frame');
});

test('a comment is taken back by its author alone', () => {
  const storyboard = board();
  const of = { list: 'frames', id: 'a' } as const;
  const commentId = storyboardChanges.addcomment(storyboard, { ...of, comment: { text: ' Wider ', authorEmail: 'ada@example.com' } }) ?? '';
  expect(storyboardChanges.addcomment(storyboard, { ...of, comment: { text: ' ' } })).toBeUndefined();
  // Another address removes nothing and raises no error.
  storyboardChanges.deletecomment(storyboard, { ...of, commentId, by: 'bo@example.com' });
  expect(findFrame(storyboard, 'a')?.frame.comments).toMatchObject([{ text: 'Wider' }]);
  storyboardChanges.deletecomment(storyboard, { ...of, commentId, by: 'ada@example.com' });
  expect(findFrame(storyboard, 'a')?.frame.comments).toEqual([]);
});

test('a field has a name, a dropdown has choices, and a preset comes once', () => {
  const storyboard = board();
  expect(storyboardChanges.addfield(storyboard, { name: ' ', type: 'text' })).toBeUndefined();
  storyboardChanges.addfield(storyboard, { name: ' "Lens" <b> ', type: 'dropdown', choices: 'Wide, Close, , Medium' });
  storyboardChanges.addfield(storyboard, { name: 'Note', type: 'text', choices: 'a, b' });
  // The second 'shotSize' finds its id taken. 'toString' is inherited by the preset table rather
  // than its own key, so it adds nothing.
  for (const key of ['shotSize', 'shotSize', 'toString']) storyboardChanges.addpresetfield(storyboard, { key });
  expect(fields(storyboard)).toMatchObject([
    { name: '"Lens" <b>', options: ['Wide', 'Close', 'Medium'] },
    { options: [] },
    { id: 'shotSize' },
  ]);
  storyboardChanges.renamefield(storyboard, { fieldId: 'shotSize', name: ' ' });
  expect(fields(storyboard)[2]?.name).toBe('Shot size');
});

test('another document keeps the settings that it lacks', () => {
  const storyboard = board('a', { settings: { boardTitle: 'Old', theme: 'dark', storyboardSettings: { characters: [{ id: 'c' }] } } });
  // An empty `scenes` is given a default scene without frames. The top-level `customScenes` moves
  // into the settings, while `characters`, absent here, stays from the old board.
  storyboardChanges.replaceboard(storyboard, { data: { scenes: [], settings: { boardTitle: 'New' }, customScenes: [{ id: 'h' }] } });
  expect(order(storyboard)).toEqual([]);
  const storyboardSettings = { characters: [{ id: 'c' }], customScenes: [{ id: 'h' }] };
  expect(storyboard.settings).toMatchObject({ boardTitle: 'New', theme: 'dark', storyboardSettings });
});
