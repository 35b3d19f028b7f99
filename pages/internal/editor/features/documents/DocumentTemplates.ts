/*
 * Offers documents to start from in a dialog: stored templates, and one that the AI writes on
 * request. Either kind becomes a tree in the schema of the text editor, and from that tree both
 * the preview and the final content are made. Trees and problems are kept by template id, and the
 * dialog draws whichever belongs to `currentId`. Work that finishes late therefore stores its
 * result under its own id and asks for a redraw, without disturbing what the user has chosen
 * meanwhile.
 */
import { DOMSerializer, DOMParser as ModelParser } from '@tiptap/pm/model';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_ProjectManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_DocDataTemplate } from '#common/records/documents.ts';
import { AI_PROMPT_MAXLEN, offersAI, requireAI } from '#common/utils/ai.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { searchField, textField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { alert, askText, confirm } from '#common/widgets/questions.ts';
import type { TemplateRecord } from '#contract/records/DocumentRecord.ts';
import { matchesSearch } from '#contract/search.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import { toTree } from '../../powerups/writing/rich-text/ops.ts';
import type { DocsState } from './DocsState.ts';
import { compress, readRichText } from './stored-form.ts';

/**
 * `tree` is what goes into the document and `preview` is the node drawn from it. The node is kept
 * and shown again when the user returns to the template.
 */
interface Content {
  readonly tree: ReturnType<typeof toTree>;
  readonly preview: Node;
}

/** The id of the document that the AI has written. */
const written = 'written';

/** Documents to start from. A preview is drawn from what the template would put into the document, never from its stored markup. */
export class DocumentTemplates {
  /**
   * Undefined until the list has been fetched, and again after a template is saved, so that the
   * next `show` fetches a list with the new one in it.
   */
  private templateCollection: TemplateRecord[] | undefined;
  private readonly contents = new Map<string, Content>();
  /**
   * Empty while the first template is wanted but the list is not there yet.
   */
  private currentId = '';
  private search = '';
  /** Why there is none, by the id of a template. */
  private readonly problems = new Map<string, string>();
  /** What the AI was last asked for. */
  private prompt = '';
  /**
   * Set by `body` whenever the dialog draws itself, so it is undefined between `open` and the
   * first drawing.
   */
  private dialog: Dialog<void> | undefined;

  constructor(private readonly docs: DocsState) {}

  get isOffered(): boolean {
    return QZ_UserSession.isSignedIn() && !qz_main.OFFLINE;
  }

  /**
   * Settles when the dialog closes, not when it appears. `openAIPromptHandler` relies on this to
   * stop its request.
   */
  async open(id?: string): Promise<void> {
    // A dialog that has ended would take the place of the new one when it draws itself once more.
    this.search = '';
    this.dialog = undefined;
    // Runs up to its first wait before the dialog is made, so `currentId` is already right at the
    // first drawing.
    void this.show(id);
    await openDialog({
      title: 'Templates',
      width: 820,
      body: (dialog) => this.body(dialog),
      footer: (dialog) =>
        html`${offersAI() ? html`<button class="qz-btn is-large doc-fill" id="qzDocFillAIBtn" @click=${() => this.openAIPromptHandler()}>${icon('sparkles')} Write with AI</button>` : nothing}
          <button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
          <button class="qz-btn is-main is-large" ?disabled=${!this.contents.has(this.currentId)} @click=${() => this.useTemplateHandler()}>Use template</button>`,
    });
  }

