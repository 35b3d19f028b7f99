import { faceRules, plainFamily } from '#common/fonts/face-rules.ts';
import type { DesignPage } from '#contract/powerups/design.ts';
import { faceNames, fontSpecs, whenFonts } from '../drawing/text/fonts.ts';
import { type FaceSample, whenPainted } from './painted-fonts.ts';

/** In milliseconds: a text is drawn in another font rather than never, but a file is kept, and a slow line or a busy machine takes its time. */
const patience = 30_000;

/** Style rules with the fonts of a page in them, for a picture that can load none. Once they are here, the browser paints with them. */
export async function fontCss(page: Pick<DesignPage, 'els'>): Promise<string> {
  const specs = fontSpecs(page);
  await whenFonts(specs, patience);
  const texts = new Map<string, string>();
  for (const { font, text = '' } of specs) for (const name of faceNames(font)) texts.set(name, (texts.get(name) ?? '') + text);
  const used = [...document.fonts].flatMap((face) => {
    const letter = face.status === 'loaded' && letterOf(face, texts.get(plainFamily(face.family)) ?? '');
    return letter ? { face, letter } : [];
  });
  const rules = await faceRules(used.map(({ face }) => face));
  const made = used.flatMap(({ face: { family, weight, style }, letter }, index) => {
    const css = rules[index];
    return css ? { css, sample: { family: plainFamily(family), weight, style, letter } } : [];
  });
  const css = made.map((rule) => rule.css).join('');
  await whenPainted(
    css,
    made.map(({ sample }): FaceSample => sample),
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
