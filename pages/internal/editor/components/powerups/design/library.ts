/*
 * Supplies the library with pieces for a design, by pack or by a search through all packs. An item
 * carries only the key of its piece, which `place` hands to the design.
 */
import type { LibraryItem, LibraryProvider } from '../../library/LibraryProvider.ts';
import { getIcons } from './drawing/icons.ts';
import { type Piece, piecePacks, pieceTile } from './pieces.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

interface Key {
  readonly key: string;
}

/**
 * The size of the picture. The config adds 24 to the height for the caption, which makes 112 by
 * 108.
 */
const tile = [112, 84] as const;
const smallTile = { size: [48, 44], hasCaption: false } as const;
const tiles = new Map<string, string>();

/** Texts, shapes, lines and icons for a page. */
export const library: LibraryProvider<QZ_Design_ID, Key> = {
  config: () => ({
    tabs: [
      {
        ...{ id: 'elements', label: 'Elements', searchServer: 'all', searchPlaceholder: 'Search elements' },
        packs: [
          { id: 'common', name: 'Common' },
          ...Object.entries(piecePacks).map(([id, { name }]) => ({ id, name, ...(id === 'icons' && { tile: smallTile }) })),
        ],
        tile: { size: [tile[0], tile[1] + 24], hasCaption: true },
      },
    ],
    ...{ templates: 'design', templatesAlways: true, enterAddsFirst: true, leadingPack: 'common', dropHint: 'Drop me on the design' },
  }),
  commonItems: () =>
    [...piecePacks.texts.pieces(), ...piecePacks.shapes.pieces().slice(0, 6), ...piecePacks.lines.pieces()].map((piece) => itemOf(piece)),
  async list(_comp, { pack, query, allPacks }) {
    // The icons have to be there before their `pieces` are asked for; the other packs need no
    // wait.
    if (allPacks || pack === 'icons') await getIcons();
    const words = query.toLowerCase();
    // An unknown pack gives an empty list, and the query is not used here.
    if (!allPacks) return { items: (piecePacks[pack as keyof typeof piecePacks]?.pieces() ?? []).map((piece) => itemOf(piece)) };
    // In a search the name of the pack takes the place of the piece's own group.
    const names = Object.values(piecePacks).flatMap(({ name, pieces }) => pieces().map((piece) => itemOf(piece, name)));
    return { items: names.filter(({ label }) => label.toLowerCase().includes(words)) };
  },
  place: (comp, { key }, at) => comp.addFromPalette(key, at?.x, at?.y),
};

/** Its tile is drawn once. */
const itemOf = (piece: Piece, group = piece.group ?? ''): LibraryItem<Key> => ({
  ...{ label: piece.label, group, payload: { key: piece.key } },
  // As a getter it puts off the drawing until a tile is wanted, so long lists are cheap to make.
  get thumb() {
    const drawn = tiles.get(piece.key) ?? pieceTile(piece, ...tile);
    tiles.set(piece.key, drawn);
    return drawn;
  },
});
