/*
 * Copies components of a page together with what lies in their frames, then applies the requested
 * edits to the copies rather than the originals. The copy goes through a written document and is
 * added beside the originals as an edit by the AI. While adding, it notes which copy belongs to
 * which original, and the later edits depend on that map. Placing comes last, so it works on
 * copies that are already edited.
 */
import type { WorkStep } from '#contract/ai/board-work.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { besideOf } from '../canvas/edit/paste-place.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { withoutMarks } from '../model/riding.ts';
import { readCopy, writeCopy } from '../model/saved/copy-document.ts';
import type { Shown } from './carry-out.ts';
import { editThings } from './edit-things.ts';
import { loadAITools } from './load-ai-tools.ts';
import { editByAI } from './own-edits.ts';
import { placeBeside } from './place-beside.ts';

/** Copies things as the user would: with what lies in them, beside where they are. */
export async function copyThings(
  editor: EditorController,
  page: QZ_Page,
  { cids, place, c = [] }: Extract<WorkStep, { do: 'copy' }>,
): Promise<Shown> {
  // A `cid` that is no longer on the page is dropped silently; if none is left, nothing is made
  // and no problem is told.
  const originals = cids.flatMap((cid) => page.getComponentByCID(cid) ?? []);
  const problems: string[] = [];
  const copied = withoutMarks(page, page.frames?.withContents(originals) ?? originals);
  const copy = originals.length > 0 && (await readCopy(writeCopy(copied, page)));
  if (!copy) return { made: [], problems };
  let made: readonly QZ_Component[] = [];
  const copyOf = new Map<string, string>();
  const add = () => {
    const before = [...page.childComponents.data];
    const added = copy.addTo(page, besideOf(editor, originals));
    // Copies keep their order.
    const [from, to] = [
      new Set(page.groupManager.componentsOf(copied)),
      page.childComponents.data.filter((each) => !before.includes(each)),
    ];
    // Pairs by position: with originals A, B in page order and newcomers C, D, A leads to C and B
    // to D. An original without a counterpart gets an empty id, which the edits below skip.
    for (const [index, { cid }] of before.filter((each) => from.has(each)).entries()) copyOf.set(cid, to[index]?.cid ?? '');
    made = page.groupManager.componentsOf(added);
    page.frames?.lower(made);
  };
  editByAI([null], add, { page });
  // Records that name nothing copied are left out, so they cannot change an original.
  const other = (c as readonly CompactComponent[]).flatMap((record) => {
    const id = copyOf.get(record.id ?? '');
    return id ? { ...record, id } : [];
  });
  if (other.length > 0) problems.push(...(await editThings(editor, page, { do: 'edit', c: other, removed: [], isFree: false })).problems);
  editor.resizePage();
  // Where placing fails, the copies stay and only the message is passed on.
  try {
    if (place) placeBeside(page, made, place);
  } catch (error) {
    problems.push((error as Error).message);
  }
  const [first] = made;
  if (first) (await loadAITools(editor)).noteImportedComp(first);
  return { made: made.slice(0, 1), problems };
}
