import { defaultFont, fontFamilyOf, quotedFamily } from '../../../common/fonts/local-fonts.ts';

let ruler: OffscreenCanvasRenderingContext2D | undefined;

/** How much room a text takes when it is broken to this width; words stay whole. */
export function measureText(
  text: string,
  fontSize: number,
  most: number,
  weight = 'normal',
): { width: number; height: number; lines: number } {
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  ruler.font = `${weight} ${fontSize}px ${quotedFamily(fontFamilyOf({ fontType: defaultFont }))}, sans-serif`;
  const space = ruler.measureText(' ').width;
  let [lines, line, widest] = [1, 0, 0];
  for (const word of text.split(/\s+/)) {
    const { width } = ruler.measureText(word);
    if (line > 0 && line + space + width > most) {
      lines++;
      line = 0;
    }
    line += (line > 0 ? space : 0) + width;
    widest = Math.max(widest, line);
  }
  return { width: Math.ceil(widest), height: Math.ceil(lines * fontSize * 1.3), lines };
}
