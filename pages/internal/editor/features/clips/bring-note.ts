import type { Clip } from '#contract/clips.ts';
import { markupOf } from '#contract/markup.ts';
import { placeFreely } from '../../generating/place-freely.ts';
import type { Wanted } from './targets.ts';

/** What the user has written to a page stands on a note near the screen that it has become. It is no part of that. */
export async function bringNote({ editor, page }: Pick<Wanted, 'editor' | 'page'>, { prompt }: Clip): Promise<void> {
  const note = { t: 'QZ_Note2', x: 0, y: 0, w: 200, h: 150, text: markupOf(prompt), an: true };
  if (prompt.trim()) await placeFreely(editor, page, { c: [note] });
}
