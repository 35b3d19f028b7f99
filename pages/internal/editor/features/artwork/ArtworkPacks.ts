import { QZ_ImageManager } from '#common/managers.ts';
import type { ArtworkEntry, ArtworkKind } from '#contract/artwork.ts';

/** The most pictures of each pack that a search of all packs shows. */
const mostFound = 30;

/** The artwork packs that the service has listed. A pack is fetched once for a window, whoever shows it. */
export class ArtworkPacks {
  private readonly lists = new Map<string, Promise<ArtworkEntry[]>>();

  list(kind: ArtworkKind, pack: string): Promise<ArtworkEntry[]> {
    const key = `${kind}/${pack}`;
    const list = this.lists.get(key) ?? fetchPack(kind, pack);
    this.lists.set(key, list);
    list.catch(() => this.lists.delete(key));
    return list;
  }

  async searchAll(kind: ArtworkKind, text: string, most = mostFound): Promise<ArtworkEntry[]> {
    return (await source()).listArtwork(text, kind, true, most);
  }
}

const source = async () => (globalThis.QZ_ISMAS ? await import('./local-library.ts') : { listArtwork: QZ_ImageManager.listArtwork });

/** Only the answer to a search has to name the packs. */
async function fetchPack(kind: ArtworkKind, pack: string): Promise<ArtworkEntry[]> {
  const entries = await (await source()).listArtwork(pack, kind);
  for (const entry of entries) entry.setid = pack;
  return entries;
}

/** The title of a picture as its caption. */
export function refineCaptionName(title: string): string {
  const words = title.replace('_', ' ').replace('light-bg', ' ').replace('dark-bg', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}
