import { openOutside } from '#common/utils/open-outside.ts';
import { askText } from '#common/widgets/questions.ts';
import { openDesignLink, pickDesignLink } from '../../powerups/writing/rich-text/design-links.ts';
import { typedLink } from '../../powerups/writing/rich-text/links.ts';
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
    if (url.startsWith('#')) this.element.querySelector(`[data-id="${CSS.escape(url.slice(1))}"]`)?.scrollIntoView({ behavior: 'smooth' });
    else if (url.startsWith('@')) await openDesignLink(this.editor, url);
    else await openOutside(url);
  },

  async askLink(): Promise<void> {
    const typed = await askText('Link', { label: 'Address', value: this.text.getAttributes('link').href ?? '', action: 'Link' });
    if (typed) this.setLink(typedLink(typed), typed);
  },

  async pickLink(): Promise<void> {
    const picked = await pickDesignLink(this.editor);
    if (picked) this.setLink(picked.href, picked.name);
  },

  /** Links the selected text; if there is none, `text` is written. */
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
