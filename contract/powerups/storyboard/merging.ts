import type { CoverType } from '../planning.ts';
import { frameOrder, readStoryboard } from '../storyboard.ts';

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

/** Of two covers that somebody chose at the same moment, the type of one may have come to the file of the other. */
export function mergedStoryboard(value: unknown): unknown {
  const board = readStoryboard(structuredClone(value));
  for (const { frame } of frameOrder(board))
    if (frame.coverType && frame.coverFileID) frame.coverType = typeOfFile(frame.coverFileID) ?? frame.coverType;
  return board;
}

/** Without those that pictures in motion and sounds share. */
const fileEndings: Readonly<Record<CoverType, RegExp>> = {
  image: /\.(jpe?g|png|gif|webp|svg|bmp|ico)$/i,
  video: /\.(mp4|mov|avi|mkv|m4v)$/i,
  audio: /\.(mp3|wav|m4a|aac|flac)$/i,
};

const typeOfFile = (id: string): CoverType | undefined =>
  (Object.keys(fileEndings) as CoverType[]).find((type) => fileEndings[type].test(id));
