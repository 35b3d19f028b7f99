/** A family of the directory of web fonts. Its variants are called "regular", "italic", "700", "700italic" and so on. */
export interface WebFamily {
  family: string;
  variants: string[];
}

/** A font file of a family. */
export interface WebFace {
  url: string;
  weight: string;
  style: string;
  unicodeRange?: string;
}

/** The path that answers the directory of web fonts as `{ items }`, the most popular family first. */
export const directoryPath = 'webfonts/v1/webfonts';
/** The path that answers the font files of a `family` as `{ faces }`. */
export const facesPath = 'webfonts/faces';

/** The path that answers the style sheet of a `family`. */
export const stylesPath = 'webfonts/css';

export const largestFont = 10 * 2 ** 20;
export const noFont = 'This file is no font. Choose a TTF, OTF, WOFF or WOFF2 file.';
