/*
 * Finds the pictures of an artwork pack by the pack's id and makes its list of entries. `readPack`
 * calls the pack's function in `sources`, which answers with shapes drawn in code, files of an
 * icon package, icons from a JSON file or generated portraits, all as `StockPicture`. Names,
 * labels and tags are settled when the list is built; the drawing itself is left to each picture's
 * `draw`.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type ArtworkEntry, type ArtworkKind, type artworkPacks, commonIcons } from '#contract/artwork.ts';
import { once, packageFile, readJSONFile } from '../../base/packages.ts';
import { aws, cloudLogos } from './clouds.ts';
import { mobileLayouts, webLayouts } from './layouts.ts';
import { type StockPicture, svg } from './StockPicture.ts';
import { generalShapes, umlShapes } from './shapes.ts';

/** The pictures of a pack by their file names, and its list. */
export const readPack = once(async (setid) => {
  // An id without a source makes the promise fail. If two pictures share a name, the later one
  // takes the place of the earlier, so the entries below have no duplicates.
  const pictures = new Map((await sources[setid as keyof typeof sources]()).map((picture) => [`${picture.name}.svg`, picture]));
  const entries = Array.from(pictures, ([n, { name, label, category = '', tags = '' }]): ArtworkEntry => {
    // Without a label the name is made readable: "start_end" becomes "start end".
    return { id: `${setid}/${name}`, n, l: label ?? name.replace(/[-_]/g, ' '), c: category, tags, setid };
  });
  return { pictures, entries };
});

/** The sources of the pictures of each pack. A new pack also gets its line in `contract/artwork.ts` and in `LICENSES.md`. */
const sources: Record<(typeof artworkPacks)[ArtworkKind][number]['n'], () => StockPicture[] | Promise<StockPicture[]>> = {
  general: () => generalShapes,
  'uml-general': () => umlShapes,
  weblayouts: () => webLayouts,
  mobilelayouts: () => mobileLayouts,
  aws6: aws,
  azure: async () => cloudLogos(await iconSet('logos'), 'microsoft-azure microsoft-icon microsoft-power-bi'),
  'google-cloud': async () =>
    cloudLogos(await iconSet('logos'), 'google-cloud google-cloud-functions google-cloud-run firebase-icon google-maps google-analytics'),
  kubernetes: async () => cloudLogos(await iconSet('logos'), ''),
  default: () => tabler('outline'),
  'tabler-filled': () => tabler('filled'),
  phosphor: () => phosphor(''),
  'phosphor-light': () => phosphor('-light'),
  'phosphor-bold': () => phosphor('-bold'),
  'phosphor-fill': () => phosphor('-fill'),
  'phosphor-duotone': () => phosphor('-duotone'),
  bootstrap5: () => iconSet('bi'),
  'flat-color': () => iconSet('flat-color-icons'),
  iradesign: people,
  emoji,
};

type TablerIcon = { name: string; category: string; tags: unknown[]; styles: object };

async function tabler(style: 'outline' | 'filled'): Promise<StockPicture[]> {
  // Three steps up from the file of one icon is the folder with `icons.json` and `icons`.
  const root = join(packageFile('@tabler/icons/outline/home.svg'), '../../..');
  const icons = Object.values(await readJSONFile<Record<string, TablerIcon>>(join(root, 'icons.json')));
  const pictures = icons
    .filter(({ styles }) => style in styles)
    .map(({ name, category, tags }) => ({
      name,
      category: category || 'Other',
      tags: tags.join(' '),
      draw: () => readFile(join(root, 'icons', style, `${name}.svg`), 'utf8'),
    }));
  // Follows the order of `commonIcons`; a name that this style lacks is passed over.
  const common = commonIcons.split(/\s+/).flatMap((name) => pictures.filter((picture) => picture.name === name));
  // `includes` compares the objects themselves, so the common ones may only be copied with their
  // new category after this. Within a category the order of `icons.json` remains.
  const others = pictures.filter((picture) => !common.includes(picture)).sort((one, other) => one.category.localeCompare(other.category));
  return [...common.map((picture) => ({ ...picture, category: 'Common' })), ...others];
}

