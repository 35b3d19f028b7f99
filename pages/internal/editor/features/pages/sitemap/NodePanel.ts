import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { QZ_SiteMapManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { htmlEscape, htmlUnescape } from '#common/utils/escaping.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { textArea, textField, toolButton } from '#common/widgets/controls.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import type { NodeData } from '#contract/managers/QZ_SiteMapManager.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { NodeReview } from './NodeReview.ts';
import { nodeFiles, nodeIcon } from './node-files.ts';
import type { QZ_Node } from './QZ_Node.ts';
import type { SitemapController } from './SitemapController.ts';

type Files = NonNullable<NodeData['files']>;

export const isValidWebAddress = (text: string): boolean => /^https?:\/\//i.test(text) && URL.canParse(text);

/** The side panel of one node: the name of its page, an address, notes, an icon and files, and how far the page is. */
export class NodePanel {
  readonly id: string;
  private readonly typed: { name: string; url: string; notes: string };
  private selectedNode_data: NodeData;
  /** The node's data when the panel opened, or when they were stored last. */
  private before: NodeData;
  private readonly review: NodeReview | undefined;
  private readonly hasPicture: boolean;
  private nameBefore: string;
  private problem = '';
  private readonly end = new AbortController();
  private isUploading = false;

  constructor(
    private readonly sitemap: SitemapController,
    { id, name, url, thumbnail }: QZ_Node,
  ) {
    this.id = id;
    this.selectedNode_data = { id, projectId: sitemap.rootnode.id, url, notes: '', ...sitemap.nodeData?.get(id) };
    this.before = { ...this.selectedNode_data };
    const page = QZ_PagePool.getPage(id);
    this.review = page && !page.folder ? new NodeReview(sitemap, page) : undefined;
    this.hasPicture = thumbnail !== '';
    this.nameBefore = htmlUnescape(name);
    this.typed = { name: this.nameBefore, url: htmlUnescape(url), notes: textOfNotes(this.selectedNode_data.notes) };
    const loss = () => (this.isChanged ? `The details of “${this.nameBefore}” are not saved.` : '');
    if (this.mayChange) joinUnfinished({ store: () => this.keep(), loss }, this.end.signal);
  }

  async Savetxt(): Promise<void> {
    const { sitemap, address } = this;
    if (!this.mayChange) return;
    this.problem = address && !isValidWebAddress(address) ? 'This is no web address' : '';
    sitemap.redraw();
    if (this.problem || !(await this.store(address))) return;
    sitemap.showPanel(undefined);
    sitemap.followPages();
  }

  /** What was written stays, however the user leaves it. */
  async leave(): Promise<void> {
    this.end.abort();
    const { notes } = this.typed;
    if (!(await this.keep())) keepLostWords('These details could not be saved.', notes);
  }

  /** Half an address changes nothing. False for what could not be stored. */
  async keep(): Promise<boolean> {
    const { address, before } = this;
    if (!this.mayChange || !this.isChanged) return true;
    const isStored = await this.store(!address || isValidWebAddress(address) ? address : htmlUnescape(before.url));
    if (isStored) this.sitemap.followPages();
    return isStored;
  }

  /** The address as it is meant: a user who types "example.com" leaves out what is always the same. */
  private get address(): string {
    const given = this.typed.url.trim();
    return !given || /^\w+:(?!\d)/.test(given) ? given : `https://${given}`;
  }

  private get isChanged(): boolean {
    const { typed, before, selectedNode_data: data, nameBefore, review } = this;
    const isTyped =
      (typed.name.trim() || nameBefore) !== nameBefore ||
      typed.url.trim() !== htmlUnescape(before.url) ||
      typed.notes !== textOfNotes(before.notes);
    return isTyped || JSON.stringify(data) !== JSON.stringify(before) || review?.isChanged === true;
  }

  /** The name goes to the page, where it is kept; the rest to the service. */
  private async store(url: string): Promise<boolean> {
    const { sitemap, id, typed } = this;
    const { notes } = typed;
    const sent = { ...this.selectedNode_data };
    let data: NodeData;
    try {
      data = await this.withOthers({ ...sent, url: htmlEscape(url) });
      await QZ_SiteMapManager.updateNode_data(QZ_UserSession.getUser(), data);
    } catch (error) {
      tellProblem(error);
      return false;
    }
    const [page, name] = [QZ_PagePool.getPage(id), typed.name.trim()];
    if (page && name && name !== this.nameBefore) {
      void sitemap.pages.giveName(page, name);
      this.nameBefore = name;
    }
    void this.review?.saveStatus();
    sitemap.nodeData?.set(id, data);
    this.before = data;
    // Somebody may have gone on choosing and writing.
    this.selectedNode_data = merged(sent, this.selectedNode_data, data);
    Object.assign(typed, { url: htmlUnescape(data.url), notes: mergePlainWords(notes, typed.notes, textOfNotes(data.notes)) });
    return true;
  }

  /** The service keeps a node as a whole: what the user has left alone is as others have saved it meanwhile, and notes of both are joined. */
  private async withOthers(own: NodeData): Promise<NodeData> {
    const { before, typed } = this;
    const records = await QZ_SiteMapManager.listNode_data(QZ_UserSession.getUser(), own.projectId);
    const present = { ...before, ...records.find(({ id }) => id === own.id) };
    const notes = mergePlainWords(textOfNotes(before.notes), typed.notes, textOfNotes(present.notes));
    return { ...merged(before, own, present), notes: htmlEscape(htmlEscape(notes).replaceAll('\n', '<br>')) };
  }

  /** Somebody else has renamed the page: the box follows, unless its user has typed another name. */
  private followName(): void {
    const name = QZ_PagePool.getPage(this.id)?.pageName ?? this.nameBefore;
    if (this.typed.name === this.nameBefore) this.typed.name = name;
    this.nameBefore = name;
  }

  content(): unknown {
    this.followName();
    const { sitemap, typed, mayChange } = this;
    const field = (name: keyof typeof typed) => {
      const write = (text: string) => Object.assign(typed, { [name]: text });
      // A field that goes with the overview does not report that it was left.
      return { value: typed[name], write, preview: write };
    };
    const disabled = !mayChange;
    const change = (changes: Partial<NodeData>) => {
      Object.assign(this.selectedNode_data, changes);
      sitemap.redraw();
    };
    const node = { data: this.selectedNode_data, change: mayChange ? change : undefined };
    const panel = html`<aside class="qz-side" id="qzEditSidebar" aria-label="Details">
      <div class="qz-side-head"><h3 class="qz-heading qz-grow">Details</h3>${toolButton('Close details', 'x', () => sitemap.showPanel(undefined))}</div>
      <div class="qz-form qz-scroll sitemap-form">
        ${textField('Name', field('name'), { id: 'sbeditNodeName', disabled: disabled || !sitemap.pages.canChangePages || !QZ_PagePool.getPage(this.id) })}
        ${textField('Web address', field('url'), { id: 'sbeditNodeURL', disabled, maxLength: 1000, error: this.problem })}
        ${this.review?.status(disabled)}
        ${textArea('Notes', field('notes'), { id: 'sbeditNodeNote', disabled, rows: 5 })}
        ${nodeIcon(node)}${nodeFiles(node, this.hasPicture, this.isUploading ? 'busy' : () => this.addFiles())}${this.review?.comments()}
      </div>
      ${mayChange ? html`<div class="sitemap-save"><button class="qz-btn is-main" ?disabled=${this.isUploading} @click=${() => this.Savetxt()}>Save</button></div>` : nothing}
    </aside>`;
    return keyed(this, panel);
  }

  /** Lets the user upload files to the project's library, and attaches them. */
  private async addFiles(): Promise<void> {
    const { sitemap } = this;
    const library = await sitemap.pages.editor.use('imageController');
    this.isUploading = true;
    sitemap.redraw();
    const images = (await library?.openFileUploadHandler()) ?? [];
    const { selectedNode_data: data } = this;
    data.files = [...(data.files ?? []), ...images.map(({ id, name }) => ({ id, name }))];
    this.isUploading = false;
    if (this.end.signal.aborted) await this.keep();
    sitemap.redraw();
  }

  private get mayChange(): boolean {
    return this.sitemap.pages.editor.EDITOR;
  }
}

/** What `own` has changed since `before`, and the rest as others have it, but for the notes: those are merged by words. */
function merged(before: NodeData, own: NodeData, others: NodeData): NodeData {
  const [old, files, theirs] = [before, own, others].map((data) => data.files ?? []) as [Files, Files, Files];
  const isIn = (list: Files, { id }: Files[number]) => list.some((file) => file.id === id);
  const kept = theirs.filter((file) => !isIn(old, file) || isIn(files, file));
  const changed = (['url', 'icon', 'thumbnail'] as const).filter((name) => (own[name] ?? '') !== (before[name] ?? ''));
  return {
    ...others,
    ...Object.fromEntries(changed.map((name) => [name, own[name]])),
    files: [...kept, ...files.filter((file) => !isIn(old, file) && !isIn(theirs, file))],
  };
}

/** Notes are stored as escaped markup. */
function textOfNotes(notes: string): string {
  const markup = htmlUnescape(notes).replace(/<br\s*\/?>|<\/(?:p|div|li)>/gi, '\n');
  return new DOMParser().parseFromString(markup, 'text/html').body.textContent;
}
