/*
 * Draws the code mode: a tree of files beside the chosen one, seen as source text or as a preview.
 * The list, the selection and the writing of code belong to the build controller; kept here are
 * the open tab, the search and what was read of one revision. `follow` brings the tree in line
 * with the list, while `draw` makes the template from the present state. Drawing itself starts the
 * reading of code and the request for a preview; their answers come back through `take`, which
 * stores them and asks for another drawing.
 */
import { html, nothing } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { type IconName, icon } from '#common/icons.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { choice, searchField, toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { Tree, type TreeItem } from '#common/widgets/lists/tree.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { busyLine, skeleton } from '#common/widgets/progress.ts';
import { type CodeEntry, moveEntry } from '#contract/code-tree.ts';
import { codeTypeOf } from '#contract/code-types.ts';
import type { CodeFileRecord, CodeMetadata } from '#contract/records/CodeFileRecord.ts';
import { matchesSearch } from '#contract/search.ts';
import { pagePicture } from '../../window/page-picture.ts';
import { type BuildController, longestFileName } from './BuildController.ts';
import { iconOfType } from './convert-dialog.ts';
import { previewAddress } from './preview.ts';
import { SourceReader } from './SourceReader.ts';
import { copyCode, downloadCode, openInBrowser, openInVSCode } from './saving.ts';

/** What the viewer shows of one revision of a file. */
interface Shown {
  /**
   * The id and the revision of the file, with a space between them. An answer that carries another
   * key is dropped.
   */
  readonly key: string;
  readonly code?: string;
  readonly problem?: string;
  /**
   * Undefined until an address is asked for, an empty string while it is on its way, then the
   * address itself.
   */
  readonly preview?: string;
}

const tabs = { code: 'Code', preview: 'Preview' };

/** The files beside the code of one of them, over the canvas. */
export class CodeRoom {
  private readonly tree: Tree<TreeItem>;
  /**
   * One reader serves every file and its element is put into each drawing, so a redraw keeps the
   * cursor and the place scrolled to.
   */
  private readonly reader = new SourceReader((text) => void this.build.copyPart(text).catch(tellProblem));
  private tab: keyof typeof tabs = 'code';
  private search = '';
  /**
   * A real key has a space in it, so this empty one matches no file and the first drawing starts a
   * read.
   */
  private shown: Shown = { key: '' };

  constructor(private readonly build: BuildController) {
    // Looked up when it is needed, so a refused rename falls back to the name that the list holds
    // by then.
    const nameBefore = (id: string) => build.list.find(id)?.name ?? '';
    this.tree = new Tree<TreeItem>({
      label: 'Code files',
      selectsByArrows: true,
      nameLength: longestFileName + 1,
      canBeUnnamed: true,
      // Functions and not values, since the right to edit is to be asked for at each use and not
      // fixed when the room is built.
      canRename: () => build.canEdit,
      canDrag: () => build.canEdit,
      canMove: () => build.canEdit,
      // Several files can be selected, but one is on view. With a and b selected, taking b out
      // leaves [a] with b as the chosen one, so a is viewed. If nothing is left selected, the
      // chosen one is viewed all the same.
      onSelect: (items, chosen) => build.viewFile((items.includes(chosen) ? chosen : (items.at(-1) ?? chosen)).id),
      onRename: async (item, name) => {
        const file = build.list.find(item.id);
        // Only an accepted rename ends here. Otherwise the label is set back by hand, because the
        // list has not changed and would not correct it.
        if (file && (await build.rename(file, name))) return;
        item.label = nameBefore(item.id);
        this.tree.redraw();
      },
      onMove: (items, parent) => this.move(items, parent),
      // Works on a single file: a second item fills `other`, and then nothing is deleted.
      onDelete: ([item, other]) => {
        const file = build.list.find(item?.id);
        if (file && !other && build.canEdit) void build.delete(file);
      },
    });
    this.tree.element.addEventListener('contextmenu', (event) => {
      const file = build.list.find(this.tree.itemAt(event)?.id);
      // While a name is being typed the event is left alone. Otherwise the file goes on view
      // first, so that the menu and the viewer are about the same one.
      if (!file || this.tree.isRenaming) return;
      build.viewFile(file.id);
      openMenu(event, this.menu(file));
    });
  }

