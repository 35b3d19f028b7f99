/*
 * Shows, edits and exports a rich text whose stored form is the string `doctext`. Reading goes
 * from the document through `ops` to a tree, which `ShownText` displays at rest; while somebody
 * writes, the element of the open `RichView` stands in its place. `inserting` and `rewriting` act
 * on that view, and fall back on `change` in some cases where it is not open. Answers of the AI
 * are turned into operations and also enter through `change`, either in place of the text or added
 * to it.
 */
import { cutText } from '#contract/cut-text.ts';
import type { WrittenTogether } from '../../model/sharing/merge.ts';
import './document.css';
import { html } from 'lit';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { mergeOps } from '#common/utils/merge-ops.ts';
import { type DocumentForm, plainJSON } from '#contract/powerups/document.ts';
import { type Op, opsOf, withOps } from '#contract/powerups/rich-text.ts';
import { readWritten, type WrittenDocument, writtenDocumentChanges } from '#contract/powerups/written-document.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { Texts } from '#editor/generating/changing.ts';
import { closeToolbarOf, convertPrompt } from '../../components/base/GeneratingToolbar.ts';
import { border, corners, fill, inlineStyle, shadow, withProperties } from '../../components/base/kind.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { exportPDF } from '../writing/export-pdf.ts';
import { openDesignLink } from '../writing/rich-text/design-links.ts';
import { ShownText } from '../writing/rich-text/ShownText.ts';
import { type Hears, type OpenSurface, Writable } from '../writing/Writable.ts';
import { opsOfTree, plainDocumentText, treeOf } from './additions.ts';
import { contentsButton } from './contents-button.ts';
import { DocumentRewriting } from './DocumentRewriting.ts';
import { Inserting } from './Inserting.ts';
import { looks } from './looks.ts';
import type { RichView } from './RichView.ts';
import { readDocumentAnswer } from './read-document-answer.ts';
import { cleanSource, readDocumentSource, writeSource } from './source.ts';
import { toMarkdown, withLooks, withObjects } from './to-markdown.ts';

export { QZ_Document_IDQuickSettings, QZ_Document_IDSettings } from './panels.ts';

const { isGoogleFontUsed, fontType } = powerUpFont();

const written = {
  isGoogleFontUsed,
  fontType,
  fontColor: '#333333',
  doctext: '',
  ...fill(),
  backgroundTheme: 'none',
  ...shadow(),
  ...border({ borderColor: '#d9dedc' }),
  ...corners(),
  autoHeight: true,
  padding: 24,
  esize: { width: 600, height: 240 },
};

/** An answer of the AI: markdown or HTML. */
interface Generated {
  readonly generatedDoc?: unknown;
  readonly replace?: boolean;
  /**
   * An answer may be wrapped once more; `sendGenText` lets the inner fields win.
   */
  readonly data?: Generated;
}

