/*
 * Holds a markdown document as one string, shows it as rendered HTML at rest, and swaps in a
 * writing surface while someone edits it. The field `wysiwygMode` decides which of two surfaces
 * opens: the one that looks like the result or the one that shows the source. Media from the
 * library or from a file goes through `insertFile` and `sendImage` to `insertMediaToMarkdown`,
 * which writes to the open surface or, without one, to the stored document. Generated answers
 * replace the whole text, and exports convert it on the way out.
 */
import { html } from 'lit';
import { lastingAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { sanitisedNodes } from '#common/utils/sanitise.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Answered } from '#contract/ai/answers.ts';
import { type DocumentForm, plainTextForm, type TextDocument } from '#contract/powerups/document.ts';
import { markdownChanges, mediaLine, readMarkdown } from '#contract/powerups/markdown.ts';
import { closeToolbarOf } from '../../components/base/GeneratingToolbar.ts';
import { border, corners, fill, inlineStyle, shadow, withProperties } from '../../components/base/kind.ts';
import type { WrittenTogether } from '../../model/sharing/merge.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { downloadText } from '../base/PowerUpToolbar.ts';
import { exportPDF } from '../writing/export-pdf.ts';
import { type Hears, type OpenSurface, Writable } from '../writing/Writable.ts';
import { convertMarkdownToPlainText } from './plain-text.ts';
import { markdownToHTML } from './to-html.ts';

export { QZ_Markdown2_IDQuickSettings, QZ_Markdown2_IDSettings } from './panels.ts';

const { isGoogleFontUsed, fontType } = powerUpFont();

/**
 * The spread helpers and the plain values share one object, so where a key comes twice the later
 * one wins. `content` reads these values back from the element when it builds its styles.
 */
const markdown = {
  isGoogleFontUsed,
  fontType,
  fontColor: '#333333',
  markdowntext: '',
  ...fill(),
  ...shadow(),
  ...border({ borderColor: '#d9dedc' }),
  ...corners(),
  autoHeight: true,
  padding: 24,
  esize: { width: 560, height: 240 },
};

/** The AI names the pictures that it has drawn by their ids. */
const drawnPicture = /(!\[[^\]]*\]\()([\w-]{36})(?=\))/g;

/** A document that is written as it looks, or as its source. */
export class QZ_Markdown2_ID extends withProperties(Writable<TextDocument, typeof markdownChanges>, markdown) implements WrittenTogether {
  override readonly kindTitle = 'Markdown document';
  override readonly kindIcon = 'markdown';
  readonly mergedTexts = ['markdowntext'] as const;
  readonly writtenText = 'markdowntext';
  readonly STORE_EXPORT_DATA_PROP = 'markdowntext';
  readonly changes = markdownChanges;
  protected override readonly form: DocumentForm = plainTextForm;
  readonly generating = { noun: 'markdown' };
  /**
   * The library picker offers these kinds, and `sendImage` accepts the same three. A kind added
   * here alone would be offered and then refused there.
   */
  protected override readonly shownFiles = ['image', 'video', 'audio'] as const;
  /** The view that this window shows while one writes. */
  wysiwygMode = true;
  /**
   * The last rendering at rest, with the text that it was made from. The empty text at the start
   * has no element, which does no harm, because `atRest` answers blank texts before it looks here.
   */
  private drawn: { readonly text: string; readonly element?: HTMLElement } = { text: '' };

  protected read(value: unknown): TextDocument {
    return readMarkdown(value);
  }

  get source(): string {
    return this.markdowntext;
  }

  set source(text: string) {
    this.markdowntext = text;
  }

