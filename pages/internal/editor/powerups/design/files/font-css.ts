import { faceFiles } from '#common/fonts/local-fonts.ts';
import { dataAddress } from '#common/media/data-file.ts';
import { fetchFile } from '#common/media/picture-address.ts';
import type { DesignPage } from '#contract/powerups/design.ts';
import { fontSpecs, namesOf, whenFonts } from '../drawing/text/fonts.ts';
import { type Sample, whenPainted } from './painted-fonts.ts';

/** In milliseconds: a text is drawn in another font rather than never, but a file is kept, and a slow line or a busy machine takes its time. */
const patience = 30_000;

/** Style rules with the fonts of a page in them, for a picture that can load none. Once they are here, the browser paints with them. */
export async function fontCss(page: Pick<DesignPage, 'els'>): Promise<string> {
  const specs = fontSpecs(page);
  await whenFonts(specs, patience);
  const texts = new Map<string, string>();
  for (const { font, text = '' } of specs) for (const name of namesOf(font)) texts.set(name, (texts.get(name) ?? '') + text);
  const used = [...document.fonts].flatMap((face) => {
    const letter = face.status === 'loaded' && letterOf(face, texts.get(plain(face.family)) ?? '');
    return letter ? { face, letter } : [];
  });
  const sheets = used.some(({ face }) => !faceFiles.has(face)) ? sourcesInSheets() : new Map<string, string>();
  const rules = used.map(async ({ face, letter }) => {
    const src = await fileOf(faceFiles.get(face) ?? sheets.get(keyOf(face))).catch(console.warn);
    const { weight, style, unicodeRange } = face;
    const family = plain(face.family);
    const css = `@font-face{font-family:"${family}";font-weight:${weight};font-style:${style};unicode-range:${unicodeRange};src:url(${src})}`;
    return src ? { css, sample: { family, weight, style, letter } } : [];
  });
  const made = (await Promise.all(rules)).flat();
  const css = made.map((rule) => rule.css).join('');
  await whenPainted(
    css,
    made.map(({ sample }): Sample => sample),
  );
  return css;
}

/** One of the letters that are written in this face. A family has a face for each script. */
function letterOf({ unicodeRange }: FontFace, text: string): string | undefined {
  const ranges = Array.from(unicodeRange.matchAll(/U\+([\da-f?]+)(?:-([\da-f]+))?/gi), ([, from = '', to]) => [
    Number.parseInt(from.replaceAll('?', '0'), 16),
    Number.parseInt(to ?? from.replaceAll('?', 'f'), 16),
  ]);
  const isInFace = (letter: string) =>
    ranges.some(([from = 0, to = 0]) => from <= (letter.codePointAt(0) ?? 0) && (letter.codePointAt(0) ?? 0) <= to);
  const letters = [...new Set(text)].filter((letter) => letter.trim() && isInFace(letter));
  return letters.find((letter) => /[\p{L}\p{N}]/u.test(letter)) ?? letters[0];
}

/** Several exports in a row have the same fonts. */
const files = new Map<string, Promise<string>>();

async function fileOf(file: ArrayBuffer | string | undefined): Promise<string | undefined> {
  if (typeof file !== 'string') return file && `data:font/woff2;base64,${new Uint8Array(file).toBase64()}`;
  const known = files.get(file);
  if (known) return known;
  const fetched = fetchFile(file).then(async (response) => {
    if (!response.ok) throw new Error(`Could not fetch ${file}`);
    return dataAddress(await response.blob());
  });
  files.set(file, fetched);
  fetched.catch(() => files.delete(file));
  return fetched;
}

const plain = (family: string) => family.replace(/^["']|["']$/g, '');

type Face = Pick<FontFace, 'family' | 'weight' | 'style' | 'unicodeRange'>;

const keyOf = ({ family, weight, style, unicodeRange }: Face): string =>
  [plain(family), weight.replace('normal', '400').replace('bold', '700'), style, unicodeRange.replaceAll(' ', '').toUpperCase()].join('|');

/** Where the faces lie that the style sheets of the window name. */
function sourcesInSheets(): Map<string, string> {
  const sources = new Map<string, string>();
  for (const sheet of document.styleSheets) {
    for (const rule of rulesOf(sheet)) {
      if (!(rule instanceof CSSFontFaceRule)) continue;
      const value = (name: string, usual = '') => rule.style.getPropertyValue(name) || usual;
      const [, address] = /url\("?([^")]+)"?\)/.exec(value('src')) ?? [];
      const face = {
        family: value('font-family'),
        weight: value('font-weight', '400'),
        style: value('font-style', 'normal'),
        unicodeRange: value('unicode-range', 'U+0-10FFFF'),
      };
      if (address) sources.set(keyOf(face), new URL(address, sheet.href ?? document.baseURI).href);
    }
  }
  return sources;
}

/** Those of another host may not be read. */
function rulesOf(sheet: CSSStyleSheet): readonly CSSRule[] {
  try {
    return [...sheet.cssRules];
  } catch {
    return [];
  }
}
