/*
 * Shows a block of source code with a title bar, and lets it be edited, formatted, copied,
 * exported and rewritten by a generated answer. The text and title are stored together as an
 * encoded document in `doctext`, while the language is a separate JSON string. For reading,
 * `CodeView` draws the coloured lines; while an editor is open, its element takes their place.
 * Each drawing first sees to the language and then tells an open editor about a changed look.
 */
import { html, nothing } from 'lit';
import { downloadWithNotice } from '#common/utils/download.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { alert } from '#common/widgets/questions.ts';
import { parsedJSON } from '#contract/plain-data.ts';
import {
  type CodeDocument,
  type CodeLanguage,
  codeChanges,
  findLanguage,
  longestCodeTitle,
  readCode,
  readLanguage,
} from '#contract/powerups/code.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { mayExport } from '#editor/model/may-export.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { closeToolbarOf } from '../../components/base/GeneratingToolbar.ts';
import { border, corners, inlineStyle, shadow, withProperties } from '../../components/base/kind.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { exportPDF } from '../writing/export-pdf.ts';
import type { SourceEditor, SourceEditorLook } from '../writing/SourceEditor.ts';
import { type Hears, type OpenSurface, Writable } from '../writing/Writable.ts';
import { CodeView } from './CodeView.ts';
import { canFormat } from './format.ts';

export { QZ_CodeBlock_IDQuickSettings, QZ_CodeBlock_IDSettings } from './panels.ts';

/**
 * The values a new block starts with. Keys after a spread win, so `fontType` holds even if
 * `powerUpFont` brings a font of its own. `language` holds the JSON text of a whole language
 * object, not just its id, and has to be written in that form.
 */
const code = {
  doctext: '',
  language: JSON.stringify(findLanguage('javascript')),
  codeTheme: 'default',
  ...shadow(),
  ...border({ borderColor: '#d9dedc' }),
  ...corners(),
  autoHeight: true,
  showTitleBar: true,
  showLineNumbers: true,
  lineWrap: false,
  ...powerUpFont(13),
  isGoogleFontUsed: true,
  fontType: 'JetBrains Mono',
  padding: 12,
  esize: { width: 520, height: 200 },
};

/**
 * The fields are unknown because a generated answer can hold anything; `sendGenText` checks or
 * converts them before they are stored.
 */
interface Generated {
  readonly generatedDoc?: unknown;
  readonly codeLanguage?: unknown;
  readonly codeTitle?: unknown;
}

/** Source code with a title, in the colours of its language. */
export class QZ_CodeBlock_ID extends withProperties(Writable<CodeDocument, typeof codeChanges>, code) {
  override readonly kindTitle = 'Code block';
  override readonly kindIcon = 'code';
  readonly mergedTexts = ['doctext'] as const;
  readonly STORE_EXPORT_DATA_PROP = 'doctext';
  readonly changes = codeChanges;
  readonly generating = { noun: 'code' };
  readonly writing = new FieldWriting(this);
  protected override readonly lowest = 80;
  private readonly view = new CodeView();
  /**
   * The look last noted by `bringLookUp`, as JSON, so that two looks can be compared as strings.
   */
  private shownLook = '';

  override get hasOwnColors(): boolean {
    return this.codeTheme !== 'default';
  }

  protected read(value: unknown): CodeDocument {
    return readCode(value);
  }

  /**
   * The stored text of the first block. Copying, downloading, formatting and the PDF use `latest`
   * instead.
   */
  get source(): string {
    return this.document?.blocks[0].content ?? '';
  }

  /**
   * Replaces the text and keeps the title. Both lie in the same encoded document, so writing the
   * text alone would drop the title; without a document the title becomes `Code`.
   */
  set source(text: string) {
    const { title = 'Code' } = this.document ?? {};
    this.doctext = encodeDocument({ blocks: [{ type: 'codemirror', content: text }], title } satisfies CodeDocument);
  }

  get codeLanguage(): CodeLanguage {
    return readLanguage(this.language);
  }

  /**
   * Only a missing title falls back to the kind's own; an empty one is kept as it is.
   */
  override getLayerLabel(): string {
    return this.document?.title ?? this.kindTitle;
  }

  protected content(document: CodeDocument): unknown {
    const [{ content }] = document.blocks;
    // Must run before the look is compared and the lines are drawn, since both read what the view
    // holds for the current language. A language that is already loaded thus shows its colours in
    // this same drawing.
    this.loadLanguage();
    this.bringLookUp();
    const style = inlineStyle(border.css(this), corners.css(this), shadow.css(this));
    return html`<div class="written-sheet code-block" data-code-theme=${this.codeTheme} style=${style}>
      <div class="written-body">
        ${this.showTitleBar ? this.titleBar(document) : nothing}
        <div class="code-body" style=${inlineStyle({ padding: `${this.padding}px` })}>${this.surface?.element ?? this.view.draw(content, { hasNumbers: this.showLineNumbers, wraps: this.lineWrap })}</div>
      </div>
    </div>`;
  }

  private titleBar({ title }: CodeDocument): unknown {
    const write = (text: string) => this.change('settitle', { title: text });
    return html`<header class="code-head">
      ${this.writing.title('title', { label: 'Title', text: title, write, whenEmpty: 'Code', longest: longestCodeTitle }, title, 2)}
      <small class="qz-grow">${this.codeLanguage.name}</small>
      ${toolButton('Download Code', 'download', () => this.downloadCode())}${toolButton('Copy Code', 'copy', () => void this.copyCode())}
    </header>`;
  }

