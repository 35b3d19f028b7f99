import { shell } from '../../../common/shell.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { askText } from '../../../common/widgets/questions.ts';
import { nameOf } from '../../components/base/layers.ts';
import { isLink } from '../../components/powerups/writing/rich-text/formats.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { DocsController } from './DocsController.ts';

/** A link leads to a heading ("#id"), to a component or group ("@design/kind/id/page"), or out of the application. */
export const linkOperations = {
  clickLink(event: MouseEvent): void {
    const url = (event.target as Element).closest('a')?.getAttribute('href');
    if (url === undefined || url === null) return;
    event.preventDefault();
    // A drag across a link selects its text.
    if (getSelection()?.isCollapsed) void this.openURL(url);
  },

  async openURL(url: string): Promise<void> {
    if (url.startsWith('#')) this.element.querySelector(`[id="${CSS.escape(url.slice(1))}"]`)?.scrollIntoView({ behavior: 'smooth' });
    else if (url.startsWith('@')) await this.openDocLink(url);
    else await shell.openInSystemBrowser(url);
  },

  async openDocLink(url: string): Promise<void> {
    const { editor } = this;
    const [, kind, id = '', pageId = ''] = url.split('/');
    const page = QZ_PagePool.getPage(pageId);
    if (page && !(editor.VIEWER && page.navHide)) await editor.viewPage(page);
    const owners = editor.loadedPages.map((each) => (kind === 'Group' ? each.groupManager.getGroupByID(id) : each.getComponentByCID(id)));
    const [item] = owners.filter((owner) => owner);
    if (!item) return display_ActionIndicator('Component not found');
    editor.scrollToComponent(item);
    if (editor.isEditing && owners[0]) editor.selectItems([item]);
  },

  async askLink(): Promise<void> {
    const typed = await askText('Link', { label: 'Address', value: this.text.getAttributes('link').href ?? '', action: 'Link' });
    if (typed) this.setLink(isLink(typed) ? typed : `https://${typed}`, typed);
  },

  async pickLink(): Promise<void> {
    const { editor } = this;
    editor.DOCMODE_SELECT = true;
    const item = await editor.pickComponent('selectcomporgroup', 'Click on a component');
    editor.DOCMODE_SELECT = false;
    if (item)
      this.setLink(`@design/${isGroup(item) ? `Group/${item.GROUPID}` : `${item.NAME}/${item.cid}`}/${editor.page?.eid}`, nameOf(item));
  },

  /** On the selected text; without one, `text` is written. */
  setLink(href: string, text: string): void {
    const change = this.text.chain().focus().extendMarkRange('link');
    if (!this.text.state.selection.empty || this.text.isActive('link')) change.setLink({ href }).run();
    else
      change
        .insertContent([
          { type: 'text', text, marks: [{ type: 'link', attrs: { href } }] },
          { type: 'text', text: ' ' },
        ])
        .run();
  },
} satisfies ThisType<DocsController>;
