/*
 * Lets somebody take a tree from a file, a pasted text or the site map of a web site, and look at
 * it before it replaces the present one. ImportSource holds what the dialog shows: the input,
 * perhaps with a problem above it, a running request, or a tree that has been read. Each source
 * ends in show, with a tree or a problem, and show redraws body and footer. The diagram stays as
 * it is until the dialog closes with a tree, which importTree then applies.
 */
import { countText } from '#common/utils/amounts.ts';
import { readTextFile } from '#common/utils/read-text-file.ts';
import './import-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { problemText } from '#common/problems.ts';
import { fetchFromService } from '#common/remote.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { fileDrop } from '#common/widgets/file-drop.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { treeDepth } from '#contract/powerups/tree.ts';
import { normalizeNode, type Seed } from '#contract/powerups/tree-diagram.ts';
import { anyFlavour, flavourOf, isFlavour } from '#contract/powerups/tree-flavours.ts';
import { type SiteMap, siteMapPath } from '#contract/site-map.ts';
import type { QZ_TreeDiagram_ID } from '../QZ_TreeDiagram_ID.ts';
import { countNodes, type ImportedTree, TreeImportProblem } from './imported.ts';
import { readTreeSource } from './read-tree-source.ts';
import { treeOfPages } from './site-maps.ts';

/**
 * Lower case and without the dot, as readFile compares them; the file field adds the dot itself.
 */
const ACCEPT_EXTENSIONS = ['csv', 'tsv', 'txt', 'md', 'xml'];
/** A longer text is not shown in the field, which would be slow to write in. */
const longestShown = 200_000;
/** How many lines of a tree show before it is taken. */
const mostLines = 200;

/** Asks for a file, a text or a web site, shows the tree in it, and puts that in the place of the present one. */
export async function importTree(diagram: QZ_TreeDiagram_ID): Promise<void> {
  const source = new ImportSource(diagram);
  const read = await openDialog<ImportedTree>({
    title: 'Import a tree',
    width: 560,
    body: (dialog) => source.body(dialog),
    footer: (dialog) => source.footer(dialog),
  });
  // However the dialog was closed, a request that still runs is stopped.
  source.end();
  if (!read) return;
  diagram.applyImport(read);
  diagram.revealOnResize = true;
}

class ImportSource {
  /**
   * The address and the pasted text are not touched by show, so they are still there after a
   * problem or a step back.
   */
  private address = '';
  private pasted = '';
  private problem: { readonly message: string; readonly addresses: readonly string[] } | undefined;
  private read: ImportedTree | undefined;
  /**
   * Set only while a site map is being fetched; the footer then offers nothing but to cancel.
   */
  private fetching: AbortController | undefined;
  /**
   * Does nothing until body has run for the first time and put the dialog's own redraw here.
   */
  private redraw = () => {};

  constructor(private readonly diagram: QZ_TreeDiagram_ID) {}

  end(): void {
    this.fetching?.abort();
  }

  body(dialog: Dialog<ImportedTree>): TemplateResult {
    this.redraw = () => dialog.redraw();
    return html`<div class="tree-import">${this.problem ? this.showProblem(this.problem) : nothing}${this.read ? this.preview(this.read) : this.input()}</div>`;
  }

  footer(dialog: Dialog<ImportedTree>): TemplateResult {
    const { read, fetching, diagram } = this;
    // This cancels the request but leaves the dialog open; fetchFromUrlRow notices the abort and
    // returns to the input.
    if (fetching) return html`${busyLine('Reading the site map')}<button class="qz-btn" @click=${() => fetching.abort()}>Cancel</button>`;
    // A pasted text goes before an address. The address counts only if the text is blank and its
    // field is shown.
    if (!read)
      return html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main" @click=${() => (this.pasted.trim() || !this.hasAddress ? this.take(() => this.pasted) : this.fetchFromUrlRow())}>Continue</button>`;
    const goBack = () => this.show({ read: undefined });
    return html`<button class="qz-btn" @click=${goBack}>Back</button>
      <button class="qz-btn is-main" @click=${() => dialog.close(read)}>${diagram.tree ? 'Replace the tree' : 'Add the tree'}</button>`;
  }

