/*
 * Draws a searchable library of pictures into one element, which whoever made the library puts in
 * a panel or a pop-up. A change of pack, search text or search scope is stored in a field and then
 * goes through `list`, which shows a waiting state, asks the shared packs and hands the answer to
 * `show` in groups. `show` redraws the tools and the note and refills the grid from those same
 * fields. Choices leave through the listener, so nothing here touches the page or the project.
 */
import { matchesSearch } from '#contract/search.ts';
import './artwork.css';
import { html, nothing, render, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { problemText } from '#common/problems.ts';
import { LastQuestion } from '#common/utils/LastQuestion.ts';
import { checkBox, searchField } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { TileGrid, type TileGroup } from '#common/widgets/lists/TileGrid.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { type ArtworkEntry, type ArtworkKind, type ArtworkPack, artworkPacks, assetPath, searchArtwork } from '#contract/artwork.ts';
import { svgAddress } from '../../components/base/svg-file.ts';
import { type ArtworkPacks, refineCaptionName } from './ArtworkPacks.ts';

/**
 * Only `take` is required. A pop-up that offers a single choice leaves out the other two, so its
 * tiles start no drag and its change of pack is not remembered.
 */
interface Listener {
  /** The stored path of the chosen picture, and its label. */
  take(path: string, title: string): unknown;
  /** The pointer goes down on a picture. */
  press?(event: PointerEvent, path: string, title: string): void;
  packChosen?(pack: string): void;
}

/**
 * A failure is its own state: the Error travels to `note`, which takes the text from it.
 */
type State = 'fetching' | 'empty' | 'shown' | Error;

/** The service is asked when the user has stopped typing for so many milliseconds. */
const typingPause = 400;

/** A library of artwork: the pictures of a pack, or what a search has found in it or in all. */
export class Library {
  /**
   * Made once and rendered into again and again, so an owner may keep hold of it.
   */
  readonly element = Object.assign(document.createElement('div'), { className: 'artwork-library' });
  readonly grid: TileGrid<ArtworkEntry>;
  pack: string;
  private readonly offered: readonly ArtworkPack[];
  private search = '';
  private searchesAll = false;
  private readonly request = new LastQuestion();

  /**
   * Begins to fetch at once, so a new library needs no further call.
   */
  constructor(
    private readonly kind: ArtworkKind,
    private readonly packs: ArtworkPacks,
    pack: string,
    private readonly listener: Listener,
  ) {
    // `packOf` reads `offered`, so this comes first. An empty or unknown id becomes the first pack
    // of the kind.
    this.offered = artworkPacks[kind];
    this.pack = this.packOf(pack).n;
    this.grid = new TileGrid({
      label: `The ${kind}`,
      name: ({ l }) => refineCaptionName(l),
      face: ({ setid, n, l }) => [
        this.picture(setid, n),
        kind === 'shapes' ? html`<span class="qz-clip">${refineCaptionName(l)}</span>` : '',
      ],
      // The path is built from the entry's own `setid`, not from `pack`, because a search of all
      // packs mixes entries of several. The label goes out as stored; refining it is left to the
      // taker.
      take: ({ setid, n, l }) => listener.take(assetPath(kind, setid, n), l),
      press: (event, { setid, n, l }) => listener.press?.(event, assetPath(kind, setid, n), l),
    });
    // Must stay last: `list` draws before it first waits, and drawing needs `pack` and `grid`.
    void this.list();
  }

  /**
   * Ends a search of all packs but keeps its text, which then filters the chosen pack. The
   * listener hears of the pack before the answer comes, so also when fetching fails.
   */
  showPack(pack: string): Promise<void> {
    this.pack = pack;
    this.searchesAll = false;
    this.listener.packChosen?.(pack);
    return this.list();
  }

  /** Another pack is wanted, by nobody who looks at this one: a search stays. */
  followPack(pack: string): void {
    // An empty id means that no pack is wanted. Spaces alone do not count as a search.
    if (pack && pack !== this.pack && !this.search.trim()) void this.showPack(pack);
  }

  /**
   * `pause` holds back only a search of all packs, which goes to the service. A search within a
   * pack filters a list that `packs` keeps, so it need not wait for the typing to end.
   */
  private async list(pause = 0): Promise<void> {
    const text = this.search.trim();
    const isOfAll = this.searchesAll && text !== '';
    this.show('fetching');
    const fetch = () => (isOfAll ? this.packs.searchAll(this.kind, text) : this.packs.list(this.kind, this.pack));
    const found = await this.request.ask(fetch, isOfAll ? pause : 0);
    // Without an answer the display is left as it is, for a later question to fill.
    if (!found) return;
    if (found instanceof Error) return this.show(found);
    // Hits from all packs are grouped by pack, hits within one pack form a single untitled group,
    // and without a search the pack is split by category.
    const groups = isOfAll ? this.byPack(found) : text ? [this.group(searchArtwork(found, text))] : this.byCategory(found);
    // Looking at the first group is enough: `groupsOf` makes no group without items, and a search
    // within a pack yields exactly one group, which may be empty.
    this.show(groups[0]?.items.length ? 'shown' : 'empty', groups);
  }

  private group(items: readonly ArtworkEntry[], title?: string): TileGroup<ArtworkEntry> {
    return { title, items, size: tileSizes[this.kind] };
  }

  private byCategory(entries: readonly ArtworkEntry[]): TileGroup<ArtworkEntry>[] {
    // Entries without a category get a group without a title.
    return groupsOf(entries, 'c').map(([category, items]) => this.group(items, category || undefined));
  }

  private byPack(entries: readonly ArtworkEntry[]): TileGroup<ArtworkEntry>[] {
    return groupsOf(entries, 'setid').map(([pack, items]) => {
      // A pack that is not among those offered is titled by its id.
      const title = this.offered.find(({ n }) => n === pack)?.l ?? pack;
      const open = () => this.showPack(pack);
      const action = html`<button class="qz-tool is-small" aria-label="Open ${title}" @click=${open}>${icon('arrow-right')}</button>`;
      return { ...this.group(items, title), action };
    });
  }

  private show(state: State, groups: readonly TileGroup<ArtworkEntry>[] = []): void {
    const { n, l, cover } = this.packOf(this.pack);
    const find = (search: string) => {
      this.search = search;
      void this.list(typingPause);
    };
    // Without search text the box changes nothing that is listed, so it is only remembered until
    // the user types.
    const widen = (searchesAll: boolean) => {
      this.searchesAll = searchesAll;
      if (this.search.trim()) void this.list();
    };
    render(
      html`<div class="qz-side-tools" @keydown=${this.grid.followSearch}>
          <button class="qz-field artwork-pack" aria-label="Pack" aria-haspopup="dialog" @click=${this.choosePack}>
            ${this.picture(n, cover)}<span class="qz-grow qz-clip">${l}</span>${icon('chevron-down')}
          </button>
          ${searchField(`Search ${this.kind}`, { value: this.search, write: find })}
          ${checkBox('Search all packs', { value: this.searchesAll, write: widen })}
        </div>
        ${this.note(state)}${this.grid.element}`,
      this.element,
    );
    this.grid.element.dataset.kind = this.kind;
    // Called without groups while fetching or after a failure, which clears the old tiles from
    // under the note.
    this.grid.show(groups);
  }

  private note(state: State): unknown {
    const { search } = this;
    if (state === 'shown') return nothing;
    if (state === 'fetching') return html`<div class="qz-tiles-note">${skeleton()}</div>`;
    if (state === 'empty')
      return html`<p class="qz-tiles-note">${search.trim() ? `Nothing is called “${search.trim()}”.` : 'This pack is empty.'}</p>`;
    const again = html`<button class="qz-btn" @click=${() => this.list()}>Try again</button>`;
    return emptyState(`The ${this.kind} could not be fetched`, { icon: 'wifi-off', text: problemText(state), actions: again });
  }

  /**
   * An arrow function, because the template passes it on as a bare handler and it still needs
   * `this`.
   */
  private readonly choosePack = ({ currentTarget }: Event): void => {
    const anchor = currentTarget as HTMLElement;
    const element = Object.assign(document.createElement('div'), {
      className: 'qz-popover artwork-packs',
      role: 'dialog',
      ariaLabel: 'Packs',
    });
    const row = ({ n, l, cover }: ArtworkPack) => {
      const choose = () => {
        closePopover(anchor);
        void this.showPack(n);
      };
      return html`<button class="qz-row artwork-pack" aria-current=${n === this.pack ? 'page' : nothing} @click=${choose}>${this.picture(n, cover)}${l}</button>`;
    };
    const show = (search: string) => {
      const found = this.offered.filter(({ l }) => matchesSearch(l, search));
      const rows = found.length > 0 ? found.map(row) : html`<p class="qz-tiles-note">No pack has this name.</p>`;
      render([searchField('Search packs', { value: search, write: show }), rows], element);
    };
    // Drawn before it opens, so that the search field is there to take the focus.
    show('');
    if (openPopover(anchor, element)) element.querySelector('input')?.focus();
  };

  /** A pack that this version lacks gives way to the first. */
  private packOf(id: string): ArtworkPack {
    return this.offered.find(({ n }) => n === id) ?? artworkPacks[this.kind][0];
  }

  private picture(pack: string, file: string): TemplateResult {
    // Only the look falls back to the first pack; the address keeps the pack it was given.
    const look = `artwork-picture ${this.packOf(pack).isPlain ? 'is-plain' : ''}`;
    return html`<img class=${look} alt="" draggable="false" src=${svgAddress(assetPath(this.kind, pack, file))} />`;
  }
}

const tileSizes = { shapes: [72, 84], icons: [42, 44], illustrations: [72, 76] } as const;

/**
 * Groups come in the order in which their value first appears, and scattered entries are gathered:
 * categories a, b, a give a with two entries, then b with one.
 */
function groupsOf(entries: readonly ArtworkEntry[], field: 'c' | 'setid'): [string, ArtworkEntry[]][] {
  const groups = new Map<string, ArtworkEntry[]>();
  for (const entry of entries) {
    if (!groups.has(entry[field])) groups.set(entry[field], []);
    groups.get(entry[field])?.push(entry);
  }
  return [...groups];
}
