import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { contentOf } from '../../model/saved/copy-page.ts';
import type { EditManager } from './EditManager.ts';

/** A page takes over the content of another one. */
export const contentOperations = {
  /** As one step on the open page that can be undone. False when another page has opened meanwhile. */
  async replaceContent(eid: string, source: QZ_Page): Promise<boolean> {
    const { editor } = this;
    const addContent = await contentOf(source);
    const { page } = this;
    if (page?.eid !== eid) return false;
    editor.putToolsDown();
    QZ_ChangeManager.edit([page], () => {
      for (const component of page.childComponents.toArray().reverse()) page.removeComponent(component.eid);
      addContent(page);
      this.setPageSize(source.overrideSize ? source : null);
      this.setPageBackground(source.overrideBackground ? source.backgroundColor : null);
    });
    editor.addFonts(page);
    return true;
  },
} satisfies ThisType<EditManager>;
