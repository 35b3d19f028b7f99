/*
 * Feeds the library panel of a design: it lists pieces and colour cards, searches them, and puts a
 * chosen one onto the design. Pieces pass through `listed`, which waits for fonts and drawings
 * before it makes the items, and their tiles are drawn only when `thumb` is read. The payload
 * decides what placing does: a `key` adds a piece, a `card` recolours the design.
 */
import { matchesSearch } from '#contract/search.ts';
import { colorThumb } from '../../components/library/color-thumb.ts';
import type { LibraryItem, LibraryProvider } from '../../components/library/LibraryProvider.ts';
import { sought } from '../../components/library/sought.ts';
import type { Design } from './Design.ts';
import { getIcons } from './drawing/icons.ts';
import { fontSpecs, whenFonts } from './drawing/text/fonts.ts';
import type { LibraryPiece } from './library/builders.ts';
import { LIBRARY, libraryItem, type PiecePack } from './library/catalogue.ts';
import { libraryTile, pieceElements } from './library/placing.ts';
import { canDraw, untilDrawn } from './Needs.ts';
import { COLOR_CARDS } from './themes/recoloring.ts';

/** A piece, or the name of a colour card. */
type Payload = { readonly key: string } | { readonly card: string };

/**
 * Width and height of a drawn tile, in the 4:3 of `somePage`. The panel's tile is 24 higher, 114,
 * and has a caption.
 */
const tile = [120, 90] as const;
const smallTile = { size: [48, 44], hasCaption: false } as const;
/**
 * Finished tiles by piece key, shared by the providers that `libraryOf` makes, so two pieces with
 * one key would show the same picture.
 */
const tiles = new Map<string, string>();

const common = ['text-heading', 'text-subheading', 'text-body', 'shape:rect', 'shape:ellipse', 'line-arrow', 'line-connected'];

/** The library of a design: all pieces of these packs, and the colours that its page can have. */
export const libraryOf = (packs: readonly PiecePack[], find = libraryItem): LibraryProvider<Design, Payload> => ({
  // `list` compares with the ids `colours` and `icons`, so they have to change in both places.
  config: () => ({
    tabs: [
      {
        id: 'elements',
        label: 'Elements',
        searchServer: 'all',
        searchPlaceholder: 'Search elements',
        packs: [
          { id: 'common', name: 'Common', sign: 'star' },
          ...packs.map(({ id, name, icon }) => ({ id, name, sign: icon, ...(id === 'icons' && { tile: smallTile }) })),
        ],
        tile: { size: [112, tile[1] + 24], hasCaption: true },
      },
      {
        id: 'colours',
        label: 'Colours',
        searchPlaceholder: 'Search colours',
        hasColors: true,
        packs: [{ id: 'colours', name: 'Colours' }],
        tile: { size: [112, 68], hasCaption: true },
      },
    ],
    templates: 'design',
    templatesAlways: true,
    enterAddsFirst: true,
    leadingPack: 'common',
    dropHint: 'Drop me on the design',
  }),
  // Looks in the whole catalogue, whichever packs were given; a key that is not found is left out.
  commonItems: () => listed(common.flatMap((key) => libraryItem(key) ?? [])),
  usedItems(payloads) {
    // `Object` turns null into an empty object, so a payload without a key becomes the text
    // `undefined` instead of throwing.
    const keys = payloads.map((payload) => String(Object(payload).key));
    // The kept picture of an icon has no letters to lose.
    return listed(keys.flatMap((key) => (key.startsWith('icon:') ? [] : (find(key) ?? []))));
  },
  async list(_comp, { tab, pack, query, allPacks }) {
    if (tab === 'colours') return { items: cards };
    // Has to come before `items` is read, as the icons pack makes its list at that moment.
    if (allPacks || pack === 'icons') await getIcons();
    if (!allPacks) return { items: await listed(packs.find(({ id }) => id === pack)?.items ?? []) };
    const words = sought(query);
    const isCalled = (name: string) => matchesSearch(name, words);
    // The leading space ties a match to the start of a word: tags `pie-chart` become ` pie chart`,
    // which `cha` finds and `hart` does not.
    const isTagged = ({ tags = '' }: LibraryPiece) => ` ${tags.toLowerCase()}`.replaceAll('-', ' ').includes(` ${words}`);
    // A search for charts finds all of them, and first the pack with that name. There are too many icons to begin with those.
    const rank = ({ id, name }: PiecePack) => (id === 'icons' ? 2 : isCalled(name) ? 0 : 1);
    // Sorting is stable and works on a copy, so packs of equal rank keep their order.
    const found = packs
      .toSorted((one, other) => rank(one) - rank(other))
      .map((pack) => {
        const named = pack.items.filter(({ label }) => isCalled(label));
        // A pack called by the search gives all its items, those with a fitting label first. Icons
        // never have rank 0, so they need a label or tag of their own.
        const others = pack.items.filter((item) => !isCalled(item.label) && (rank(pack) === 0 || isTagged(item)));
        return listed([...named, ...others], pack.name);
      });
    // `Promise.all` keeps the order of the packs, whichever is ready first.
    return { items: (await Promise.all(found)).flat() };
  },
  place(comp, payload, at) {
    if ('key' in payload) return comp.addFromPalette(payload.key, at?.x, at?.y);
    const card = COLOR_CARDS.find(({ name }) => name === payload.card);
    return card && comp.applyKitColors(card);
  },
});

/**
 * `cards` is declared further down, which works because `list` reads it only when called.
 */
export const library: LibraryProvider<Design, Payload> = libraryOf(LIBRARY);

const cards = COLOR_CARDS.map((card) => ({ label: card.name, thumb: colorThumb(card), payload: { card: card.name } }));

/** In milliseconds, until pieces show without their letters and icons. */
const patience = 800;
const somePage = { id: '', w: 400, h: 300, bg: 'none', els: [] };

/**
 * Lays out only pieces that have no kept tile and are no icons, to learn which fonts and drawings
 * to wait for. The result still has an item for each piece, in the given order.
 */
async function listed(pieces: readonly LibraryPiece[], group?: string): Promise<LibraryItem<Payload>[]> {
  const drawn = pieces.filter(({ key }) => !tiles.has(key) && !key.startsWith('icon:'));
  const els = drawn.flatMap((piece) => pieceElements(piece, somePage, { x: 0, y: 0 }));
  await Promise.all([whenFonts(fontSpecs({ els }), patience), untilDrawn(els)]);
  return pieces.map((piece) => itemOf(piece, group));
}

/** A library item, whose tile is drawn once, as soon as there are icons and maps. */
function itemOf(piece: LibraryPiece, group = piece.group ?? ''): LibraryItem<Payload> {
  const { key, label } = piece;
  return {
    label,
    group,
    payload: { key },
    // A tile drawn too early is returned but not kept, so the next read draws it again until
    // `canDraw` agrees.
    get thumb() {
      const drawn = tiles.get(key) ?? libraryTile(key, ...tile);
      if (canDraw(piece.els(somePage))) tiles.set(key, drawn);
      return drawn;
    },
  };
}
