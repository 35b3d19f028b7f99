import { giveWay } from '../utils/next-frame.ts';

/** The fonts that ship with the application, each at least with its regular and its bold face: see `weightsOf`. */
const sheets: { readonly [family: string]: () => Promise<unknown>[] } = {
  'Architects Daughter': () => [import('@fontsource/architects-daughter/400.css')],
  Caveat: () => [import('@fontsource/caveat/400.css'), import('@fontsource/caveat/700.css')],
  Lato: () => [
    import('@fontsource/lato/100.css'),
    import('@fontsource/lato/300.css'),
    import('@fontsource/lato/400.css'),
    import('@fontsource/lato/700.css'),
    import('@fontsource/lato/900.css'),
  ],
  'Open Sans': () => [
    import('@fontsource/open-sans/300.css'),
    import('@fontsource/open-sans/400.css'),
    import('@fontsource/open-sans/500.css'),
    import('@fontsource/open-sans/600.css'),
    import('@fontsource/open-sans/700.css'),
    import('@fontsource/open-sans/800.css'),
  ],
  Roboto: () => [import('@fontsource/roboto/400.css'), import('@fontsource/roboto/700.css')],
  'Source Sans Pro': () => [
    import('@fontsource/source-sans-pro/200.css'),
    import('@fontsource/source-sans-pro/300.css'),
    import('@fontsource/source-sans-pro/400.css'),
    import('@fontsource/source-sans-pro/600.css'),
    import('@fontsource/source-sans-pro/700.css'),
    import('@fontsource/source-sans-pro/900.css'),
  ],
  Ubuntu: () => [import('@fontsource/ubuntu/400.css'), import('@fontsource/ubuntu/700.css')],
};

/** More fonts that ship with the application, as a window without a service can fetch none: those of designs and of ready-made pieces. */
const spares: typeof sheets = {
  Anton: () => [import('@fontsource/anton/400.css')],
  Bangers: () => [import('@fontsource/bangers/400.css')],
  'Comic Neue': () => [import('@fontsource/comic-neue/400.css'), import('@fontsource/comic-neue/700.css')],
  'Cormorant Garamond': () => [import('@fontsource/cormorant-garamond/400.css'), import('@fontsource/cormorant-garamond/700.css')],
  Inter: () => [
    import('@fontsource/inter/300.css'),
    import('@fontsource/inter/400.css'),
    import('@fontsource/inter/500.css'),
    import('@fontsource/inter/600.css'),
    import('@fontsource/inter/700.css'),
    import('@fontsource/inter/800.css'),
    import('@fontsource/inter/900.css'),
  ],
  'JetBrains Mono': () => [import('@fontsource/jetbrains-mono/400.css'), import('@fontsource/jetbrains-mono/700.css')],
  Pacifico: () => [import('@fontsource/pacifico/400.css')],
  'Playfair Display': () => [import('@fontsource/playfair-display/400.css'), import('@fontsource/playfair-display/700.css')],
};

/** The families that every window can have. */
export const shippedFamilies: readonly string[] = Object.keys({ ...sheets, ...spares });

/** The family of each built-in font, by the id that components store. Those without a sheet are the system's. */
const families = new Map(
  Object.entries({
    architectsdaughter: 'Architects Daughter',
    caveat: 'Caveat',
    lato: 'Lato',
    opensans: 'Open Sans',
    sourcesanspro: 'Source Sans Pro',
    ubuntu: 'Ubuntu',
    roboto: 'Roboto',
    cartoonist: 'Cartoonist',
    blokletters: 'Blokletters',
    arial: 'Arial',
    times: 'Times New Roman',
    courier: 'Courier New',
  }),
);

/** What the window itself is written in, as `index.css` has it. */
const windowFont = 'Inter Variable';

export const defaultFont = 'sourcesanspro';

/** The weights of a font, as components store them. */
export type FontWeight = 'normal' | 'bold' | '100' | '200' | '300' | '500' | '600' | '800' | '900';

const weights: { readonly [family: string]: readonly FontWeight[] } = {
  Lato: ['100', '300', 'normal', 'bold', '900'],
  'Open Sans': ['300', 'normal', '500', '600', 'bold', '800'],
  'Source Sans Pro': ['200', '300', 'normal', '600', 'bold', '900'],
};

/** The weights that a family has, the lightest first. */
export const weightsOf = (family: string): readonly FontWeight[] => weights[family] ?? ['normal', 'bold'];