  /** The list has changed, or another file is on view. */
  follow(): void {
    const { build, tree } = this;
    const items = itemsOf(build.list.entries);
    // `itemsOf` makes new objects each time, so the two are compared as text. An unchanged list
    // leaves the tree the items it has.
    if (JSON.stringify(items) !== JSON.stringify(tree.items)) tree.items = items;
    const { selectedFile } = build;
    const file = build.list.find(selectedFile);
    // Passing through a file without a preview resets the tab, so a later file that has one opens
    // on its code.
    if (file && !codeTypeOf(JSON.parse(file.metadata).convertType).preview) this.tab = 'code';
    // A selection of several that already holds the file is not narrowed to it, and a search is
    // not ended by every change of the list.
    if (selectedFile && !tree.selected.some(({ id }) => id === selectedFile)) {
      tree.select([selectedFile]);
      this.reveal(selectedFile);
    }
  }

  /** Opens the folders around the file, and ends a search that would hide it. */
  private reveal(id: string): void {
    const item = this.tree.find(id)?.item;
    // Without a filter this gives undefined, which does not count as hidden. Only a filter that
    // says no ends the search.
    if (item && this.tree.filter?.(item) === false) {
      this.find('');
      // The search field takes its text from the template, so it is emptied by a drawing only.
      this.build.editor.redraw();
    }
    this.tree.reveal(id);
  }

  /** The address of a preview works once. */
  closePreview(): void {
    // Only the address goes. The code stays, so the next drawing of the preview can ask for a new
    // address without reading the file again.
    const { preview: _, ...rest } = this.shown;
    this.shown = rest;
  }

  draw(): unknown {
    const { build } = this;
    const { list, canEdit } = build;
    // Comes before the check for a loaded list: a first load that failed would otherwise show the
    // skeleton, with no button to try again.
    if (build.problem) {
      const actions = html`<button class="qz-btn" @click=${() => build.refresh()}>Try again</button>`;
      const state = emptyState('The code files could not be loaded', { icon: 'code', text: build.problem, actions });
      return html`<section class="build-room is-empty" aria-label="Code">${state}</section>`;
    }
    if (!list.isLoaded) return html`<section class="build-room" aria-label="Code">${skeleton()}</section>`;
    const file = list.find(build.selectedFile);
    if (!file) {
      const text = canEdit
        ? 'The AI writes the code of a page, or of components that you select: for the web, for phones and for computers.'
        : 'The code that editors have written from the pages shows here.';
      const actions = canEdit && [this.newButton('is-main')];
      return html`<section class="build-room is-empty" aria-label="Code">${emptyState('No code files', { icon: 'code', text, actions })}</section>`;
    }
    return html`<section class="build-room" aria-label="Code">
      <div class="build-files">
        <div class="qz-line">
          ${searchField('Search files', { value: this.search, write: (text) => this.find(text) })}${canEdit ? this.newButton() : nothing}
        </div>
        ${this.tree.element}${this.quota()}
      </div>
      <div class="build-viewer">${this.head(file)}${this.content(file)}</div>
    </section>`;
  }

