import { type ArtworkEntry, type ArtworkKind, artworkFolders, artworkPacks, searchArtwork } from '../../../contract/artwork.ts';
import { QZ_ImageManager } from '../../../contract/managers/QZ_ImageManager.ts';
import { text } from '../../../contract/shapes.ts';
import { answer, anybody, form, type Manager } from '../../base/manager.ts';
import { once } from '../../base/packages.ts';
import { sendPublic } from '../../base/send-file.ts';

/** The libraries of shapes, icons and illustrations. They are open to all: a project file needs no account. */
export default {
  calls: {
    QZ_ImageManager: answer(QZ_ImageManager, {
      listArtwork: anybody(async (_service, { pack, kind, searchesAll, limit }) => {
        const most = limit ?? undefined;
        if (!searchesAll) return (await openPack(kind, pack))?.entries.slice(0, most) ?? [];
        const packs = await Promise.all(artworkPacks[kind].map(({ n }) => openPack(kind, n)));
        return packs.flatMap((found) => searchArtwork(found?.entries ?? [], pack).slice(0, most));
      }),
    }),
  },

  paths: Object.fromEntries(
    Object.entries(artworkFolders).map(([kind, folder]) => [
      `GET /files/app/lattico/${folder}/:pack/:file`,
      form(
        { pack: text, file: text },
        anybody(async (_service, { pack, file, reply }) => {
          const picture = (await openPack(kind as ArtworkKind, pack))?.pictures.get(file);
          return sendPublic(reply, 'image/svg+xml', await picture?.draw());
        }),
      ),
    ]),
  ),
} satisfies Manager;

const openPack = (kind: ArtworkKind, pack: string) => (artworkPacks[kind].some(({ n }) => n === pack) ? readPack(pack) : undefined);

const readPack = once(async (setid) => {
  const { sources } = await import('./sources.ts');
  const pictures = new Map((await sources[setid as keyof typeof sources]()).map((picture) => [`${picture.name}.svg`, picture]));
  const entries = Array.from(pictures, ([n, { name, label, category = '', tags = '' }]): ArtworkEntry => {
    return { id: `${setid}/${name}`, n, l: label ?? name.replace(/[-_]/g, ' '), c: category, tags, setid };
  });
  return { pictures, entries };
});