/** Rich text with tables, callouts and live blocks. */
export class QZ_Document_ID
  extends withProperties(Writable<WrittenDocument, typeof writtenDocumentChanges>, written)
  implements WrittenTogether
{
  override readonly kindTitle = 'Document';
  override readonly kindIcon = 'file-text';
  readonly mergedTexts = ['doctext'] as const;
  readonly richText = 'doctext';
  readonly STORE_EXPORT_DATA_PROP = 'doctext';
  readonly changes = writtenDocumentChanges;
  protected override readonly form: DocumentForm = plainJSON;
  readonly generating = { noun: 'document' };
  /** The first heading of what the AI has written. */
  tempTitle = '';
  readonly inserting = new Inserting(this);
  /**
   * The callback runs when a rewrite begins and when it ends, so the toolbar can show whether one
   * is under way.
   */
  readonly rewriting = new DocumentRewriting(this, () => this.updateToolbar());
  private readonly shown = new ShownText(looks);
  /**
   * The operations of the document that was read last, for `ops`.
   */
  private known: { readonly document: WrittenDocument | undefined; readonly ops: readonly Op[] } = { document: undefined, ops: [] };
  /**
   * The `doctext` that `shown` displays at present; undefined until something has been shown.
   */
  private shownText: string | undefined;

  /** Its links lead to the other pages of the project. */
  override get editor(): EditorController {
    return super.editor as EditorController;
  }

  protected read(value: unknown): WrittenDocument {
    return readWritten(value);
  }

  get ops(): readonly Op[] {
    const { document } = this;
    // The operations are read again only when `document` is another object, so changing a document
    // in place would leave them stale. The `?.` covers a call from a base constructor, when the
    // fields of this class are not set yet.
    if (this.known?.document !== document) this.known = { document, ops: document ? opsOf(document) : [] };
    return this.known.ops;
  }

  /** The JSON text of the operations. */
  get source(): string {
    return writeSource(this.ops);
  }

  set source(text: string) {
    this.doctext = JSON.stringify(withOps(this.document ?? {}, readDocumentSource(text)));
  }

  mergeSource(base: string, mine: string, theirs: string, yields = false): string {
    // If the other side has changed nothing, the own text is returned as it is, without being read
    // and written again.
    if (theirs === base) return mine;
    // All three texts become operations, in the order that `mergeOps` is given them: the common
    // base, the own version, the other one.
    const [old, own, other] = [base, mine, theirs].map(readDocumentSource) as [Op[], Op[], Op[]];
    return writeSource(mergeOps(old, own, other, yields));
  }

  readonly cleanSource = cleanSource;

  get view(): RichView | undefined {
    return this.surface as RichView | undefined;
  }

  protected content(): unknown {
    const style = inlineStyle(fill.css(this), border.css(this), corners.css(this), shadow.css(this), { color: this.fontColor });
    // The surface's own element is used while one is open; only without it is the resting text
    // drawn. The button for the contents appears for readers alone, and not in a picture of the
    // document.
    return html`<div class="written-sheet ${this.isPicture ? 'is-picture' : ''} ${this.isFitted ? 'is-fitted' : ''}" data-ground=${this.backgroundTheme} style=${style} @click=${this.press}
      @framesized=${() => this.redraw()}>
      <div class="written-body" style=${inlineStyle({ padding: `${this.padding}px` })}>${this.surface?.element ?? this.atRest()}</div>
    </div>${this.isReadonly && !this.isPicture && this.hasContents ? html`<div class="written-contents">${contentsButton(this)}</div>` : ''}`;
  }

  protected async openSurface(hears: Hears): Promise<OpenSurface> {
    // Loaded only when a surface is opened; `RichView` itself is imported above merely as a type.
    const { openRichView } = await import('./open-view.ts');
    return openRichView(this, hears);
  }

  protected override insertFile(file: QZ_Image): void {
    this.inserting.file(file);
  }

  protected override get caretPlace(): number | null {
    return this.view?.editor.state.selection.head ?? null;
  }

  protected override openLink(address: string): void {
    // The first character decides: "#abc" scrolls to the heading with the id "abc", and a bare "#"
    // leaves an empty id, which means the top. What fits none of these cases is left to the base
    // class.
    if (address.startsWith('#')) this.goToHeading(address.slice(1));
    else if (address.startsWith('@')) void openDesignLink(this.editor, address);
    else if (/^mailto:/i.test(address)) void qz_main.openURL?.(address, true);
    else super.openLink(address);
  }

  private get hasContents(): boolean {
    // Headings of level 1 alone do not count, nor do those without a level.
    return treeOf(this.ops).content?.some(({ type, attrs }) => type === 'heading' && attrs?.level > 1) === true;
  }

  /** Scrolls to a heading; without an id, to the top. */
  goToHeading(id?: string): void {
    // Escaped, because a quotation mark in an id would break the selector. An id that no heading
    // has scrolls nowhere.
    const heading = id ? this.ground.querySelector(`[data-id="${CSS.escape(id)}"]`) : this.ground.querySelector('.written-text');
    heading?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  }

  get exports(): Record<string, () => void> {
    return { PDF: () => void this.exportDocument() };
  }

  async exportDocument(): Promise<void> {
    // A separate `ShownText` is filled from `latest`, as the shared one is brought up to date only
    // at rest and may lag behind while somebody writes.
    const sheet = new ShownText(looks).show(treeOf(readDocumentSource(this.latest)));
    await exportPDF(sheet.innerHTML, sanitizeFilename(`${this.firstLine}.pdf`, 'Document.pdf'), true);
  }

  private get firstLine(): string {
    // Blank lines at the start are trimmed away first. A document without text gives an empty
    // string, for which the layer label falls back to the kind's title.
    return cutText(plainDocumentText(this.ops).trim().split('\n')[0] ?? '', 80);
  }

  override getLayerLabel(): string {
    return this.firstLine || this.kindTitle;
  }

  override get generatedContent(): string {
    return toMarkdown(this.ops);
  }

  /** The answer lies at the top where another program has written it. */
  override sendGenText(answer: Generated | string, replaces = false, changed?: Texts): void {
    // A bare string counts as the text itself. From `{ replace: true, data: { generatedDoc: '#
    // Plan' } }` both the flag and the text arrive in `given`.
    const given = typeof answer === 'string' ? { generatedDoc: answer } : { ...answer, ...answer.data };
    closeToolbarOf(this);
    const text = given.generatedDoc;
    // An answer without text changes nothing, though the toolbar has been closed by then.
    if (typeof text !== 'string') return;
    this.tempTitle = titleIn(text);
    // `before` comes from the text in `changed` if there is one, else from the present document.
    // The answer is then matched against it for its objects and, with `changed`, for its looks.
    const before = opsOf(this.readText(changed?.get('doctext') ?? this.doctext) ?? {});
    const answered = withObjects(readDocumentAnswer(text), before);
    // `treeOf` gives the headings their ids.
    const ops = opsOfTree(treeOf(changed ? withLooks(answered, before, readDocumentAnswer) : answered));
    this.change(replaces || given.replace ? 'settext' : 'addtext', { ops });
  }

  override getModifyPrompt(prompt: string): string {
    return `Modify this current document with this prompt: '${prompt}'. Here is the existing document as markdown: '${this.generatedContent}'. Return valid markdown.`;
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'document', this.doctext);
  }

  private atRest(): unknown {
    const { ops, doctext, shown } = this;
    // Blank means only white space, or no operations at all. An inserted object is no string, so a
    // document with just a picture is not blank.
    const isBlank = ops.every(({ insert }) => typeof insert === 'string' && !insert.trim());
    if (isBlank) return html`<p class="written-text written-start">${this.isReadonly ? '' : startHint}</p>`;
    // The tree is built and shown again only if the text differs from the last one; otherwise a
    // redraw reuses the same element.
    if (this.shownText !== doctext) shown.show(treeOf(ops));
    this.shownText = doctext;
    return shown.element;
  }
}

const startHint = 'Write here, or type / for headings, tables and more';

/** The first heading of a text in markdown or HTML. */
export function titleIn(text: string): string {
  // A markdown heading is looked for first, and HTML only if there is none, so the former wins
  // even when it stands further down. The blank after the signs must be on the same line.
  const found = /^ {0,3}#{1,6}[^\S\n]+(.+)$/m.exec(text) ?? /<h[1-6][^>]*>([\s\S]*?)<\/h[1-6]>/i.exec(text);
  // Tags and markdown signs are taken out: both "## **Plan**" and "<h2><b>Plan</b></h2>" give
  // "Plan". Without a heading the title is empty.
  return (found?.[1] ?? '').replace(/<[^>]*>|[*_`#]/g, '').trim();
}
