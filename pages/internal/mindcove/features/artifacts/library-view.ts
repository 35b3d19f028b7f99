import './library.css';
import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import { canViewPictures, viewPictures } from '#common/utils/loading.ts';
import { searchField } from '#common/widgets/controls.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { type ArtifactEntry, artifactCategories } from '#contract/artifact-library.ts';
import type { Placeable } from '#editor/canvas/input/start-placing.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import type { ArtifactQuery, QZ_ArtifactLibrary } from './QZ_ArtifactLibrary.ts';

interface Row {
  readonly label: string;
  readonly icon: IconName;
  readonly query: ArtifactQuery;
  readonly text?: string;
}

const [games, ...others] = artifactCategories.map(({ v, l, i, d }): Row => ({ label: l, icon: i, text: d, query: { category: v } })) as [
  Row,
  ...Row[],
];

const facets: readonly Row[] = [
  { label: 'Most used', icon: 'star', query: {} },
  { label: 'Newest', icon: 'history', query: { sort: 'new' } },
  games,
];

const team: Row = { label: 'Your team', icon: 'users', text: 'Artifacts your team published to the library.', query: { team: true } };

/** The content of the menu. `done` closes it; `drag` brings what a press on a card has picked to where it is dropped. */
export function libraryMenu(library: QZ_ArtifactLibrary, done: () => void, drag: Drag): unknown {
  const search = { value: library.typed, write: (text: string) => library.search(text) };
  const { pickerComp: tile } = library;
  const addFirst = library.takeFirst(({ id }) => {
    done();
    void library.install(id);
  });
  return html`<div class="board-search" @keydown=${addFirst}>${searchField('Search artifacts', search)}</div>
    <nav class="qz-scroll" aria-label="Categories">${libraryRows(library)}</nav>
    <div class="qz-scroll board-found" @scroll=${library.followScroll}>
      ${tile ? html`<p class="qz-quiet" role="status">Choose what “${tile.getFrameTitle()}” becomes.</p>` : nothing}
      ${libraryCards(library, done, drag)}
      ${tile || !offersAI() ? nothing : html`<button class="qz-btn artifact-own" @click=${() => makeOwn(library, done)}>${icon('sparkles')}Make your own</button>`}
    </div>`;
}

/** What nobody has published yet, by the words that were searched for. */
function makeOwn(library: QZ_ArtifactLibrary, done: () => void): void {
  done();
  const words = library.searchText;
  const ask = (tile: QZ_Component) => (tile as QZ_Artifact_ID).openGeneratePrompt(words);
  void library.editor.addIdeaComp('QZ_Artifact_ID', ask);
}

type Drag = (press: PointerEvent, load: () => Promise<Placeable | null>) => void;

/** The rows beside the cards. */
function libraryRows(library: QZ_ArtifactLibrary): unknown {
  const isOpen = (query: ArtifactQuery) => !library.searchText && JSON.stringify(query) === JSON.stringify(library.query);
  const row = ({ label, icon: name, query, text }: Row) =>
    html`<button class="qz-row" title=${text ?? nothing} aria-current=${isOpen(query)} @click=${() => library.setQuery(query)}>
      ${icon(name)}<span class="qz-clip">${label}</span>
    </button>`;
  const isFilled = ({ query: { category } }: Row) => !category || (library.filled?.includes(category) ?? false);
  const categories = others.filter(isFilled);
  return [
    facets.filter(isFilled).map(row),
    categories.length > 0 ? html`<h3>Categories</h3>` : nothing,
    categories.map(row),
    html`<h3>People</h3>`,
    row(team),
  ];
}

function libraryCards(library: QZ_ArtifactLibrary, done: () => void, drag: Drag): unknown {
  const install = (entry: ArtifactEntry) => {
    done();
    void library.install(entry.id);
  };
  const load = (entry: ArtifactEntry) => async (): Promise<Placeable | null> => {
    const tile = (await library.editor.newComponent('QZ_Artifact_ID')) as QZ_Artifact_ID | null;
    tile?.fillFromLibrary(entry);
    return tile && { components: [tile], add: (x, y) => void library.install(entry.id, { x, y }) };
  };
  const card = (entry: ArtifactEntry) => html`<article class="artifact-card">
    <button
      class="artifact-card-add"
      aria-label="Add ${entry.name}"
      @click=${() => install(entry)}
      @pointerdown=${(event: PointerEvent) => library.pickerComp || drag(event, load(entry))}
    ></button>
    ${entry.thumbnailUrl ? html`<img src=${entry.thumbnailUrl} alt="" loading="lazy">` : html`<span class="artifact-card-blank">${icon('apps', 'large')}</span>`}
    <b class="qz-clip">${entry.name}</b><span class="qz-quiet">${entry.description}</span>
    ${moreOf(library, entry)}
  </article>`;
  const none = library.searchText ? `Nothing is called “${library.searchText}”.` : 'There is nothing here yet.';
  return html`<div class="artifact-cards">${library.items.map(card)}</div>
    ${library.drawFoot(none)}`;
}

function moreOf(library: QZ_ArtifactLibrary, entry: ArtifactEntry): unknown {
  const items: MenuItem[] = [
    ...(entry.largeThumbnailUrl && canViewPictures()
      ? [{ label: 'Look at it', icon: 'photo' as const, run: () => look(library, entry) }]
      : []),
    ...(entry.canEdit
      ? [
          { label: 'Edit details…', icon: 'pencil' as const, run: () => void library.openEdit(entry) },
          { label: 'Remove from the library…', icon: 'trash' as const, run: () => void library.deleteEntry(entry) },
        ]
      : []),
  ];
  if (items.length === 0) return nothing;
  const open = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items);
  return html`<button class="qz-tool artifact-card-more" aria-label="More about ${entry.name}" aria-haspopup="menu" @click=${open}>${icon('dots')}</button>`;
}

/** All that have a picture, from this one on. */
function look(library: QZ_ArtifactLibrary, entry: ArtifactEntry): void {
  const shown = library.items.filter(({ largeThumbnailUrl }) => largeThumbnailUrl);
  const pictures = shown.map(({ id, largeThumbnailUrl: src, thumbnailUrl: fallback, name, description: sub }) => ({
    src,
    fallback,
    href: src,
    name,
    sub,
    action: { label: 'Add to board', run: () => void library.install(id) },
  }));
  void viewPictures(pictures, shown.indexOf(entry));
}
