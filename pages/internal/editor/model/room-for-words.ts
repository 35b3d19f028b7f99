import { defaultFont } from '#common/fonts/local-fonts.ts';
import { lettersWide } from '#common/utils/letters-wide.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { keepingCorner } from './fit.ts';
import type { QZ_Component } from './QZ_Component.ts';

type Written = QZ_Component & {
  readonly text?: string;
  readonly fontType?: string;
  readonly fontSize?: number;
  readonly lineHeight?: number;
  readonly textPadding?: number;
  readonly padding?: number;
};

/**
 * Lets `change` give a component what its symbol has now. Words or a size of its own get the room that they need then, and lose what
 * they no longer need: all windows do this by themselves, also where the page does not show, so nothing can be measured.
 */
export function keepRoomForWords(component: Written, master: Written, change: () => void): void {
  const [needed, height] = [heightForWords(component), component.height];
  change();
  const least = heightForWords(component);
  const isAsMaster = component.text === master.text && component.width === master.width && component.height === master.height;
  if (isAsMaster || (least === needed && component.height === height)) return;
  keepingCorner(component, () => {
    component.height = Math.max(least, height === needed ? master.height : component.height);
  });
}

/** The markup that ends a line of rich text, whatever its width. */
const lineEnd = /<\/(?:p|div|li|h\d)>|<br\b[^>]*>(?!<\/)|(?<=[^>])<(?:p|div|li|h\d)\b[^>]*>/i;

/** About how high a component has to be for its text. */
function heightForWords({ text = '', fontType, fontSize = 14, lineHeight = 1.3, textPadding, padding, width }: Written): number {
  const inset = textPadding ?? padding ?? 12;
  // The usual font is narrow. Of others, a line too much shows less than one that is cut.
  const spread = fontType === defaultFont ? 0.92 : 1.1;
  const room = Math.max(1, (width - 2 * inset) / fontSize) / spread;
  const lines = text.split(lineEnd).map(plainWords);
  const written = lines.slice(0, lines.findLastIndex((line) => line !== '') + 1);
  return Math.ceil(written.reduce((count, line) => count + wrapped(line, room), 0) * fontSize * lineHeight + 2 * inset);
}

/** The number of lines in which the words stand. A word that is too long is broken. */
function wrapped(line: string, room: number): number {
  const space = lettersWide(' ');
  let [lines, reached] = [1, 0];
  for (const word of line.split(' ')) {
    const width = lettersWide(word);
    const isNext = reached > 0 && reached + space + width > room;
    const end = isNext || reached === 0 ? width : reached + space + width;
    const broken = Math.max(0, Math.ceil(end / room) - 1);
    lines += Number(isNext) + broken;
    reached = end - broken * room;
  }
  return lines;
}
