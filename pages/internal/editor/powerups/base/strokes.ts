import { type SVGTemplateResult, svg } from 'lit';

/** How wide a letter of a text is on average, in heights of the letters. */
const letterWidth = 0.45;

/** Letters that are as wide as high, as those of Japanese, Chinese and Korean. */
const wideLetters = /[\u1100-\u115f\u2e80-\ud7a3\uf900-\ufaff\uff01-\uff60]/g;

/** About how wide a text is in one line. */
export const widthOfWords = (text: string, fontSize: number): number =>
  (text.length + (text.match(wideLetters)?.length ?? 0)) * letterWidth * fontSize;

/** What stands for words and grounds where nobody can read them: one path for each colour, as the browser takes its time for each element. */
export class Strokes {
  private readonly paths = new Map<string, string>();

  add(color: string, path: string): void {
    this.paths.set(color, (this.paths.get(color) ?? '') + path);
  }

  /** As lines that are as high as letters; without a colour in that around them. */
  words(): readonly SVGTemplateResult[] {
    return Array.from(this.paths, ([color, path]) => svg`<path class="words-afar" d=${path} color=${color} />`);
  }

  fills(): readonly SVGTemplateResult[] {
    return Array.from(this.paths, ([color, path]) => svg`<path d=${path} fill=${color} />`);
  }

  lines(): readonly SVGTemplateResult[] {
    return Array.from(this.paths, ([color, path]) => svg`<path d=${path} stroke=${color} />`);
  }
}