  /**
   * Drawing starts the load, and the finished load draws again. This does not go round in circles,
   * because `load` returns nothing once the view has taken on the language.
   */
  private loadLanguage(): void {
    const loading = this.view.load(this.codeLanguage);
    const show = () => {
      this.redraw();
      this.redrawNow();
    };
    if (loading) this.wait(loading.then(show));
  }

  private get editorLook(): SourceEditorLook {
    const { showLineNumbers: hasLineNumbers, lineWrap: wraps } = this;
    return { hasLineNumbers, wraps, language: this.view.support };
  }

  /** The open editor takes over what the user chooses for it. */
  private bringLookUp(): void {
    const { showLineNumbers, lineWrap, language, view } = this;
    const shown = JSON.stringify([showLineNumbers, lineWrap, language, view.support !== undefined]);
    // Drawing has many causes, and the editor is told only when one of these values differs from
    // the last time.
    if (shown === this.shownLook) return;
    // Noted even when no editor is open, as one that opens later gets the current look from
    // `openSurface`.
    this.shownLook = shown;
    const { surface } = this;
    // Waits until the running drawing is done, so the editor is not changed in the middle of it.
    // The look is read at that later moment.
    if (surface) queueMicrotask(() => (surface as SourceEditor).show(this.editorLook));
  }

  /**
   * The editor module is fetched only when someone starts to write. The text and the look are read
   * after that wait, so changes made meanwhile are included.
   */
  protected async openSurface(hears: Hears): Promise<OpenSurface> {
    const { SourceEditor } = await import('../writing/SourceEditor.ts');
    return new SourceEditor(this.source, 'Code', this.editorLook, hears);
  }

  /** People who may only look can do this too, as far as the owner lets anything be exported. */
  downloadCode(): void {
    if (!mayExport(this.editor.projectObj)) return;
    // A title `Sort` in a language with the ending `js` is proposed as `Sort.js`.
    const name = sanitizeFilename(`${this.document?.title ?? 'Code'}.${this.codeLanguage.ext}`, 'Code.txt');
    downloadWithNotice(new Blob([this.latest], { type: 'text/plain' }), name, (name) => `Code downloaded as ${name}`);
  }

  copyCode(): Promise<void> {
    return copyText(this.latest, 'Code copied to clipboard!');
  }

  get exports(): Record<string, () => void> {
    return { PDF: () => void this.exportPDF(), 'Code file': () => this.downloadCode() };
  }

  private async exportPDF(): Promise<void> {
    const { title = 'Code' } = this.document ?? {};
    const { latest } = this;
    // Text of nothing but blanks and line breaks counts as empty too.
    if (!latest.trim()) return alert('No content to export');
    // Title and code are encoded so that a `<b>` in the source is printed as those three
    // characters and not taken as markup.
    const markup = `<h2>${htmlEncode(title)}</h2><pre><code>${htmlEncode(latest)}</code></pre>`;
    return exportPDF(markup, sanitizeFilename(`${title}.pdf`, 'Code.pdf'));
  }

  get canFormat(): boolean {
    return canFormat(this.codeLanguage);
  }

  /**
   * Works on a copy of the text while the user can go on writing, and stores the result only if
   * the text is still the same afterwards. Formatting that alters nothing makes no change.
   */
  async formatCode(): Promise<void> {
    const { formatCode } = await import('./format.ts');
    const { latest: source } = this;
    const text = await formatCode(source, this.codeLanguage);
    // What has been written meanwhile would be lost.
    if (text === source || this.latest !== source) return;
    // An open editor holds the text itself, so the result goes through it; otherwise it is stored
    // as a change of the document.
    if (this.surface) (this.surface as SourceEditor).replace(text);
    else this.change('setcode', { text });
  }

  override get generatedContent() {
    return { title: this.document?.title, language: this.codeLanguage.name, code: this.source };
  }

  /** The language and the title lie in the answer itself where another program has written the code. */
  override sendGenText(answer: Generated & { data?: Generated }): void {
    // Fields in `data` win over those of the same name in the answer itself, and a missing `data`
    // adds nothing. With `codeTitle` A outside and B inside, the title is B.
    const { generatedDoc, codeLanguage, codeTitle } = { ...answer, ...answer.data };
    closeToolbarOf(this);
    // The toolbar is closed by now, so an answer without text, or one for a read-only block, ends
    // the generating but leaves the code alone.
    if (typeof generatedDoc !== 'string' || this.isReadonly) return;
    const document = readCode({ blocks: [{ content: generatedDoc }], title: codeTitle ?? 'Code' });
    // Text and language change within one edit, since the new code belongs with the new language.
    QZ_ChangeManager.edit([this], () => {
      this.doctext = encodeDocument(document);
      this.language = JSON.stringify(findLanguage(codeLanguage));
    });
  }

  override getModifyPrompt(prompt: string): string {
    // `Object` turns null or undefined into an empty object, so taking `ext` from an unreadable
    // language does not throw; the hint is then left out.
    const { ext }: { ext?: unknown } = Object(parsedJSON(this.language));
    const hint = ext ? ` The current language (file extension) is '${ext}'; keep this language unless the prompt asks to change it.` : '';
    return `Modify this current source code with this prompt: '${prompt}'.${hint} Here is the existing code: '${this.quoted}'. Return the complete modified code.`;
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    // A blank prompt leaves this empty, so the request does not mention a prompt at all.
    const own = prompt.trim() && ` use this prompt while converting: '${prompt}' `;
    return `Convert it to ${toCompName} ${own} from this existing source code (extract the meaning and structure from this): '${this.quoted}' `;
  }
}
