import type { CoverType } from '../planning.ts';
import { frameOrder, getDefaultScene, readStoryboard, renumberFrames, type Storyboard } from '../storyboard.ts';

/** What several people change is merged in this form: without numbers, which follow from the order. Nothing for what is no storyboard. */
export function storyboardForMerging(value: unknown): unknown {
  try {
    const board = readStoryboard(structuredClone(value ?? {}));
    for (const { frame } of frameOrder(board)) frame.sequence = 0;
    return board;
  } catch {
    return undefined;
  }
}

/**
 * Mends a storyboard after a merge. Where two people chose a cover at the same moment, the type of one may have come to the file of the
 * other. Where two boards each took the place of the one `before`, all frames show.
 */
export function mergedStoryboard(value: unknown, before: unknown): unknown {
  const board = readStoryboard(structuredClone(value));
  joinScenes(board, before as Storyboard);
  for (const { frame } of frameOrder(board))
    if (frame.coverType && frame.coverFileID) frame.coverType = typeOfFile(frame.coverFileID) ?? frame.coverType;
  return board;
}

/** Joins the scenes of two people who replaced the board at the same time, as each takes away only the scenes that they know. */
function joinScenes(board: Storyboard, before: Storyboard): void {
  const known = new Set(before.scenes.map(({ id }) => id));
  const [first, ...others] = board.scenes.filter(({ id }) => !known.has(id));
  if (!first) return;
  const ids = [getDefaultScene(before).id, getDefaultScene({ ...board, scenes: [first, ...others] }).id];
  const crossing = board.scenes.filter(({ id }) => ids.includes(id));
  if (crossing.length < 2) return;
  const shown = getDefaultScene({ ...board, scenes: crossing as Storyboard['scenes'] });
  shown.frames = crossing.flatMap(({ frames }) => frames);
  board.scenes = board.scenes.filter((scene) => scene === shown || !crossing.includes(scene)) as Storyboard['scenes'];
  renumberFrames(board);
}

/** The file endings of each type of cover, but for those that videos and sounds share. */
const fileEndings: Readonly<Record<CoverType, RegExp>> = {
  image: /\.(jpe?g|png|gif|webp|svg|bmp|ico)$/i,
  video: /\.(mp4|mov|avi|mkv|m4v)$/i,
  audio: /\.(mp3|wav|m4a|aac|flac)$/i,
};

const typeOfFile = (id: string): CoverType | undefined =>
  (Object.keys(fileEndings) as CoverType[]).find((type) => fileEndings[type].test(id));
