import { addCustomFamily, type FontChoice, fontFamilyOf, isKnownFont, quotedFamily, whenSheetReady } from '#common/fonts/local-fonts.ts';
import { fetchFile, pictureAddress } from '#common/media/picture-address.ts';
import { clamp } from '#contract/clamp.ts';
import { getVariantRows } from './font-variants.ts';

export interface FontInfo {
  /** What is drawn with. */
  readonly family: string;
  readonly name: string;
  readonly source: 'Built-in' | 'Google Fonts' | 'Uploaded font';
  readonly variants: readonly string[];
}

/** The files whose faces this window knows. Each has a family of its own, so two of one name do not meet. */
const registered = new Set<string>();

/** A font of the project outranks an uploaded file of the same name. */
export function getFontInfo(choice: Required<FontChoice> & { readonly fileID: string }): FontInfo {
  const { fontType, isGoogleFontUsed, fileID } = choice;
  const fonts = globalThis.qz_main?.fontController;
  const info = (family: string, name: string, source: FontInfo['source'], variants: readonly string[] = []) => ({
    family,
    name: name.replace(/["']/g, ''),
    source,
    variants,
  });
  if (isGoogleFontUsed) return info(fontType, fontType, 'Google Fonts', fonts?.getGoogleFontVariants(fontType));
  if (fileID && !isKnownFont(choice)) return info(familyOfFile(fileID), fontType, 'Uploaded font');
  return info(fontFamilyOf(choice), fontFamilyOf(choice), fonts?.customFonts.has(fontType) ? 'Uploaded font' : 'Built-in');
}

function familyOfFile(fileID: string): string {
  const family = `file ${fileID}`;
  const load = async () => (await fetchFile(pictureAddress(fileID))).arrayBuffer();
  if (!registered.has(family) && !fileID.includes(':')) addCustomFamily(family, load);
  registered.add(family);
  return family;
}

/** Ends when all faces are there that can be had, and for a font of the directory the list of them. */
export async function loadFaces({ family, source, variants }: FontInfo): Promise<void> {
  if (source === 'Google Fonts' && variants.length === 0) {
    const fonts = await globalThis.qz_main?.editorController?.use('fontController');
    await fonts?.fetchDirectory().catch(() => {});
  }
  await whenSheetReady(family);
  await Promise.allSettled(
    getVariantRows(variants).map(({ style, weight }) => document.fonts.load(`${style} ${weight} 16px ${quotedFamily(family)}`)),
  );
}

/** The extents of a font in multiples of its size: the height of a line, and how far glyphs overhang on either side. */
export interface Extents {
  readonly line: number;
  readonly left: number;
  readonly right: number;
}

const [LINE_HEIGHT, LINE_MAX] = [1.25, 2];
let measuring: OffscreenCanvasRenderingContext2D | null | undefined;

export function fontExtents(family: string, text: string): Extents {
  measuring ??= new OffscreenCanvas(1, 1).getContext('2d');
  if (!measuring) return { line: LINE_HEIGHT, left: 0, right: 0 };
  measuring.font = `100px ${quotedFamily(family)}`;
  const ink = measuring.measureText(text);
  return {
    line: clamp((ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent) / 100, LINE_HEIGHT, LINE_MAX),
    left: Math.max(0, ink.actualBoundingBoxLeft / 100),
    right: Math.max(0, (ink.actualBoundingBoxRight - ink.width) / 100),
  };
}