  /** A site map is what a web site has. */
  private get hasAddress(): boolean {
    // An empty diagram may still become a site map, so it is offered the address, too.
    return !this.diagram.tree || this.diagram.designType === 'sitemap';
  }

  private input(): TemplateResult {
    const { diagram, hasAddress } = this;
    const { fileHint, pasteHint } = diagram.tree ? diagram.flavour : anyFlavour;
    const accept = ACCEPT_EXTENSIONS.map((ending) => `.${ending}`).join();
    // Enter in this field starts the fetch in place of the browser's default. Writing doesn't
    // redraw, as the value is only stored for the next drawing.
    const addressRow = html`<label class="qz-label">Web site
      <span class="qz-line"><span class="qz-field qz-grow"><input type="url" autofocus placeholder="example.com" .value=${this.address}
        @input=${({ currentTarget }: Event) => (this.address = (currentTarget as HTMLInputElement).value)}
        @keydown=${(event: KeyboardEvent) => {
          if (event.key !== 'Enter') return;
          event.preventDefault();
          void this.fetchFromUrlRow();
        }} /></span>
        <button class="qz-btn" @click=${() => this.fetchFromUrlRow()}>Read its site map</button></span></label>`;
    return html`${hasAddress ? addressRow : nothing}
      ${fileDrop(accept, fileHint, (file) => this.readFile(file))}
      <label class="qz-label">Or paste a text
        <textarea class="qz-field qz-scroll" rows="7" ?autofocus=${!hasAddress} placeholder=${pasteHint} .value=${this.pasted}
          @input=${({ currentTarget }: Event) => (this.pasted = (currentTarget as HTMLTextAreaElement).value)}></textarea></label>`;
  }

  private async readFile(file: File): Promise<void> {
    // Takes away an old problem before the file is read, which may take a while.
    this.show({});
    // "Team.CSV" gives csv. A name without a dot is compared whole, as lastIndexOf answers -1 and
    // the slice starts at 0.
    const ending = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase();
    if (!ACCEPT_EXTENSIONS.includes(ending)) {
      const hint = 'Drop a .csv, .tsv, .txt, .md or .xml file, or paste the content below.';
      return this.showError(`This file type isn't supported. ${hint}`);
    }
    const text = await readTextFile(file).catch(() => undefined);
    if (text === undefined) return this.showError("Couldn't read that file. Try again or paste its content below.");
    // A null character or the replacement character shows that the bytes were no text in the
    // encoding they were read with.
    if (/[\0\uFFFD]/.test(text))
      return this.showError("This file doesn't contain readable text. Drop a .csv, .tsv, .txt, .md or .xml file instead.");
    // Going back from the preview then shows the text, ready to be changed. A longer one is still
    // read, but the field keeps what it had.
    if (text.length < longestShown) this.pasted = text;
    this.take(() => text, file.name);
  }

  private async fetchFromUrlRow(): Promise<void> {
    const url = this.address.trim();
    this.show({});
    if (!url) {
      this.showError('Enter your website address first.');
      document.querySelector<HTMLElement>('.tree-import input[type="url"]')?.focus();
      return;
    }
    // The request keeps its own controller at hand, because show may have emptied the field by the
    // time the answer comes.
    const fetching = new AbortController();
    this.show({ fetching });
    try {
      const { pages, total, blocked } = await fetchSitemap(url, fetching.signal);
      // Without a single page there is nothing to preview, so the site maps that were refused are
      // offered as links. If some pages came, the refused ones are only counted in a note.
      if (pages.length === 0)
        throw new TreeImportProblem('This site does not hand its site maps to a program. Open them, and drop their files here:', blocked);
      const read = treeOfPages(pages, total);
      const unread = blocked.length > 0 ? [`Site maps that could not be read: ${countText(blocked.length)}.`] : [];
      this.show({ read: { ...read, notes: [...(read.notes ?? []), ...unread] } });
    } catch (error) {
      // Cancelling is no problem to report. A timeout is, and it gets here with this signal not
      // aborted, since it belongs to another one.
      if (fetching.signal.aborted) this.show({});
      else this.fail(error);
    }
  }