  /** Its first heading. */
  override getDisplayTitle(): string {
    // With the `m` flag the pattern finds the first line that starts with one to six number signs
    // and a space, so `## Plan` gives `Plan`. Without such a line the title is empty.
    return convertMarkdownToPlainText(/^#{1,6} .*/m.exec(this.source)?.[0] ?? '');
  }

  protected content({ text }: TextDocument): unknown {
    const style = inlineStyle(fill.css(this), border.css(this), corners.css(this), shadow.css(this), { color: this.fontColor });
    // An open surface brings its own element, which takes the place of the rendering, so the two
    // never show together.
    return html`<div class="written-sheet" style=${style} @click=${this.press}>
      <div class="written-body" style=${inlineStyle({ padding: `${this.padding}px` })}>${this.surface?.element ?? this.atRest(text)}</div>
    </div>`;
  }

  protected async openSurface(hears: Hears): Promise<OpenSurface> {
    if (this.wysiwygMode) {
      // Each view is imported only when it is opened, so a page that is merely read does not load
      // the editors.
      const { WrittenView } = await import('./WrittenView.ts');
      return new WrittenView(this.source, { ...hears, addMedia: () => void this.openMediaLibrary() });
    }
    // Inside this method `markdown` is the language function of CodeMirror and hides the constant
    // of the same name that holds the defaults.
    const [{ SourceEditor }, { markdown }] = await Promise.all([import('../writing/SourceEditor.ts'), import('@codemirror/lang-markdown')]);
    return new SourceEditor(this.source, 'Markdown', { language: markdown(), wraps: true }, hears);
  }

  override stopInteract(): void {
    super.stopInteract();
    // The choice of the source view lasts for one spell of writing; the next one starts in the
    // view that looks like the result.
    this.wysiwygMode = true;
  }

  override handOver() {
    // A fresh element starts with `wysiwygMode` true, so the mode has to travel along, or someone
    // writing in the source would land in the other view.
    return { ...super.handOver(), wysiwygMode: this.wysiwygMode };
  }

  override continueWriting(handedOver: ReturnType<this['handOver']>): void {
    // This comes before the call to super because `openSurface` reads the mode when it chooses a
    // view.
    this.wysiwygMode = handedOver.wysiwygMode;
    super.continueWriting(handedOver);
  }

  /** Shows the other of its two views, and goes on with the writing there. */
  toggleWysiwygMode(): void {
    // The flag turns first, since `openSurface` reads it. An element already in use opens its
    // writing again, and one at rest is entered.
    this.wysiwygMode = !this.wysiwygMode;
    if (this.presence.isInUse) void this.write();
    else this.presence.enter();
  }

  /** Puts a file of the library where the user writes. */
  async openMediaLibrary(): Promise<void> {
    const library = await this.editor.use('imageController');
    // Without a controller, or when nothing is picked, `file` is undefined and the text stays as
    // it is.
    const file = await library?.pick('Choose a picture, a video or a sound', ...this.shownFiles);
    if (file) this.insertFile(file);
  }

  protected override insertFile({ id, type }: QZ_Image): void {
    this.sendImage(lastingAddress(id), type || 'image');
  }

  sendImage(address: string, type?: string): void {
    // A missing type and `svg` both count as a picture; a type such as `pdf` matches none of the
    // three kinds and leads to the message.
    const kind = type === 'svg' || !type ? 'image' : type;
    if (kind === 'image' || kind === 'video' || kind === 'audio') this.insertMediaToMarkdown(mediaLine(kind, address));
    else void alert('Invalid file type. Please select an image, video, or audio file.');
  }

  /** Inserts a picture or video at the caret, or else at the end. */
  insertMediaToMarkdown(markdown: string): void {
    // Without a surface the change goes to the stored document. The source view gets line breaks
    // around the media, so that it stands on a line of its own, while the written view splits its
    // rows itself in `insert`.
    if (!this.surface) this.change('addmedia', { markdown });
    else this.surface.insert(this.wysiwygMode ? markdown : `\n${markdown}\n`);
  }

  async openMarkdownHelpDialog(): Promise<void> {
    const { openHelp } = await import('./help.ts');
    await openHelp(this.wysiwygMode);
  }

  get exports(): Record<string, () => void> {
    return {
      PDF: () => void this.exportMarkdown('pdf'),
      Markdown: () => void this.exportMarkdown('md'),
      'Plain text': () => void this.exportMarkdown('txt'),
    };
  }

  async exportMarkdown(format: 'pdf' | 'md' | 'txt'): Promise<void> {
    const { latest: source } = this;
    // A text of nothing but spaces and line breaks counts as empty, and no file is made for it.
    if (!source.trim()) await alert('No content to export');
    else if (format === 'md') downloadText(source, 'markdown-export.md');
    else if (format === 'txt') downloadText(convertMarkdownToPlainText(source), 'markdown-export.txt');
    else await exportPDF(markdownToHTML(source), 'markdown-export.pdf');
  }

  override get generatedContent(): string {
    return this.source;
  }

  override sendGenText(answer: Answered): void {
    const text = answer.data?.generatedDoc;
    closeToolbarOf(this);
    // The pattern takes `![alt](` and an id of exactly 36 word characters or hyphens, and leaves
    // the closing bracket in place. An ordinary address holds a colon or slashes, so it does not
    // match and stays. An answer without a text closes the toolbar but changes nothing.
    if (typeof text === 'string') this.storeDocument({ text: text.replace(drawnPicture, (_, start, id) => start + lastingAddress(id)) });
  }

  override getModifyPrompt(prompt: string): string {
    return `Modify this current markdown document with this prompt: '${prompt}'. Here is the existing markdown content: '${this.quoted}'. Return valid markdown.`;
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    // A blank prompt makes `own` an empty string, so the request then carries no clause about it.
    const own = prompt.trim() && ` use this prompt while converting: '${prompt}' `;
    return `Convert it to ${toCompName} ${own} from this existing markdown content (extract the text and structure from this): '${this.quoted}' `;
  }

  private atRest(text: string): unknown {
    if (!text.trim())
      return html`<p class="written-text written-start">${this.isReadonly ? '' : 'Write here, or type / for headings, lists and more'}</p>`;
    // Returning the same element for the same text lets lit leave it where it stands, so an
    // unrelated redraw neither parses the text again nor reloads its pictures.
    if (text === this.drawn.text) return this.drawn.element;
    const element = Object.assign(document.createElement('div'), { className: 'written-text', dir: 'auto' });
    // Markdown may carry HTML of its own, so the result passes through the sanitiser before it
    // joins the page.
    element.append(sanitisedNodes(markdownToHTML(text)));
    this.drawn = { text, element };
    return element;
  }
}