/** Fetches them before one is chosen: a text is measured at once in its new letters. */
export async function fetchWeights(family: string): Promise<void> {
  await whenSheetReady(family);
  await Promise.allSettled(weightsOf(family).map((weight) => document.fonts.load(`${weight} 1em ${quotedFamily(family)}`)));
}

/** The ids of the fonts that users choose from; the other built-in ones only show what was written in them. */
export const listedFonts: readonly string[] = ['architectsdaughter', 'caveat', 'lato', 'opensans', defaultFont];

/** The font of a component, as its properties name it. */
export interface FontChoice {
  readonly fontType?: string;
  readonly isGoogleFontUsed?: boolean;
}

/** The second standard font of boards is a web font, also where a component does not say so. */
export const isJost = (fontType: string): boolean => fontType === 'jost' || fontType === 'Jost';

/** The family that texts are drawn in. A font that this version or this project lacks gives way to the default. */
export function fontFamilyOf({ fontType = '', isGoogleFontUsed }: FontChoice): string {
  if (isJost(fontType)) return 'Jost';
  return isGoogleFontUsed || uploaded.has(fontType) ? fontType : (families.get(builtInFontId(fontType)) ?? 'Source Sans Pro');
}

export const isKnownFont = ({ fontType = '', isGoogleFontUsed = false }: FontChoice): boolean =>
  isGoogleFontUsed || isJost(fontType) || uploaded.has(fontType) || families.has(builtInFontId(fontType));

/** A family as CSS names it. */
export const quotedFamily = (family: string): string => `"${family.replace(/["\\\n\r\f]/g, '')}"`;

/** How the file of each uploaded font is fetched, by its family. */
const uploaded = new Map<string, () => Promise<ArrayBuffer>>();
const uploadedFaces = new Map<string, FontFace>();

/** The file, or its address, of each face that no style sheet names. */
export const faceFiles = new WeakMap<FontFace, ArrayBuffer | string>();

/** Adds an uploaded font family; its file is fetched when a text needs it. */
export function addCustomFamily(family: string, fetchFile: () => Promise<ArrayBuffer>): void {
  removeCustomFamily(family);
  uploaded.set(family, fetchFile);
}

/** The file of a family that somebody has uploaded. Of any other there is none. */
export function uploadedFile(family: string): Promise<ArrayBuffer | undefined> | undefined {
  const fileOf = (face: FontFace | undefined) => face && (faceFiles.get(face) as ArrayBuffer | undefined);
  return uploaded.has(family) ? request(family).loaded.then(() => fileOf(uploadedFaces.get(family))) : undefined;
}

/** Fetches that file without telling the page of the family. Each upload has a way of its own. */
export const uploadOf = (family: string): (() => Promise<ArrayBuffer>) | undefined => uploaded.get(family);

export function removeCustomFamily(family: string): void {
  const face = uploadedFaces.get(family);
  if (face) document.fonts.delete(face);
  for (const known of [uploaded, uploadedFaces, requested]) known.delete(family);
}

const idsByName = new Map([...Array.from(families, ([id, name]) => [name, id] as const), ['SourceSans Pro', defaultFont]]);

/** The id of a built-in font that is called by its name; any other text stays. */
export function builtInFontId(name: string): string {
  return idsByName.get(name) ?? name;
}

/** In milliseconds: a text appears in another font rather than late. */
const sheetTime = 5000;
const faceTime = 3000;
/** A family that could not be had is asked for again, but not at every drawing. */
const retryTime = 30_000;

/** Whether the sheet of a family has loaded: however long that takes, and as far as is known in time. */
interface Request {
  readonly loaded: Promise<boolean>;
  inTime: Promise<boolean>;
}
const requested = new Map<string, Request>();

/** Loads fonts. Resolves when texts in these families can be drawn and measured; false when one of them could not be loaded. */
export async function loadFonts(names: readonly string[]): Promise<boolean> {
  const found = await Promise.all(names.map(whenSheetReady));
  await whenFontsUsable(names);
  return !found.includes(false);
}

/** Resolves to whether the style sheet of a family has loaded. A font of the system has none and is there at once. */
export const whenSheetReady = (family: string): Promise<boolean> => request(family).inTime;