  private newButton(look = ''): unknown {
    const { build } = this;
    const open = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        { label: 'A whole page…', icon: 'file', run: () => void build.convertPage() },
        { label: 'Selected components', icon: 'components', run: () => build.pickComponents() },
      ]);
    // With a look it is a button with its label in sight, without one a small tool button. Both
    // open the same menu.
    return look
      ? html`<button class="qz-btn ${look}" aria-haspopup="menu" @click=${open}>${icon('plus')}New code file</button>`
      : toolButton('New code file', 'plus', open);
  }

  /** Nothing where answers are not counted. */
  private quota(): unknown {
    // Without a connection or its numbers both count as 0 and nothing is drawn. Only the total
    // decides, so a used up quota still reads "0 of 100".
    const { totalCredits = 0, availableCredits = 0 } = qz_main.rtc?.aiCredits ?? {};
    return totalCredits > 0 ? html`<p class="qz-quiet">${availableCredits} of ${totalCredits} AI credits left</p>` : nothing;
  }

  private head(file: CodeFileRecord): unknown {
    const { convertType, version }: CodeMetadata = JSON.parse(file.metadata);
    const type = codeTypeOf(convertType);
    const title = `File type: ${type.name} (${type.format})${version ? `\n\n Version: ${version}` : ''}`;
    const isReady = this.isReady(file);
    const write = (tab: keyof typeof tabs) => {
      this.tab = tab;
      // The address is dropped at each change of tab, so coming back to the preview asks for a
      // fresh one.
      this.closePreview();
      this.build.editor.redraw();
    };
    return html`<header class="qz-line">
      <span class="qz-tag" title=${title}>${icon(iconOfType(type))}${type.name}</span><h2 class="qz-heading qz-grow qz-clip">${file.name}</h2>
      ${type.preview && isReady ? choice('View', { value: this.tab, write }, tabs) : nothing}
      ${this.build.canEdit || isReady ? toolButton('File menu', 'dots', ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, this.menu(file))) : nothing}
    </header>`;
  }

  /**
   * A file that is being written again does not count as ready, even if it is already marked as
   * generated.
   */
  private isReady({ id, generated }: CodeFileRecord): boolean {
    return generated && !this.build.isWriting(id);
  }

  private menu(file: CodeFileRecord): MenuItem[] {
    const { build } = this;
    const { canEdit } = build;
    const isReady = this.isReady(file);
    // The ways to take code out share one signature, so `exportFile` can be handed any of them.
    const exported = (label: string, icon: IconName, use: typeof copyCode) =>
      isReady && { label, icon, run: () => void build.exportFile(file, use).catch(tellProblem) };
    // An entry that does not apply becomes `false`. The dividing line needs finished code for the
    // entries above it and the right to edit for those below.
    return [
      exported('Copy code', 'copy', copyCode),
      exported('Download', 'download', downloadCode),
      exported('Open in a new window', 'external-link', openInBrowser),
      exported('Open in Visual Studio Code…', 'brand-vscode', openInVSCode),
      isReady && canEdit && 'line',
      canEdit && { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => this.rename(file.id) },
      canEdit && !build.isWriting(file.id) && { label: 'Write again', icon: 'refresh', run: () => void build.write(file.id) },
      canEdit && { label: 'Delete', icon: 'trash', shortcut: 'Del', danger: true, run: () => void build.delete(file) },
    ];
  }

  private rename(id: string): void {
    // Must come first: the row of a file in a closed folder, or one hidden by the search, could
    // not be edited in place.
    this.reveal(id);
    this.tree.rename(id);
  }

  private content(file: CodeFileRecord): unknown {
    const { build, reader } = this;
    const { id } = file;
    // Read even while the file is being written, so that its earlier code can stand there until
    // the first part arrives.
    const { code, problem } = this.read(file);
    if (build.isWriting(id)) {
      const cancel = build.canCancel(id) ? html`<button class="qz-btn" @click=${() => build.cancel(id)}>Cancel</button>` : nothing;
      const progress = html`<div class="qz-line build-progress">${busyLine('Writing the code')}<span class="qz-grow"></span>${cancel}</div>`;
      // An empty part falls back to the earlier code too, and without either the skeleton is
      // drawn.
      const text = build.partOf(id) || code;
      return below(progress, text ? this.code(file, text) : skeleton(8));
    }
    const failure = problem ?? build.problemOf(id);
    const told = failure ? html`<p class="qz-error build-progress" role="alert">${failure}</p>` : nothing;
    // A failed read or preview takes the place of the content, whereas a failure in writing is
    // told above it.
    if (problem) return told;
    // What was just written stays until it comes as the code of the file.
    if (file.generated && code === undefined) return below(told, reader.file === id ? this.code(file) : skeleton(8));
    // Code of nothing but blanks counts as none, so the file offers to be written.
    if (!code?.trim()) return below(told, this.source(file));
    const { preview } = codeTypeOf(JSON.parse(file.metadata).convertType);
    return below(told, preview && this.tab === 'preview' ? this.preview(file, this.shown) : this.code(file, code));
  }

  /** What the code of a file can be written from. */
  private source({ id, metadata }: CodeFileRecord): unknown {
    const { build } = this;
    const actions = build.canEdit && html`<button class="qz-btn is-main" @click=${() => build.write(id)}>Write the code</button>`;
    const { compimageurl, pageimageurl }: CodeMetadata = JSON.parse(metadata);
    // An empty address counts as missing, so the second picture is used then as well.
    const pictureURL = compimageurl || pageimageurl;
    const picture = pictureURL ? html`<div class="build-picture">${pagePicture({ pictureURL })}</div>` : nothing;
    return html`${picture}${emptyState('This file has no code yet', { icon: 'code', actions: actions || undefined })}`;
  }

  private code({ id, metadata }: CodeFileRecord, text?: string): unknown {
    const { extension, convertType }: CodeMetadata = JSON.parse(metadata);
    // Without a text the reader is left as it stands, which keeps what was just written in sight.
    // The extension in the metadata goes before the format of the type.
    if (text !== undefined) this.reader.show(id, text, extension ?? codeTypeOf(convertType).format);
    return html`<div class="code-block written-body build-code">${this.reader.element}</div>`;
  }

  private preview(file: CodeFileRecord, { key, code = '', preview }: Shown): unknown {
    if (preview === undefined) {
      // Set before the request goes out: the empty string marks it as under way, so drawings in
      // between show the skeleton and do not ask again.
      this.shown = { ...this.shown, preview: '' };
      void previewAddress(code, JSON.parse(file.metadata)).then(
        (address) => this.take(key, { preview: address }),
        (error) => this.take(key, { problem: problemText(error) }),
      );
    }
    if (!preview) return skeleton(8);
    // A redraw with the same address leaves the frame untouched. The sandbox lets its scripts run
    // but gives it an origin of its own, so they have no same-origin access to the editor.
    return guard(
      [preview],
      () =>
        html`<iframe class="build-preview" title="Preview" sandbox="allow-scripts" referrerpolicy="no-referrer" src=${preview}></iframe>`,
    );
  }

  private read(file: CodeFileRecord): Shown {
    const key = `${file.id} ${file.revid}`;
    if (this.shown.key === key) return this.shown;
    // The key is set before the code is there, so repeated drawings start one request for each
    // revision. A new revision changes the key and is read anew.
    this.shown = { key };
    if (file.generated)
      void this.build.codeOf(file).then(
        (code) => this.take(key, { code }),
        (error) => this.take(key, { problem: problemText(error) }),
      );
    return this.shown;
  }

  /** Unless another file is on view by now. */
  private take(key: string, more: Partial<Shown>): void {
    if (this.shown.key !== key) return;
    this.shown = { ...this.shown, ...more };
    this.build.editor.redraw();
  }

  private find(text: string): void {
    this.search = text;
    // The field keeps the text as typed, with a space at its end, while the filter gets it
    // trimmed. Blanks alone remove the filter.
    const words = text.trim();
    this.tree.filter = words ? ({ label }) => matchesSearch(label, words) : undefined;
  }

  private move(items: readonly TreeItem[], parent: TreeItem | undefined): void {
    const siblings = parent?.children ?? this.tree.items;
    // Each item is tied to the sibling right under it, and the lowest is moved first so that the
    // next finds it in place. With a and b dropped above c, b is put by c, then a by b.
    const moves = items.map((item) => ({ id: item.id, below: siblings[siblings.indexOf(item) + 1]?.id })).reverse();
    // Works from ids and not from positions, because `arrange` may run it again on a newer order
    // that the service sends back.
    const moveAll = (entries: readonly CodeEntry[]) =>
      moves.reduce((moved, { id, below }) => moveEntry(moved, id, parent?.id ?? '', below), [...entries]);
    void this.build.list.arrange(moveAll).catch(tellProblem);
  }
}

/** The same element stays in its place, and so where it was scrolled to, whatever is told above it. */
const below = (above: unknown, content: unknown) => html`${above}${content}`;

/** The last entry stands first. */
function itemsOf(entries: readonly CodeEntry[], above = ''): TreeItem[] {
  // Each level picks its own entries by their parent, the top one by an empty id. Entries a, b in
  // a, c in a, and d become d, then a with c and b.
  return entries
    .filter(({ parentid }) => parentid === above)
    .toReversed()
    .map(({ id, name }) => ({ id, label: name, icon: 'code', children: itemsOf(entries, id) }));
}
