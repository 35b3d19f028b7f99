import type { Clip } from '#contract/clips.ts';
import { markupOf } from '#contract/markup.ts';
import { isByAI } from '../../generating/own-edits.ts';
import { placeFreely } from '../../generating/place-freely.ts';
import { OneStep } from '../../model/undo/OneStep.ts';
import type { ClipsForPage } from './targets.ts';

/** Places a note with what the user has written to a page near the screen that it has become. One undo takes back both. */
export async function bringNote({ editor, page }: Pick<ClipsForPage, 'editor' | 'page'>, { prompt }: Clip): Promise<void> {
  const note = { t: 'QZ_Note2', x: 0, y: 0, w: 200, h: 150, text: markupOf(prompt), an: true };
  const last = page.undo.at(-1);
  const screen = last && isByAI(last) ? last : undefined;
  if (prompt.trim()) await placeFreely(editor, page, { c: [note] }, new OneStep(screen));
}
