import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { contentOf } from '../../model/saved/copy-page.ts';
import { formOf } from '../../model/saved/written-page.ts';
import type { EditManager } from './EditManager.ts';

/** A page takes over the content of another one. */
export const contentOperations = {
  /**
   * Replaces the content of the open page as one step that can be undone; what people have said there stays. Answers how many comments are
   * gone with what they stood on, and nothing when another page has opened meanwhile. Large ones are read anew, for which the window stays.
   * `leave` is told the text of what is replaced, as it is by then.
   */
  async replaceContent(eid: string, source: QZ_Page, leave?: (replaced: string) => void): Promise<number | undefined> {
    const { editor } = this;
    const [{ keepComments, pinsOn }, { areMany, ContentUndo }] = await Promise.all([
      import('./keep-comments.ts'),
      import('./ContentUndo.ts'),
    ]);
    // What somebody else has replaced meanwhile may be on its way.
    if (this.page) await editor.whenRead(this.page);
    if (this.page?.eid !== eid) return undefined;
    const lost = keepComments(this.page, source);
    if (areMany(this.page) || areMany(source)) {
      editor.putToolsDown();
      return (await ContentUndo.renew(editor, this.page, source, leave)) ? lost : undefined;
    }
    const addContent = await contentOf(source);
    const { page } = this;
    if (page?.eid !== eid) return undefined;
    editor.putToolsDown();
    const pins = pinsOn(page);
    leave?.(formOf(page));
    QZ_ChangeManager.edit([page], () => {
      for (const component of page.childComponents.toArray().reverse()) if (!pins.includes(component)) page.removeComponent(component.eid);
      addContent(page);
      for (const pin of pins) page.place(pin, page.childComponents.size() - 1);
      this.setPageSize(source.overrideSize ? source : null);
      this.setPageBackground(source.overrideBackground ? source.backgroundColor : null);
    });
    editor.addFonts(page);
    return lost;
  },
} satisfies ThisType<EditManager>;