  askForNew(): Promise<unknown> {
    // The fields write straight into this object, which outlives each redraw of the dialog.
    const typed = { title: '', tags: '' };
    const field = (label: string, name: keyof typeof typed) =>
      textField(label, { value: typed[name], write: (text) => Object.assign(typed, { [name]: text }) });
    const save = async (dialog: Dialog<void>) => {
      if (!typed.title.trim()) return alert('Template name cannot be empty');
      // Closes only on success. After a failure the dialog stays open with what was typed, and the
      // problem is told.
      await this.submitNewDocTemplate(typed.title.trim(), typed.tags.trim()).then(() => dialog.close(), tellProblem);
    };
    return openDialog<void>({
      title: 'Save as template',
      width: 400,
      body: () => html`<div class="qz-form">${field('Name', 'title')}${field('Tags', 'tags')}</div>`,
      footer: (dialog) =>
        html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
          <button class="qz-btn is-main is-large" @click=${() => save(dialog)}>Save</button>`,
    });
  }

  private async submitNewDocTemplate(title: string, tags: string): Promise<void> {
    const user = QZ_UserSession.getUser();
    const made = { id: guidGenerator(), creator: user.username, clientid: this.docs.editor.projectObj?.company, title, tags };
    // The text travels in compressed form alone, and `data` is left empty.
    const content = { data: '', compressedData: await compress(this.docs.document.data) };
    await QZ_ProjectManager.saveDocTemplate(user, Object.assign(new QZ_DocDataTemplate(), made, content));
    this.templateCollection = undefined;
    display_ActionIndicator('The template is saved');
  }

  /** Has a document written, which then stands among the templates. */
  private async openAIPromptHandler(): Promise<void> {
    const source = aiSource();
    if (!source || !requireAI()) return;
    if (source.aiCredits && source.aiCredits.availableCredits <= 0) return alert('You have exhausted your AI text credits for this month');
    // Remembered so that a cancelled prompt leads back to the template that was shown before.
    const before = this.currentId;
    this.dialog?.close();
    const label = 'Enter prompt: (example: Design brief, Meeting outline)';
    const prompt = await askText('Write with AI', { label, value: this.prompt, action: 'Write', longest: AI_PROMPT_MAXLEN });
    if (!prompt) return this.open(before);
    this.prompt = prompt;
    // The earlier result has to go first: with it the preview would show the old text under the
    // new prompt, and 'Use template' would be enabled while the AI is still writing.
    this.contents.delete(written);
    const job = new AbortController();
    // Closing the dialog aborts the request. The dialog is opened before the request is sent, so
    // the skeleton shows while the AI writes.
    void this.open(written).then(() => job.abort());
    try {
      const { data } = await source.aiToolSync({ prompt, templategen: true }, 'gendoc', job.signal);
      this.contents.set(written, this.read(String(data?.generatedDoc)));
    } catch (error) {
      // An abort comes from the user closing the dialog and is no problem to report.
      if (!job.signal.aborted) this.problems.set(written, problemText(error));
    }
    this.dialog?.redraw();
  }

  /** Shows a template; without an id, the first. The list and each template are fetched once. */
  private async show(id = ''): Promise<void> {
    this.currentId = id;
    // Choosing a template again is also the way to retry it, so the old problem is dropped.
    this.problems.delete(id);
    this.dialog?.redraw();
    let asked = id;
    try {
      // A failed fetch leaves the list undefined, and the next call asks again.
      this.templateCollection ??= await QZ_ProjectManager.listAllDocTemplates();
      // An id that the list lacks falls back to the first template. The written document is not in
      // the list and has nothing to fetch.
      const template = id === written ? undefined : (this.templateCollection.find((each) => each.id === id) ?? this.templateCollection[0]);
      asked = template?.id ?? id;
      // With an empty id and a list of 'a' and 'b', `asked` becomes 'a' and is selected. If the
      // user has picked 'b' while the list was loading, `currentId` no longer equals the empty id
      // and the choice stands.
      if (this.currentId === id) this.currentId = asked;
      this.dialog?.redraw();
      if (template && !this.contents.has(asked)) this.contents.set(asked, await this.fetch(template));
    } catch (error) {
      // Before the list arrives `asked` is still the id that was passed in, so a failed list shows
      // up under the entry that the user is looking at.
      this.problems.set(asked, problemText(error));
    }
    this.dialog?.redraw();
  }

  private async fetch(template: TemplateRecord): Promise<Content> {
    return this.draw(toTree(readRichText((await QZ_ProjectManager.getDocTemplate(template)).data).ops));
  }

  /**
   * Parsing into a separate document runs no scripts, and the schema then takes over only the
   * nodes and marks it knows. The preview is built from that result.
   */
  private read(markup: string): Content {
    const { body } = new DOMParser().parseFromString(markup, 'text/html');
    return this.draw(ModelParser.fromSchema(this.docs.text.schema).parse(body).toJSON());
  }

  private draw(tree: Content['tree']): Content {
    const { schema } = this.docs.text;
    const preview = document.createElement('div');
    // `nodeFromJSON` throws on a node type that the schema lacks. Both callers run inside a `try`,
    // so this ends as the problem of that template.
    preview.append(DOMSerializer.fromSchema(schema).serializeFragment(schema.nodeFromJSON(tree).content));
    // Links in the preview must not lead away from the editor.
    preview.onclick = (event) => event.preventDefault();
    return { tree, preview };
  }

  private async useTemplateHandler(): Promise<void> {
    const { text } = this.docs;
    // Taken before the question is asked, so the answer applies to the template that was chosen
    // then.
    const content = this.contents.get(this.currentId);
    const question = 'Note: This operation will replace your existing document data with this template. Continue?';
    // An empty document is filled without a question, as there is nothing to lose.
    if (!content || !(text.isEmpty || (await confirm(question, { action: 'Replace' })))) return;
    this.dialog?.close();
    text.chain().setContent(content.tree).focus('start').run();
  }

  private body(dialog: Dialog<void>): unknown {
    // `show` and the AI request finish outside the dialog and need this handle to redraw it.
    this.dialog = dialog;
    const write = (search: string) => {
      this.search = search;
      dialog.redraw();
    };
    const wanted = this.search.trim();
    // Undefined while the list loads, which draws no rows. An empty result, by contrast, draws 'No
    // template found.'
    const found = this.templateCollection?.filter(({ title, tags }) => [title, tags].some((text) => matchesSearch(text, wanted)));
    const row = ({ id, title, tags }: Pick<TemplateRecord, 'id' | 'title' | 'tags'>) =>
      html`<button class="qz-entry" aria-pressed=${id === this.currentId} @click=${() => this.show(id)}>
        <span><b class="qz-clip">${title}</b><span class="qz-quiet qz-clip">${tags}</span></span>
      </button>`;
    // With an empty list there is nothing to wait for, and a skeleton would stay forever.
    const waiting = this.templateCollection?.length === 0 ? nothing : skeleton(6);
    // Content wins over a problem, and the skeleton is left for a template that has neither.
    const preview = this.contents.get(this.currentId)?.preview ?? this.problems.get(this.currentId) ?? waiting;
    return html`<div class="doc-templates">
      <div>
        ${searchField('Search templates', { value: this.search, write })}
        ${this.prompt ? row({ id: written, title: this.prompt, tags: 'Written by AI' }) : nothing}
        <div class="qz-scroll">${found?.length === 0 ? html`<p class="qz-quiet">No template found.</p>` : found?.map(row)}</div>
      </div>
      <div class="qz-scroll doc-text" tabindex="0" role="document" aria-label="Preview">${preview}</div>
    </div>`;
  }
}
