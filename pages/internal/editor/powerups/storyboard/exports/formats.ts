/*
 * Turns a whole storyboard into the text of a file in one call, as a table or as indented JSON.
 * The table has one row for each entry of frameOrder, which brings a frame together with its scene
 * and its number.
 */
import { writeCSV } from '#common/utils/csv.ts';
import { frameOrder, type PlacedFrame, type Storyboard } from '#contract/powerups/storyboard.ts';
import { formatDay } from '../../planning/days.ts';

/** The two formats whose files come at once. */
export const quickFormats = { csv: generateCSV, json: writeStoryboardJSON } as const;

function generateCSV(board: Storyboard): string {
  return writeCSV<PlacedFrame>(
    {
      'Frame Number': ({ number }) => number,
      Title: ({ frame }) => frame.title,
      Description: ({ frame }) => frame.description,
      // An empty title is replaced as well as a missing one.
      Scene: ({ scene }) => scene.title || 'Untitled Scene',
      Priority: ({ frame }) => frame.priority || 'medium',
      Assignees: ({ frame }) => frame.assignees?.map(({ name, email }) => name || email || '').join('; '),
      // A label without text keeps its place: "Night" and "" give "Night; ".
      Labels: ({ frame }) => frame.labels?.map(({ text }) => text).join('; '),
      'Due Date': ({ frame }) => formatDay(frame.dueDate, 'yyyy-MM-dd'),
      'Created At': ({ frame }) => formatDay(frame.createdAt, 'yyyy-MM-dd'),
    },
    frameOrder(board),
  );
}

export function writeStoryboardJSON(board: Storyboard): string {
  return JSON.stringify(board, null, 2);
}
