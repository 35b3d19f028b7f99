import type { Point } from '#common/utils/geometry.ts';
import { type ArtworkEntry, type ArtworkKind, artworkPacks, assetPath, searchArtwork } from '#contract/artwork.ts';
import { svgAddress } from '../base/svg-file.ts';
import type { LibraryItem, LibraryPack, LibraryRequest } from '../library/LibraryProvider.ts';
import type { Frame } from './Frame.ts';
import { placeInFrame } from './place-in-frame.ts';

// The libraries of vector pictures, as a frame offers them.

const artwork = () => qz_main.editorController?.use('artworkController');

/** How many icons a search of all sets lists: those that fit best. */
const mostIcons = 12;

export const packsOf = (kind: ArtworkKind, isOffered = (_pack: string) => true): LibraryPack[] =>
  artworkPacks[kind]
    .filter(({ n }) => isOffered(n))
    .map(({ n, l, cover }) => ({ id: n, name: l, icon: svgAddress(assetPath(kind, n, cover)) }));

/** A pack by its categories, or what a search has found in all, by their packs. */
export async function listArtworkItems<Payload>(
  kind: ArtworkKind,
  packs: readonly LibraryPack[],
  { pack, query, allPacks }: Pick<LibraryRequest, 'pack' | 'query' | 'allPacks'>,
  payloadOf: (entry: ArtworkEntry) => Payload,
): Promise<LibraryItem<Payload>[]> {
  const library = (await artwork())?.packs;
  if (!library) throw new Error('The pictures could not be loaded.');
  const names = new Map(packs.map(({ id, name }) => [id, name]));
  const find = async () =>
    kind === 'icons'
      ? searchArtwork(await library.searchAll(kind, query, mostIcons), query).slice(0, mostIcons)
      : library.searchAll(kind, query);
  const found = await (allPacks ? find() : library.list(kind, pack));
  return found
    .filter(({ setid }) => names.has(setid))
    .map((entry) => ({
      label: entry.l,
      thumb: svgAddress(assetPath(kind, entry.setid, entry.n)),
      payload: payloadOf(entry),
      group: (allPacks ? names.get(entry.setid) : entry.c) ?? '',
    }));
}

/** Places artwork in a frame. Never rejects: the user is told what cannot be had. */
export async function placeArtwork(frame: Frame, kind: ArtworkKind, path: string, title: string, at?: Readonly<Point>): Promise<void> {
  const editor = qz_main.editorController;
  if (editor) await (await artwork())?.add(kind, path, title, (placeable) => placeInFrame(editor, frame, placeable, at));
}
