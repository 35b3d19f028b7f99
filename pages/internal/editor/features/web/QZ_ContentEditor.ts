/*
 * Runs one editing session at a time inside the frame of a custom HTML block. startEditor() takes
 * the block, listens in the frame and makes one element editable; a press on another element moves
 * that role to it. Toolbar commands change the frame's document directly, and store() compares a
 * cleaned copy of its body with what was stored last and saves the difference to the block.
 * stopEditor() stores a last time, drops the listeners and has the block drawn again. Everything
 * between start and stop shares one abort signal and one undo step.
 */
import { colord } from 'colord';
import { html, nothing } from 'lit';
import type { IconName } from '#common/icons.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { QZ_EmbedUtils } from '#common/media/QZ_EmbedUtils.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { keyName } from '#common/utils/key-name.ts';
import { storingWhileWritten } from '#common/utils/storing-while-written.ts';
import { checkBox, colorButton, numberBox, textField, toolButton } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { pasteAsWords } from '../../canvas/input/paste-as-words.ts';
import { forgetContent, markupShown } from '../../components/web/block-frame.ts';
import type { QZ_BYOC } from '../../components/web/QZ_BYOC.ts';
import { OneStep } from '../../model/undo/OneStep.ts';

const alignments: Readonly<Record<string, string>> = {
  justifyleft: 'left',
  justifycenter: 'center',
  justifyright: 'right',
  justifyfull: 'justify',
};

/** Edits a custom HTML block where it stands, one element at a time. Its controls lie outside the frame, and so never get into the HTML. */
export class QZ_ContentEditor {
  /**
   * Set for exactly as long as a session runs; store() and the toolbar commands do nothing without
   * it.
   */
  selectedComponent: QZ_BYOC | null = null;
  /**
   * The element in the frame that carries contenteditable, and the one that the toolbar reads and
   * changes.
   */
  editorTargetElement: HTMLElement | null = null;
  /**
   * Replaced at each start, because an aborted controller cannot be used again. Aborting it
   * removes the listeners of the session.
   */
  private edit = new AbortController();
  /** What the frame held when it was last stored. */
  private markupBefore = '';
  /** The text of the block then: another one has come from a co-editor, and the frame does not show it yet. */
  private textBefore = '';
  /**
   * A new one for each session, so the stores of one session join into a single undo step and
   * those of the next do not.
   */
  private step = new OneStep();

  constructor(private readonly editor: EditorController) {}

  get editing(): boolean {
    return this.selectedComponent !== null;
  }

  private get page(): Document | undefined {
    return this.selectedComponent?.frame?.contentDocument ?? undefined;
  }

  /**
   * Ends a running session first, so that two blocks are never edited together. Without a document
   * in the frame, or before the block has loaded, no session begins.
   */
  startEditor(block: QZ_BYOC): void {
    this.stopEditor();
    const page = block.frame?.contentDocument;
    if (!page || !block.byocLoaded) return;
    const { editor } = this;
    this.edit = new AbortController();
    // The listeners go with the session or with the editor, whichever ends first. Capturing lets
    // them act before listeners on the elements themselves.
    const options = { signal: AbortSignal.any([this.edit.signal, editor.lifetime]), capture: true };
    this.selectedComponent = block;
    // Taken before choose() marks an element, so a session without changes compares equal and
    // stores nothing.
    this.markupBefore = markupShown(page.body);
    this.textBefore = block.text;
    this.step = new OneStep();
    // Takes part in storeUnfinished(), which thus also stores typed text that is still waiting for
    // its turn.
    joinUnfinished({ store: () => this.store() }, this.edit.signal);
    // The window hears nothing of what happens in the frame.
    page.addEventListener(
      'input',
      storingWhileWritten(() => this.store(), this.edit.signal),
      options,
    );
    page.addEventListener('paste', pasteAsWords, options);
    page.addEventListener('keydown', (event) => this.pressKey(event), options);
    this.showEditing(block, true);
    // The style goes into the head. store() reads the body, so these outlines do not reach the
    // stored HTML.
    page.head.append(Object.assign(page.createElement('style'), { textContent: marks }));
    page.addEventListener('pointerdown', ({ target }) => this.choose(target as Element), options);
    // A link would lead the frame away, and a box would be ticked.
    page.addEventListener('click', (event) => event.preventDefault(), options);
    addEventListener(
      'keydown',
      ({ key }) => key === 'Escape' && !document.querySelector(':modal, :popover-open') && this.stopEditor(),
      options,
    );
    // Presses inside the frame do not arrive here, so a press on the holder means that the user
    // has turned to something else on the canvas.
    editor.canvas.holder.addEventListener('pointerdown', () => this.stopEditor(), options);
    const hasText = ({ childNodes }: Element) =>
      [...childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim());
    // Starts with the first element that has words of its own: in a div that holds only a heading,
    // the heading and not the div. The body is the last candidate, and also the answer when there
    // is no text at all.
    this.choose([...page.body.querySelectorAll(':not(style)'), page.body].find(hasText) ?? page.body);
    this.editorTargetElement?.focus();
  }