function request(family: string): Request {
  const known = requested.get(family);
  if (known) return known;
  const loaded = loadFamily(family).then(
    async () => {
      // The browser lays out and paints all texts anew once it hears of a family. So the next frame only has to paint them.
      document.body.getBoundingClientRect();
      // Whoever waits for the family may have much to do with it, too.
      await giveWay();
      return true;
    },
    () => false,
  );
  const request = { loaded, inTime: Promise.race([loaded, wait(sheetTime).then(() => false)]) };
  requested.set(family, request);
  void loaded.then(async (isThere) => {
    // A sheet that comes after the wait counts from then on.
    request.inTime = loaded;
    if (isThere) return;
    await wait(retryTime);
    requested.delete(family);
  });
  return request;
}

/** The name under which a family has every weight and true italics. Other texts keep the few faces that ship of it. */
export const fullFamily = (family: string): string => (Object.hasOwn(sheets, family) ? `${family} Full` : family);

/** Loads all weights of a family, for texts that may have any of them and callers with a time limit of their own. */
export async function whenWeightsLoaded(family: string): Promise<void> {
  await Promise.all([...new Set([family, fullFamily(family)])].map((name) => request(name).loaded));
}

async function addFromDirectory(family: string, name = family): Promise<void> {
  const { addWebFamily } = await import('./web-fonts.ts');
  const faces = await addWebFamily(family, name);
  for (const [face, url] of faces) faceFiles.set(face, url);
  tellOf(faces.flatMap(([face]) => (face.status === 'loaded' ? face : [])));
}

/** The browser tells only of faces that it has fetched for a text, and what was measured without these has other words now. */
function tellOf(fontfaces: readonly FontFace[]): void {
  document.fonts.dispatchEvent(Object.assign(new Event('loadingdone'), { fontfaces }));
}

async function loadFamily(family: string): Promise<unknown> {
  const fetchFile = uploaded.get(family);
  if (fetchFile) {
    const file = await fetchFile();
    const face = await new FontFace(quotedFamily(family).slice(1, -1), file).load();
    faceFiles.set(face, file);
    uploadedFaces.set(family, face);
    document.fonts.add(face);
    return tellOf([face]);
  }
  if (idsByName.has(family)) return Promise.all(sheets[family]?.() ?? []);
  const shipped = Object.keys(sheets).find((each) => fullFamily(each) === family);
  return addFromDirectory(shipped ?? family, family).catch((error) => {
    if (!Object.hasOwn(spares, family)) throw error;
    return Promise.all(spares[family]?.() ?? []);
  });
}

/** Whether the page has heard of a family, be it by a style sheet or a face. */
export function isFontNamed(family: string): boolean {
  const name = quotedFamily(family);
  return [...document.fonts].some((face) => quotedFamily(face.family) === name);
}

/** Whether texts in a font are drawn in its own letters. The browser says so of every family that the page has not heard of. */
export const isFontThere = (family: string, weight = 400): boolean =>
  isFontNamed(family) && document.fonts.check(`${weight} 1em ${quotedFamily(family)}`);

/**
 * Loads fonts for a page on which much is written. The browser lays out each of its texts anew whenever it hears of another family, and, while some
 * letters of their own family were never fetched, with each face that loads: so it hears of all that users choose from before, and fetches
 * those letters, too.
 */
export async function loadFontsAhead(names: readonly string[]): Promise<void> {
  const listed = listedFonts.map((fontType) => whenSheetReady(fontFamilyOf({ fontType })));
  // Every panel in which one may write an emoji has the first of these sheets, and the second comes with the first icon.
  const signs = [import('@infolektuell/noto-color-emoji/index.css'), import('./icon-faces.css')];
  await Promise.allSettled([loadFonts(names), ...listed, ...signs]);
  const shipped = new Set([windowFont, ...names.filter((name) => Object.hasOwn(sheets, name))].map(quotedFamily));
  const isUsual = ({ family, weight }: FontFace) => shipped.has(quotedFamily(family)) && ['400', '700', '100 900'].includes(weight);
  await Promise.allSettled([...document.fonts].filter(isUsual).map((face) => face.load()));
}

/** Resolves when the regular and bold faces of these families are loaded, or cannot be had in time. */
export async function whenFontsUsable(names: readonly string[]): Promise<void> {
  if (names.length === 0) return;
  const quoted = names.map(quotedFamily);
  const faces = quoted.flatMap((name) => [document.fonts.load(`1em ${name}`), document.fonts.load(`700 1em ${name}`)]);
  await Promise.race([Promise.allSettled(faces), wait(faceTime)]);
}

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** The family that CSS has for a stored font. */
export function getCSSFontFamily(id: string): string {
  const fontType = id === 'Hand-written font' ? 'architectsdaughter' : id;
  return isKnownFont({ fontType }) ? fontFamilyOf({ fontType }) : fontType;
}
