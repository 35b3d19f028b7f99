/*
 * Draws the dialog for the icon of a workspace, with one tab of built-in icons and one for an own
 * picture. A single form object holds the state; each change writes a field and asks the dialog to
 * redraw, which calls `draw` again. The list is loaded once on construction and passes through
 * `search`, which fills the grid whether or not a text was typed. Picking, uploading and removing
 * all end in `closeAfter`, so the dialog closes only when the work answers true.
 */
import { matchesSearch } from '#contract/search.ts';
import './decoration.css';
import { html, nothing, type TemplateResult } from 'lit';
import { problemText } from '#common/problems.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { TileGrid } from '#common/widgets/lists/TileGrid.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { tabs } from '#common/widgets/tabs.ts';
import type { ArtworkEntry } from '#contract/artwork.ts';
import { largestIcon } from '#contract/covers.ts';
import { iconImageOf } from '../space-icon.ts';
import { builtInIconAddress, listIcons, removeIcon, setBuiltInIcon, uploadIcon } from './icons.ts';
import { UploadPanel } from './UploadPanel.ts';

const names = { builtIn: 'Icons', custom: 'Upload' };
const papers = ['green', 'blue', 'violet', 'pink', 'orange', 'yellow', 'grey'];

/** Lets the user pick, upload or remove the icon of a workspace. */
export async function openIconDialog(space: QZ_Atelion): Promise<void> {
  let form: IconForm | undefined;
  await openDialog({
    title: 'Space icon',
    width: 520,
    body(dialog) {
      // Kept across redraws: a new form for each drawing would lose the tab, the paper and the
      // search text, and would start loading again.
      form ??= new IconForm(space, dialog);
      return form.draw();
    },
  });
}

class IconForm {
  private tab: keyof typeof names = 'builtIn';
  private paper = 'green';
  private text = '';
  private icons?: ArtworkEntry[];
  private hasMatches = true;
  private problem = '';
  private readonly upload: UploadPanel;
  private readonly grid: TileGrid<ArtworkEntry> = new TileGrid({
    label: 'Icons',
    name: ({ l }) => l,
    face: (entry) => html`<img class="decoration-glyph" src=${builtInIconAddress(entry)} alt="" />`,
    take: (entry) => {
      // The paper is a CSS variable in the markup, which a canvas cannot resolve, so the computed
      // colour of a shown icon is taken instead.
      const { backgroundColor: paper } = getComputedStyle(this.grid.element.querySelector('img') ?? document.body);
      return this.closeAfter(setBuiltInIcon(this.space, entry, paper));
    },
  });

  constructor(
    private readonly space: QZ_Atelion,
    private readonly dialog: Dialog<void>,
  ) {
    this.upload = new UploadPanel(
      {
        largest: largestIcon,
        hint: 'Drop a square picture here: GIF, PNG or JPG, up to 5 MB.',
        // A function, so that the icon is looked up when the panel asks and not fixed at
        // construction.
        current: () => (space.icon ? iconImageOf(space) : ''),
        save: ({ file }) => this.closeAfter(uploadIcon(space, file)),
        remove: () => this.closeAfter(removeIcon(space)),
        redraw: () => dialog.redraw(),
      },
      dialog.lifetime,
    );
    // Not awaited: until the list or a problem arrives, `builtIn` shows the busy line.
    void this.load();
  }

  draw(): TemplateResult {
    const write = (tab: keyof typeof names) => {
      this.tab = tab;
      this.dialog.redraw();
    };
    const content = this.tab === 'custom' ? this.upload.draw() : this.builtIn();
    return tabs('Source', { value: this.tab, write }, names, html`<div class="decoration-pane">${content}</div>`);
  }

  private async load(): Promise<void> {
    try {
      this.icons = await listIcons();
    } catch (error) {
      this.problem = problemText(error);
    }
    // Runs after a failure too, to redraw with the problem. After a success it applies what was
    // typed while the list was loading.
    this.search(this.text);
  }

  private builtIn(): TemplateResult {
    const swatch = (paper: string) => {
      const choose = () => {
        this.paper = paper;
        this.dialog.redraw();
      };
      return html`<button aria-label="On ${paper}" aria-pressed=${paper === this.paper} style="background: var(--qz-note-${paper})" @click=${choose}></button>`;
    };
    // Used only when there is no problem and nothing to show: without a list the icons are still
    // loading, with one the search found nothing.
    const state = this.icons ? html`<p class="qz-quiet" role="status">No icon matches.</p>` : busyLine('Loading icons');
    return html`<div class="qz-line" @keydown=${this.grid.followSearch}>
        ${searchField('Search icons', { value: this.text, write: (text) => this.search(text) })}
        <div class="decoration-papers" role="group" aria-label="Background">${papers.map(swatch)}</div>
      </div>
      ${this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : this.hasMatches && this.icons ? nothing : state}
      <div class="decoration-icons" style="--paper: var(--qz-note-${this.paper})">${this.grid.element}</div>`;
  }

  /** What a text finds stands without the heads of its categories. */
  private search(text: string): void {
    this.text = text;
    const term = text.trim();
    const found = (this.icons ?? []).filter(({ l }) => matchesSearch(l, term));
    // A search gives one group without a title that holds all finds. Without one, the categories
    // follow their first appearance: icons of categories a, b, a give the groups a and b.
    const categories = term ? [''] : [...new Set(found.map(({ c }) => c))];
    const itemsOf = (category: string) => found.filter(({ c }) => term || c === category);
    this.hasMatches = found.length > 0;
    this.grid.show(categories.map((title) => ({ title: title || undefined, items: itemsOf(title), size: [40, 40] })));
    this.dialog.redraw();
  }

  private async closeAfter(work: Promise<boolean>): Promise<void> {
    // A false answer, such as a declined question or a failed upload, leaves the dialog open for
    // another try.
    if (await work) this.dialog.close();
  }
}