  private pressKey(event: KeyboardEvent): void {
    const name = keyName(event);
    if (name === 'Escape') this.stopEditor();
    if (name !== 'Ctrl+s') return;
    // Otherwise the browser would open its own dialog for saving the page.
    event.preventDefault();
    void this.editor.save();
  }

  /** Stores what the frame holds. All of an edit is one step. */
  private store(): void {
    const { selectedComponent: block, page, markupBefore } = this;
    // A block that is no longer on a page has no undo list, and then nothing is stored.
    const undo = block?.onPage?.undo;
    if (!undo || !page) return;
    // The cleaning works on a copy, because taking the attribute from the live element would end
    // the user's typing.
    const body = page.body.cloneNode(true) as HTMLElement;
    for (const element of body.querySelectorAll('[contenteditable]')) element.removeAttribute('contenteditable');
    // The browser leaves an empty one where somebody has typed.
    for (const element of body.querySelectorAll('[style=""]')) element.removeAttribute('style');
    const markup = markupShown(body);
    if (markup === markupBefore) return;
    // While the text is still the one that this session knows, the markup is saved by itself. If a
    // co-editor has changed it, the markup of the last store goes along as the base of this edit.
    // textBefore then stays behind on purpose, so later stores of the session hand over a base
    // too.
    const isAlone = block.text === this.textBefore;
    this.step.add(undo, () => block.saveHTML(markup, isAlone ? undefined : markupBefore));
    this.markupBefore = markup;
    if (isAlone) this.textBefore = block.text;
  }

  /**
   * The order matters: store() needs the block and its page, so it runs before both are let go.
   * The fields are cleared before showEditing(), whose redraw would otherwise still show the
   * toolbar. A second call finds no block and returns.
   */
  stopEditor(): void {
    const { selectedComponent: block } = this;
    if (!block) return;
    this.store();
    this.edit.abort();
    this.editorTargetElement?.removeAttribute('contenteditable');
    this.selectedComponent = null;
    this.editorTargetElement = null;
    this.showEditing(block, false);
    // The frame's document still has the outline style in its head, so its content is forgotten
    // before the block is drawn again.
    if (block.frame) forgetContent(block.frame);
    block.render();
    document.getElementById('qzclipboard')?.focus({ preventScroll: true });
  }

  /**
   * Character formats and plain links go through execCommand and act on the selection; size,
   * indent and alignment are styles of the whole target. Setting a style fires no input event, so
   * such a change is stored with the next store(), at the latest when the session stops.
   */
  richTextOperator(action: string, value = '', opensNewTab = false): void {
    const { page, editorTargetElement: target } = this;
    if (!page || !target) return;
    // Pressing a button of the toolbar may have taken the focus out of the frame.
    target.focus();
    // The sanitiser would remove a `font` element with its text.
    page.execCommand('styleWithCSS', false, String(action === 'forecolor'));
    if (['bold', 'italic', 'underline', 'forecolor'].includes(action)) page.execCommand(action, false, value);
    else if (action === 'createlink' && !opensNewTab) page.execCommand(action, false, value);
    else if (action === 'createlink') {
      // The createlink command cannot set a target, so the link is built here and put in as HTML.
      // outerHTML escapes address and text. Without selected text the address itself becomes the
      // text.
      const link = Object.assign(page.createElement('a'), {
        href: value,
        target: '_blank',
        textContent: String(page.getSelection()) || value,
      });
      page.execCommand('insertHTML', false, link.outerHTML);
    } else if (action === 'fontsize') target.style.fontSize = `${value}px`;
    else if (action === 'textindent') target.style.textIndent = '50px';
    else if (alignments[action]) target.style.textAlign = alignments[action];
  }

  /** Lets the user pick the picture of the target, or its background. */
  async loadAssets(assetEvent: 'image' | 'background'): Promise<void> {
    // Remembered before the wait, since the user may press another element while the panel is
    // open. Afterwards it must still be in the document and a session must be running.
    const target = this.editorTargetElement;
    const image = await (await this.editor.use('imageController'))?.pickInPanel(`Choose the ${assetEvent}`);
    if (!image || !target?.isConnected || !this.editing) return;
    if (assetEvent === 'background') this.backgroundSave(pictureAddress(image.id), target);
    else {
      // The browser prefers srcset to src and would go on showing the old picture.
      target.removeAttribute('srcset');
      target.setAttribute('src', pictureAddress(image.id));
    }
  }

  /** Sets the background picture of the target; without an address it has no background at all. */
  backgroundSave(address = '', target = this.editorTargetElement): void {
    // Removing the shorthand clears colour, position and the other parts as well, so a new picture
    // also replaces a background colour.
    target?.style.removeProperty('background');
    if (address) target?.style.setProperty('background-image', `url(${JSON.stringify(address)})`);
  }