type IconSet = {
  width?: number;
  height?: number;
  icons: Record<string, { body: string; width?: number; height?: number; hidden?: boolean }>;
};

/** The pictures of a package of Iconify. */
export const iconSet = once(async (set): Promise<StockPicture[]> => {
  const { icons, ...usual } = await readJSONFile<IconSet>(packageFile(`@iconify-json/${set}/icons.json`));
  // An icon's own size goes before that of its set, and 16 is the last resort: in a set that only
  // states a height of 24, an icon without a size is 16 by 24.
  return Object.entries(icons).flatMap(([name, { body, width = usual.width ?? 16, height = usual.height ?? 16, hidden }]) =>
    hidden ? [] : { name, draw: () => svg(width, height, body) },
  );
});

async function phosphor(ending: string): Promise<StockPicture[]> {
  // Matches any name, if only at its end: "heart-bold" gives "-bold", and "heart" an empty match.
  // "thin" has no pack but must be listed, or "heart-thin" would pass for an icon without a
  // weight.
  const weight = /(-(?:thin|light|bold|fill|duotone))?$/;
  const all = (await iconSet('ph')).filter(({ name }) => name.match(weight)?.[0] === ending);
  // The same icon has the same name in each weight, and only the pack's part of the id differs.
  return all.map((picture) => ({ ...picture, name: picture.name.replace(weight, '') }));
}

/** Skin tones are left out: every colour of an illustration can be replaced. */
async function emoji(): Promise<StockPicture[]> {
  const { categories } = await readJSONFile<{ categories: Record<string, string[]> }>(
    packageFile('@iconify-json/fluent-emoji-flat/metadata.json'),
  );
  const pictures = new Map((await iconSet('fluent-emoji-flat')).map((picture) => [picture.name, picture]));
  // "waving-hand-medium-light" counts as a tone if "waving-hand" exists too. A name that merely
  // ends in "dark" but has no such base stays.
  const isTone = (name: string) => /-(light|medium|dark)$/.test(name) && pictures.has(name.replace(/-(medium-)?(light|medium|dark)$/, ''));
  return Object.entries(categories).flatMap(([category, names]) =>
    names.flatMap((name) => {
      // The metadata may name what `iconSet` left out as hidden; such names are skipped.
      const picture = pictures.get(name);
      return picture && !isTone(name) ? { ...picture, category } : [];
    }),
  );
}

/**
 * The keys are the names of faces in the drawing style, the values become category and label.
 */
const moods = { smile: 'Smiling', calm: 'Calm', explaining: 'Explaining', smileBig: 'Laughing', concerned: 'Concerned' };

/** Every head in some moods; the name decides on the colours, so a picture is always the same. */
async function people(): Promise<StockPicture[]> {
  // Loaded here, so that the avatar library is needed only when this pack is asked for.
  const [{ createAvatar }, style] = await Promise.all([import('@dicebear/core'), import('@dicebear/open-peeps')]);
  // The heads come from the style's own schema; if it lists none, the pack is empty.
  const heads = (style.schema.properties?.head as { default: string[] } | undefined)?.default ?? [];
  return Object.entries(moods).flatMap(([face, category]) =>
    heads.map((head) => {
      const name = `${head}-${face}`;
      // Head and face are lists of one, which leaves the seed no choice in them.
      const options = { seed: name, head: [head as never], face: [face as never], maskProbability: 0, size: 240 };
      // A head called "longHair2" would be labelled "Smiling, long hair 2".
      const label = `${category}, ${head.replace(/[A-Z]|\d+/g, (start) => ` ${start.toLowerCase()}`)}`;
      return { name, label, category, tags: 'person avatar user portrait', draw: () => createAvatar(style, options).toString() };
    }),
  );
}
