/** A family of the directory of web fonts. Its variants are called "regular", "italic", "700", "700italic" and so on. */
export interface WebFamily {
  family: string;
  variants: string[];
}

/** One file of a family. */
export interface WebFace {
  url: string;
  weight: string;
  style: string;
  unicodeRange?: string;
}

/** Answers `{ items }`, the most popular family first. */
export const directoryPath = 'webfonts/v1/webfonts';
/** Answers `{ faces }` for a `family`. */
export const facesPath = 'webfonts/faces';

/** Answers the style sheet of a `family`. */
export const stylesPath = 'webfonts/css';

export const largestFont = 10 * 2 ** 20;
export const noFont = 'This file is no font. Choose a TTF, OTF, WOFF or WOFF2 file.';