  toolbar(): unknown {
    const target = this.editorTargetElement;
    if (!target) return nothing;
    // Computed values include what the element inherits. The size comes in pixels, as in '16px',
    // from which parseFloat takes 16 for the number box.
    const { color, fontSize } = getComputedStyle(target);
    const command = (label: string, name: IconName, action: string) => toolButton(label, name, () => this.richTextOperator(action));
    // Redraws after the change, because the toolbar shows the colour and size that it reads from
    // the target.
    const write = (action: string) => (value: unknown) => {
      this.richTextOperator(action, String(value));
      this.editor.redraw();
    };
    const background = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        { label: 'Choose an image', run: () => this.loadAssets('background') },
        { label: 'Remove background', run: () => this.backgroundSave() },
      ]);
    const split = html`<i class="qz-split"></i>`;
    const forText = () => [
      command('Bold', 'bold', 'bold'),
      command('Italic', 'italic', 'italic'),
      command('Underline', 'underline', 'underline'),
      colorButton('Text colour', { value: colord(color).toHex(), write: write('forecolor') }),
      numberBox('Font size', { value: Number.parseFloat(fontSize), write: write('fontsize') }, { icon: null, min: 1, unit: 'px' }),
      toolButton('Link', 'link', () => this.askLink()),
      split,
      command('Align left', 'align-left', 'justifyleft'),
      command('Centre', 'align-center', 'justifycenter'),
      command('Align right', 'align-right', 'justifyright'),
      command('Justify', 'align-justified', 'justifyfull'),
      command('Indent', 'indent-increase', 'textindent'),
      split,
    ];
    return html`<div class="qz-float block-toolbar" role="toolbar" aria-label="Edit content">
      ${target.localName === 'img' ? toolButton('Replace image', 'photo', () => this.loadAssets('image')) : forText()}
      ${toolButton('Background', 'background', background)}
      <button class="qz-btn is-main" @click=${() => this.stopEditor()}>Done</button>
    </div>`;
  }

  /**
   * Moves the editable mark to the pressed element and redraws, since the toolbar differs between
   * images and text.
   */
  private choose(pressed: Element): void {
    const { page, editorTargetElement: last } = this;
    // A press on a shape inside an svg counts for the element around the drawing.
    const element = (pressed.closest('svg')?.parentElement ?? pressed) as HTMLElement;
    // A press on a bold word in the chosen paragraph only places the caret there. Images are
    // inline by default too, but must stay choosable, as they have a toolbar of their own.
    const isWithinText = last?.contains(element) && getComputedStyle(element).display === 'inline' && element.localName !== 'img';
    if (!page?.body.contains(element) || element === last || isWithinText) return;
    last?.removeAttribute('contenteditable');
    element.contentEditable = 'true';
    this.editorTargetElement = element;
    this.editor.redraw();
  }

  private async askLink(): Promise<void> {
    // Filled by the fields while the dialog is open; opensNewTab starts as true to agree with the
    // ticked box.
    const link = { address: '', opensNewTab: true };
    const setAddress = (address: string) => Object.assign(link, { address });
    const isConfirmed = await openDialog<boolean>({
      title: 'Link',
      body: () =>
        html`<div class="qz-form">
          ${textField('Address', { value: link.address, write: setAddress }, { placeholder: 'https://' })}
          ${checkBox('Open in a new tab', { value: true, write: (opensNewTab) => Object.assign(link, { opensNewTab }) })}
        </div>`,
      footer: (dialog) => html`<button class="qz-btn is-main" @click=${() => dialog.close(true)}>Add link</button>`,
    });
    const address = link.address.trim();
    // Mail, telephone and in-page addresses are kept as typed, the others are normalised. If that
    // gives no URL, no link is made.
    const href = /^(mailto:|tel:|#)/.test(address) ? address : QZ_EmbedUtils.normalizeUrl(address).url?.href;
    if (isConfirmed && href) this.richTextOperator('createlink', href, link.opensNewTab);
  }

  /**
   * Switches the rest of the editor over: resize handles and shortcuts are off while the block is
   * edited, so that keys and drags belong to its text. Each call with true needs a later one with
   * false.
   */
  private showEditing(block: QZ_BYOC, isEdited: boolean): void {
    const { editor } = this;
    block.isEdited = isEdited;
    block.element.classList.toggle('is-edited', isEdited);
    editor.selectorResize.setVisible(!isEdited);
    if (isEdited) editor.disableShortcuts();
    else editor.enableShortcuts();
    editor.redraw();
  }
}

/**
 * The pointer outlines just the innermost element under it, because those around it contain a
 * hovered one. The second rule repeats the hover selector to outweigh the first; otherwise the
 * chosen element would turn dashed under the pointer.
 */
const marks = `body :hover:not(:has(:hover)) { outline: 1px dashed #8a8f99 }
  [contenteditable], body [contenteditable]:hover:not(:has(:hover)) { outline: 2px solid #5b8def; outline-offset: -1px; cursor: text }`;
