import { readFile } from 'node:fs/promises';
import type { WebFace, WebFamily } from '#contract/web-fonts.ts';
import { once, packageFile, readJSONFile } from '../../base/packages.ts';

/** The families that the service has itself, the most popular first. Each is a package, and has its line in `LICENSES.md`. */
const families = `Roboto, Open Sans, Montserrat, Poppins, Lato, Oswald, Raleway, Nunito, DM Sans, Playfair Display, Rubik, Ubuntu,
  Merriweather, Work Sans, Lora, Manrope, Jost, Quicksand, Fira Sans, IBM Plex Sans, Bebas Neue, Space Grotesk, JetBrains Mono,
  Dancing Script, Pacifico, Caveat, Inter, Anton, Bangers, Comic Neue, Cormorant Garamond`.split(/,\s+/);

/** Boards bring this one along, so nobody has to choose it here. */
const unlisted = 'Architects Daughter';

const fonts = new Map([...families, unlisted].map((family) => [family, family.toLowerCase().replaceAll(' ', '-')]));

export const listShelf = (): Promise<WebFamily[]> =>
  Promise.all(
    families.map(async (family) => {
      const { weights, styles } = await describe(fonts.get(family) ?? '');
      const upright = weights.map((weight) => (weight === 400 ? 'regular' : String(weight)));
      const slanted = styles.includes('italic') ? upright.map((name) => `${name.replace('regular', '')}italic`) : [];
      return { family, variants: [...upright, ...slanted] };
    }),
  );

/** The faces of a family in every weight, upright and italic. Nothing for one that is not here. */
export async function shelfFaces(family: string, address: string): Promise<WebFace[] | undefined> {
  const font = fonts.get(family);
  if (!font) return undefined;
  const { weights, styles } = await describe(font);
  const sheets = weights.flatMap((weight) => styles.map((style) => ({ weight, style })));
  const faces = sheets.map(async ({ weight, style }) => {
    const css = await readFile(packageFile(`@fontsource/${font}/${weight}${style === 'italic' ? '-italic' : ''}.css`), 'utf8');
    return Array.from(css.matchAll(/files\/([\w-]+\.woff2)[^;]*;\s*(?:unicode-range: ([^;]+))?/g), ([, file, unicodeRange]) => {
      return { url: `${address}${font}/${file}`, weight: String(weight), style, unicodeRange };
    });
  });
  return (await Promise.all(faces)).flat();
}

/** The font families of the service that the styles of a page name. */
export const familiesIn = (page: string): string[] =>
  [...fonts.keys()].filter((family) => new RegExp(`\\bfont(?:-family)?\\s*:[^;}]{0,200}\\b${family}\\b`).test(page));

/** The font to which a file belongs. */
export const fontOfFile = (file: string): string => [...fonts.values()].find((font) => file.startsWith(`${font}-`)) ?? '';

export async function readShelfFile(font: string, file: string): Promise<Uint8Array | undefined> {
  if (![...fonts.values()].includes(font) || !/^[\w-]+\.woff2$/.test(file)) return undefined;
  try {
    return await readFile(packageFile(`@fontsource/${font}/files/${file}`));
  } catch {
    return undefined;
  }
}

const describe = once((font) => readJSONFile<{ weights: number[]; styles: string[] }>(packageFile(`@fontsource/${font}/metadata.json`)));

/** What a style sheet says of a face. */
export const ruleOf = (family: string, { url, weight, style, unicodeRange }: WebFace) =>
  `@font-face { font-family: ${JSON.stringify(family)}; font-weight: ${weight}; font-style: ${style}; font-display: swap; src: url(${JSON.stringify(url)});${unicodeRange ? ` unicode-range: ${unicodeRange};` : ''} }`;