  /**
   * Reading happens inside the try, so a text that can't be understood ends as a message in the
   * dialog.
   */
  private take(source: () => string, name?: string): void {
    try {
      this.show({ read: readTreeSource(source(), name) });
    } catch (error) {
      this.fail(error);
    }
  }

  private fail(error: unknown): void {
    this.showError(problemText(error), error instanceof TreeImportProblem ? error.addresses : []);
  }

  private showError(message: string, addresses: readonly string[] = []): void {
    this.show({ problem: { message, addresses } });
  }

  /**
   * Replaces all three values at once: what a caller leaves out becomes undefined. That is why a
   * new request removes the old problem, and why a caller must pass whatever is to stay.
   */
  private show({
    problem,
    read,
    fetching,
  }: {
    problem?: ImportSource['problem'];
    read?: ImportedTree | undefined;
    fetching?: AbortController;
  }): void {
    this.problem = problem;
    this.read = read;
    this.fetching = fetching;
    this.redraw();
  }

  private showProblem({ message, addresses }: NonNullable<ImportSource['problem']>): TemplateResult {
    // Only addresses with http or https become links. The cut comes first, so 13 addresses show at
    // most ten links and "+ 3 more".
    const links = addresses.slice(0, 10).filter((address) => /^https?:/i.test(address));
    const more = addresses.length - 10;
    return html`<div class="tree-import-problem" role="alert"><p>${message}</p>
      ${links.map((address) => html`<a href=${address} target="_blank" rel="noopener noreferrer">${address}</a>`)}
      ${more > 0 ? html`<p>+ ${more} more in the index</p>` : nothing}
    </div>`;
  }

  private preview({ root, flavor, notes = [] }: ImportedTree): TemplateResult {
    // The flavour found by the reader counts if it is a known one, else that of the diagram.
    const flavour = flavourOf(isFlavour(flavor) ? flavor : this.diagram.designType);
    // A seed may lack its children, so it is normalized before its depth is taken.
    const levels = treeDepth(normalizeNode(root, flavour));
    const lines: TemplateResult[] = [];
    const list = ({ name, role, url, children = [] }: Seed, depth: number) => {
      // Stops the walk once 200 lines are full, in the order of reading. A tree of 250 nodes ends
      // with "and 50 more", because the count is taken from the whole tree.
      if (lines.length >= mostLines) return;
      lines.push(html`<li style="--depth: ${depth}"><span>${name}</span> <small>${role || url || ''}</small></li>`);
      for (const child of children) list(child, depth + 1);
    };
    list(root, 0);
    const count = countNodes(root);
    const hidden = count - lines.length;
    return html`<p><b>${countText(count)} ${flavour.noun}</b> · ${levels} ${levels === 1 ? 'level' : 'levels'} · ${flavour.label}</p>
      ${notes.map((note) => html`<p class="qz-quiet">${note}</p>`)}
      <ul class="tree-preview qz-scroll" tabindex="0" aria-label="Preview">${lines}${hidden > 0 ? html`<li class="qz-quiet">and ${countText(hidden)} more</li>` : nothing}</ul>
      ${this.diagram.tree ? html`<p class="qz-quiet">The present tree is replaced. Undo brings it back.</p>` : nothing}`;
  }
}

async function fetchSitemap(url: string, cancelled: AbortSignal): Promise<SiteMap> {
  const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ url }) };
  // Whichever comes first ends the request: the user's cancelling or 90 seconds without a full
  // answer.
  const signal = AbortSignal.any([cancelled, AbortSignal.timeout(90_000)]);
  // A failed connection, a timeout and an abort all come out as undefined; the caller tells an
  // abort apart by its own signal.
  const response = await fetchFromService(siteMapPath, { ...request, signal }).catch(() => undefined);
  if (!response) throw new TreeImportProblem('The service did not answer.');
  if (response.ok) return response.json();
  // A 404 is taken to mean that the service lacks this function. With another status the text of
  // the answer becomes the message that the user sees.
  throw new TreeImportProblem(response.status === 404 ? 'This service reads no site maps.' : await response.text());
}
