/*
 * Breaks a text greedily into lines at its white space and tells the box that these fill, measured
 * on one canvas context that all calls share.
 */
import { defaultFont, fontFamilyOf, quotedFamily } from '#common/fonts/local-fonts.ts';

let ruler: OffscreenCanvasRenderingContext2D | undefined;

/** The room that a text takes when it is broken to this width; words stay whole. */
export function measureText(
  text: string,
  fontSize: number,
  most: number,
  weight = 'normal',
): { width: number; height: number; lines: string[] } {
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  ruler.font = `${weight} ${fontSize}px ${quotedFamily(fontFamilyOf({ fontType: defaultFont }))}, sans-serif`;
  const space = ruler.measureText(' ').width;
  const lines: string[] = [];
  let [line, widest] = [0, 0];
  for (const word of text.split(/\s+/)) {
    const { width } = ruler.measureText(word);
    // A word wider than `most` gets a line to itself, and the width answered is then larger than
    // `most`.
    const isNew = lines.length === 0 || line + space + width > most;
    line = isNew ? width : line + space + width;
    lines.push(isNew ? word : `${lines.pop()} ${word}`);
    widest = Math.max(widest, line);
  }
  // An empty text still counts as one line, 19 pixels high at size 14.
  return { width: Math.ceil(widest), height: Math.ceil(lines.length * fontSize * 1.3), lines };
}
