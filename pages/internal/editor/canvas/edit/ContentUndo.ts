import { tellProblem } from '#common/problems.ts';
import { compress, decompressedText } from '#common/utils/compressed.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { componentIds, componentStarts, pageOutlineOf, withoutComponents } from '#contract/page-outline.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { withComponents } from '../../model/saved/page-element.ts';
import { formOf, keepForm, withoutChange, writeAhead } from '../../model/saved/written-page.ts';
import { withPageOpen } from '../../model/services.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import type { EditorController } from '../EditorController.ts';
import { readVersion } from '../project/versions.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { hasComments, isPin, keepComments, pinsOn } from './keep-comments.ts';

/** What a page held until other content came, and the ids of that. */
interface Replaced {
  readonly compressedData: Promise<string>;
  readonly brought: ReadonlySet<string>;
}

/** The text that was replaced last, by its compressed form. To put a long one together for the next undo would hold the window up. */
let latest = new WeakMap<Promise<string>, string>();

const textOf = async (compressedData: Promise<string>): Promise<string> =>
  latest.get(compressedData) ?? decompressedText({ compressedData: await compressedData });

/** What a page is to hold, and the ids of that. */
interface Content {
  readonly text: string;
  readonly ids: ReadonlySet<string>;
}

/** From so many components on, taking them off the page and putting others there holds the window up. */
const many = 500;

export const areMany = ({ childComponents }: QZ_Page): boolean => childComponents.size() > many;

/** Puts back what a large page held before it was renewed. That takes a moment, in which nobody can edit the page. */
export class ContentUndo implements QZ_UndoDAO {
  private constructor(
    private readonly editor: WritableEditor,
    private readonly page: QZ_Page,
    private readonly replaced: Promise<Replaced | undefined>,
  ) {}

  /**
   * Has the open page read other content as if that came from where it is kept: in portions, between which the user is answered. Comments stay
   * on top, and co-editors fetch the page anew. False when the user has gone to another page meanwhile.
   */
  static async renew(editor: EditorController, page: QZ_Page, source: QZ_Page, leave?: (replaced: string) => void): Promise<boolean> {
    try {
      const exchanging = exchange(
        editor,
        page,
        () => contentOf(source),
        () => pinsOn(page),
        leave,
      );
      editor.editManager.expect(exchanging);
      const replaced = await exchanging;
      const undo = new ContentUndo(editor, page, Promise.resolve(replaced));
      // The user may have gone on to another page. This one has just been read: its text is known, and stays so.
      if (replaced) withoutChange([page], () => withPageOpen(page, () => QZ_ChangeManager.addUndo(undo)));
      return replaced !== undefined;
    } catch (error) {
      showAgain(editor, page);
      throw error;
    }
  }

  undoChange(): void {
    const bringing = this.bringBack();
    this.editor.editManager.expect(bringing);
    const inverse = new ContentUndo(this.editor, this.page, bringing);
    QZ_ChangeManager.addUndo(inverse);
    // The user has gone to another page, or it cannot be read: the step can still be taken back.
    void inverse.replaced.then((replaced) => replaced ?? this.takePlaceOf(inverse));
  }

  /** What others have added since stays, and what they have written in. */
  private async bringBack(): Promise<Replaced | undefined> {
    const { editor, page } = this;
    const { changes } = page;
    editor.pageloaded = false;
    await null;
    // By now this step is recorded. That marks the page as changed, which holds the same as before, and need not be written again.
    page.changes = changes;
    try {
      const { compressedData, brought } = (await this.replaced) ?? {};
      const text = compressedData ? await textOf(compressedData) : '';
      const content = await earlierContent(page, text);
      const isInUse = ({ writtenByOthers }: QZ_Component) => writtenByOthers > 0;
      return await exchange(editor, page, content, () => {
        const others = page.childComponents.data.filter((each) => !isPin(each) && (!brought?.has(each.cid) || isInUse(each)));
        if (others.some(isInUse)) display_ActionIndicator('Others have written in this meanwhile, so it stays');
        return [...others, ...pinsOn(page)];
      });
    } catch (error) {
      showAgain(editor, page);
      tellProblem(error);
      return undefined;
    }
  }

  private takePlaceOf(inverse: ContentUndo): void {
    const { undo, redo } = this.page;
    const [stack, other] = undo.includes(inverse) ? [undo, redo] : [redo, undo];
    // The page may have been read anew since, without its steps.
    if (!stack.includes(inverse)) return;
    stack.splice(stack.indexOf(inverse), 1);
    other.push(this);
  }
}

/** Nothing could take the place of what the page holds. */
function showAgain(editor: WritableEditor, page: QZ_Page): void {
  if (editor.page === page && page.loaded) editor.pageloaded = true;
  editor.redraw();
}

/** What stays is asked for when the page is about to leave its place: others may go on until then. */
async function exchange(
  editor: WritableEditor,
  page: QZ_Page,
  content: () => Promise<Content>,
  whatStays: () => readonly QZ_Component[],
  leave?: (replaced: string) => void,
): Promise<Replaced | undefined> {
  if (editor.page !== page) return undefined;
  editor.pageloaded = false;
  editor.redraw();
  await writeAhead(page);
  const { text, ids } = await content();
  // The text is gone through here, and not when the page has left its place: first for the components, then for their boxes.
  for (const look of [componentStarts, pageOutlineOf]) {
    look(text);
    await giveWay();
  }
  await editor.whenRead(page);
  if (editor.page !== page) return undefined;
  const before = formOf(page);
  leave?.(before);
  const { updateDate, ...saved } = page.pagedata;
  const staying = whatStays();
  // What others had added before an undo is in the text of its redo, too.
  const rest = staying.some(({ cid }) => ids.has(cid)) ? withoutComponents(text, new Set(staying.map(({ cid }) => cid))) : text;
  await editor.renewPage(page, { ...saved, ...(updateDate && { updateDate }) }, withComponents(rest, staying));
  const compressedData = compress(before);
  latest = new WeakMap([[compressedData, before]]);
  return { compressedData, brought: ids };
}

/** What the page held, with the comments that it has now. Where it has none, the text need not be read for that. */
async function earlierContent(page: QZ_Page, text: string): Promise<() => Promise<Content>> {
  const isDiscussed = hasComments(page);
  await giveWay();
  // The components are found first, which takes as long as to read their ids.
  if (!isDiscussed) componentStarts(text);
  await giveWay();
  const ids = isDiscussed ? undefined : componentIds(text);
  if (ids) return async () => ({ text, ids });
  const source = await readVersion(text, page.eid);
  keepForm(source, text);
  keepComments(page, source);
  return () => contentOf(source);
}

async function contentOf(source: QZ_Page): Promise<Content> {
  await writeAhead(source);
  const content = { text: formOf(source), ids: new Set(source.childComponents.data.map(({ cid }) => cid)) };
  // Its text is all that is needed of it: with thousands of things in memory three times, the browser would clear that for longer.
  source.remove();
  return content;
}
