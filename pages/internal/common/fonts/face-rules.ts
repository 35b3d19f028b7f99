import { dataAddress } from '../media/data-file.ts';
import { fetchFile } from '../media/picture-address.ts';
import { faceFiles } from './local-fonts.ts';

/** A style rule with the file in it for each of these faces of the window, for where none can be fetched. Nothing for one that has no file. */
export function faceRules(faces: readonly FontFace[]): Promise<(string | undefined)[]> {
  const sheets = faces.some((face) => !faceFiles.has(face)) ? sourcesInSheets() : new Map<string, string>();
  const rule = async (face: FontFace) => {
    const src = await fileOf(faceFiles.get(face) ?? sheets.get(keyOf(face))).catch(console.warn);
    const { weight, style, unicodeRange } = face;
    const family = plainFamily(face.family);
    return (
      src && `@font-face{font-family:"${family}";font-weight:${weight};font-style:${style};unicode-range:${unicodeRange};src:url(${src})}`
    );
  };
  return Promise.all(faces.map(async (face) => (await rule(face)) || undefined));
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

/** A font family as `FontFace` has it, without the quotation marks around it. */
export const plainFamily = (family: string) => family.replace(/^["']|["']$/g, '');

type Face = Pick<FontFace, 'family' | 'weight' | 'style' | 'unicodeRange'>;

const keyOf = ({ family, weight, style, unicodeRange }: Face): string =>
  [plainFamily(family), weight.replace('normal', '400').replace('bold', '700'), style, unicodeRange.replaceAll(' ', '').toUpperCase()].join(
    '|',
  );

/** The address of each font face that the style sheets of the window name. */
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

/** The rules of a style sheet. One of another host may not be read. */
function rulesOf(sheet: CSSStyleSheet): readonly CSSRule[] {
  try {
    return [...sheet.cssRules];
  } catch {
    return [];
  }
}
