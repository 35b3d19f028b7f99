/*
 * Builds the controls over the document as lit templates and carries out what they start, from
 * formatting to the PDF export. The operations run with the DocsController as `this`, so they
 * share its text editor, its element and its document. Pressed states and the choice between text
 * tools and picture tools are read while the template is built, so they follow the selection only
 * when the toolbar is rendered again.
 */
import type { ChainedCommands } from '@tiptap/core';
import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { tellProblem } from '#common/problems.ts';
import { isInApplication, shell } from '#common/shell.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { ctrl } from '#common/utils/platform.ts';
import { slider, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { pickEmoji } from '#common/widgets/emoji/pick-emoji.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { cutText } from '#contract/cut-text.ts';
import { mayExport } from '../../model/may-export.ts';
import { titled } from '../../powerups/writing/export-pdf.ts';
import { showContents } from '../../powerups/writing/rich-text/contents.ts';
import type { DocsController } from './DocsController.ts';

const split = html`<span class="qz-split"></span>`;

/** The buttons over the document. */
export const toolOperations = {
  documentTools(): unknown {
    const { templates, readOnly } = this;
    const menu = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        !readOnly && templates.isOffered && { label: 'Templates…', icon: 'template', run: () => templates.open() },
        !readOnly && templates.isOffered && { label: 'Save as template…', icon: 'device-floppy', run: () => templates.askForNew() },
        { label: 'Export as PDF', icon: 'file-type-pdf', run: () => this.exportDocPDF().catch(tellProblem) },
      ]);
    // For a reader the template entries fall away and only the PDF export is left. Where a public
    // project does not enable export either, the whole menu button is dropped.
    const isBare = readOnly && qz_main.PUBLIC && !this.editor.projectObj?.enableExport;
    return [
      toolButton('Contents', 'list-search', ({ currentTarget }) => this.showContents(currentTarget as HTMLElement)),
      isBare ? nothing : toolButton('Document actions', 'dots', menu),
    ];
  },

  toolbar(): unknown {
    const { text, editor } = this;
    // The click can take the focus to the button, so the chain starts with focus() and typing goes
    // on in the text. `change` only adds its step; run() applies the chain as one transaction.
    const toggle = (label: string, name: IconName, isOn: boolean, change: (chain: ChainedCommands) => ChainedCommands) =>
      html`<button class="qz-tool" aria-label=${label} aria-pressed=${isOn} @click=${() => change(text.chain().focus()).run()}>${icon(name)}</button>`;
    const heading = (level: 1 | 2 | 3) =>
      toggle(`Heading ${level}`, `h-${level}`, text.isActive('heading', { level }), (chain) => chain.toggleHeading({ level }));
    const mark = (label: string, name: IconName, type: string) =>
      toggle(label, name, text.isActive(type), (chain) => chain.toggleMark(type));
    const link = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        { label: 'Web address…', icon: 'world', shortcut: ctrl('K'), run: () => this.askLink() },
        { label: 'Component on the page…', icon: 'click', run: () => this.pickLink() },
        text.isActive('link') && {
          label: 'Remove link',
          icon: 'unlink',
          // With a mere caret in the link nothing is selected; extending to the whole link first
          // makes the removal cover all of it.
          run: () => text.chain().focus().extendMarkRange('link').unsetLink().run(),
        },
      ]);
    const tools = [
      heading(1),
      heading(2),
      heading(3),
      split,
      mark('Bold', 'bold', 'bold'),
      mark('Italic', 'italic', 'italic'),
      mark('Underline', 'underline', 'underline'),
      split,
      toggle('Bullet list', 'list', text.isActive('bulletList'), (chain) => chain.toggleBulletList()),
      toggle('Numbered list', 'list-numbers', text.isActive('orderedList'), (chain) => chain.toggleOrderedList()),
      toggle('Quote', 'blockquote', text.isActive('blockquote'), (chain) => chain.toggleBlockquote()),
      toggle('Code block', 'code', text.isActive('codeBlock'), (chain) => chain.toggleCodeBlock()),
      split,
      toolButton('Link', 'link', link),
      editor.hasFeature('imageController') ? toolButton('Picture', 'photo', () => this.pickImage()) : nothing,
      toolButton('Emoji', 'mood-smile', ({ currentTarget }) =>
        pickEmoji(currentTarget as HTMLElement, (emoji) => text.chain().focus().insertContent(emoji).run()),
      ),
    ];
    return html`<div class="doc-tools" role="group" aria-label="Format">${text.isActive('image') ? this.imageTools() : tools}</div>`;
  },

  /** The tools of a selected picture, in the place of the others. */
  imageTools(): unknown {
    const attributes = this.text.getAttributes('image');
    // The picture is selected again at the same position after the update. Without a node
    // selection isActive('image') could turn false, and these tools would give way to the text
    // tools in the middle of an adjustment. New attributes leave the node's size as it is, so the
    // position still holds.
    const write = (values: object) =>
      this.text.chain().updateAttributes('image', values).setNodeSelection(this.text.state.selection.from).run();
    // The document stores these flags as 'yes' and 'no'; anything else, a missing value included,
    // reads as off.
    const flag = (name: string) => ({
      value: attributes[name] === 'yes',
      write: (isOn: boolean) => write({ [name]: isOn ? 'yes' : 'no' }),
    });
    const resize = (share: number) => write({ width: `${Math.round(share * 100)}%` });
    // The slider works in shares, the document in percent: '50%' gives 0.5, and moving to 0.456
    // writes '46%'. A missing or unreadable width counts as 100. Preview uses the same writer, so
    // the picture already changes during the drag.
    return [
      slider('Width', { value: (Number.parseFloat(attributes.width) || 100) / 100, write: resize, preview: resize }, { min: 0.1 }),
      toggleButton('Shadow', flag('shadow'), 'shadow'),
      toggleButton('Border', flag('border'), 'border-outer'),
    ];
  },

  async pickImage(): Promise<void> {
    // Without the controller, or when nothing is picked, `image` is undefined and the text stays
    // as it is.
    const image = await (await this.editor.use('imageController'))?.pick();
    if (image)
      this.text
        .chain()
        .focus()
        .insertContent({ type: 'image', attrs: { url: pictureAddress(image.id), alt: image.name } })
        .run();
  },

  showContents(anchor: HTMLElement): void {
    // The headings are taken from the rendered text at the moment of the click. Going to one
    // reuses openURL, which looks up its data-id.
    const headings = [...this.element.querySelectorAll<HTMLElement>('[data-num]')];
    showContents(anchor, { headings, go: (id) => void this.openURL(`#${id}`) });
  },

  /** The window prints itself, and on paper shows nothing but the document. A browser offers a PDF file there. */
  async exportDocPDF(): Promise<void> {
    if (!mayExport(this.editor.projectObj)) return;
    const sheet = Object.assign(document.createElement('div'), { className: 'doc-text doc-print', dir: 'auto' });
    sheet.dataset.theme = 'light';
    // A deep copy goes to paper, so the theme and the print layout never touch the element that
    // the text editor manages.
    sheet.append(this.text.view.dom.cloneNode(true));
    document.body.append(sheet);
    try {
      // The copied pictures are new elements and may not be decoded yet, which would leave gaps on
      // paper. allSettled lets the export go on when one of them fails.
      await Promise.allSettled([...sheet.querySelectorAll('img')].map((image) => image.decode()));
      const { title } = this.document;
      // The await matters: returning the bare promise would run the finally block at once and take
      // the sheet away before printing is over.
      if (!isInApplication) return await titled(title, async () => print());
      const file = new Blob([await titled(title, () => shell.printToPdf())], { type: 'application/pdf' });
      // The title is cut before the ending is added, so that a long one does not push '.pdf' past
      // the 255 characters that sanitizeFilename keeps.
      downloadWithNotice(file, sanitizeFilename(`${cutText(title, 200)}.pdf`, 'Document.pdf'));
    } finally {
      sheet.remove();
    }
  },
} satisfies ThisType<DocsController>;
