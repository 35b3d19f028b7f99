import { plainLetters } from './search.ts';

export type ArtworkKind = 'shapes' | 'icons' | 'illustrations';

/** One picture of a pack, as the service lists it. */
export interface ArtworkEntry {
  id: string;
  /** The file name, the label and the category. */
  n: string;
  l: string;
  c: string;
  tags: string;
  /** The pack. */
  setid: string;
}

export interface ArtworkPack {
  /** The id, which is also the name of its folder. */
  readonly n: string;
  readonly l: string;
  /** The file that stands for the pack. */
  readonly cover: string;
  /** The shapes of the pack carry a caption below them. */
  readonly c?: boolean;
  /** Drawn in black alone. */
  readonly isPlain?: boolean;
}

/** The packs of each library; the first shows when none is chosen. */
export const artworkPacks = {
  shapes: [
    { n: 'general', l: 'Flowchart and basics', cover: 'decision.svg' },
    { n: 'uml-general', l: 'UML', cover: 'class.svg' },
    { n: 'weblayouts', l: 'Web layouts', cover: 'landing_page.svg', c: true },
    { n: 'mobilelayouts', l: 'Mobile layouts', cover: 'feed.svg', c: true },
    { n: 'aws6', l: 'AWS', cover: 'AWSLambda.svg', c: true },
    { n: 'azure', l: 'Azure', cover: 'microsoft-azure.svg', c: true },
    { n: 'google-cloud', l: 'Google Cloud', cover: 'google-cloud.svg', c: true },
    { n: 'kubernetes', l: 'Kubernetes', cover: 'kubernetes.svg', c: true },
  ],
  icons: [
    { n: 'default', l: 'Tabler', cover: 'home.svg', isPlain: true },
    { n: 'tabler-filled', l: 'Tabler filled', cover: 'home.svg', isPlain: true },
    { n: 'phosphor', l: 'Phosphor', cover: 'house.svg', isPlain: true },
    { n: 'phosphor-light', l: 'Phosphor light', cover: 'house.svg', isPlain: true },
    { n: 'phosphor-bold', l: 'Phosphor bold', cover: 'house.svg', isPlain: true },
    { n: 'phosphor-fill', l: 'Phosphor filled', cover: 'house.svg', isPlain: true },
    { n: 'phosphor-duotone', l: 'Phosphor duotone', cover: 'house.svg', isPlain: true },
    { n: 'bootstrap5', l: 'Bootstrap', cover: 'house.svg', isPlain: true },
    { n: 'flat-color', l: 'Flat colour', cover: 'home.svg' },
  ],
  illustrations: [
    { n: 'iradesign', l: 'People', cover: 'afro-smile.svg' },
    { n: 'emoji', l: 'Emoji and things', cover: 'rocket.svg' },
  ],
} as const satisfies Record<ArtworkKind, readonly ArtworkPack[]>;

/** The icons that screens need most, which stand first. */
export const commonIcons = `home search user users settings mail phone lock eye heart star bell calendar clock map-pin shopping-cart credit-card camera
  photo file folder link share download upload pencil trash filter menu-2 dots check x plus minus chevron-up chevron-down chevron-left
  chevron-right arrow-left arrow-right info-circle alert-triangle`;

export const artworkFolders = { shapes: 'shapes', icons: 'svg', illustrations: 'illustrations' } as const;

/** What components store of a picture. */
export const assetPath = (kind: ArtworkKind, pack: string, file: string): string => `/${artworkFolders[kind]}/${pack}/${file}`;

/** What an image that is added to a board shows until it gets a picture. */
export const placeholderPicture = 'images/mindcove/components/imagecomp/placeholder.jpg';

/** Whether the pack of a shape, named by its path or address, has its captions below the picture. */
export function isShapeCaption(path: string): boolean {
  const packs: readonly ArtworkPack[] = artworkPacks.shapes;
  return packs.find(({ n }) => n === path.split('/').at(-2))?.c ?? false;
}

/** Whether an address is that of an icon in a single colour, which can be replaced by any other. */
export function isPlainIcon(address: string): boolean {
  const packs: readonly ArtworkPack[] = artworkPacks.icons;
  const pack = /\/svg\/([\w-]+)\/[^/]+\.svg$/.exec(address)?.[1];
  return packs.find(({ n }) => n === pack)?.isPlain ?? false;
}

/** The entries in which every word of the text occurs: first those that are called so, then those that only have it as a tag. */
export function searchArtwork<Entry extends { l: string | null; tags?: string | null }>(entries: readonly Entry[], text: string): Entry[] {
  const words = [...new Set(plainLetters(text).split(/[\s_-]+/))];
  const found = entries.flatMap((entry) => {
    const label = plainLetters(entry.l ?? '');
    if (words.every((word) => label.includes(word))) return { entry, rank: label.length + (label.startsWith(words[0] ?? '') ? 0 : 100) };
    const all = `${label} ${plainLetters(entry.tags ?? '')}`;
    return words.every((word) => all.includes(word)) ? { entry, rank: 1000 } : [];
  });
  return found.sort((one, other) => one.rank - other.rank).map(({ entry }) => entry);
}
