import type { PageArea } from './main/sheets.ts';

/** Something on a screen, as far as it says where a press on it leads. */
export interface ScreenPart extends PageArea {
  readonly kind: string;
  /** The text as it reads, without markup. */
  readonly text: string;
  /** The name of its icon. */
  readonly icon?: string;
}

export interface LinkedScreen {
  readonly name: string;
  /** The parts from the back to the front. */
  readonly parts: readonly ScreenPart[];
}

/** A link from a part of one screen to another screen, all named by their positions. */
export interface ScreenLink {
  readonly screen: number;
  readonly part: number;
  readonly to: number;
}

/** The links of screens that follow each other: what is called like another screen leads there, an arrow leads back, and a button leads on. */
export function linksBetween(screens: readonly LinkedScreen[]): ScreenLink[] {
  return screens.flatMap(({ parts }, screen) => {
    const link = (part: number, to: number): ScreenLink => ({ screen, part, to });
    const named = parts.flatMap(({ text }, part) => {
      const to = screens.findIndex(({ name }, other) => other !== screen && isCalled(text, name));
      return to < 0 ? [] : [link(part, to), ...iconsAbove(parts, part).map((icon) => link(icon, to))];
    });
    const back = screen > 0 ? parts.findIndex(isBackArrow) : -1;
    const links = back < 0 ? named : [...named, link(back, screen - 1)];
    if (screen + 1 === screens.length || links.some(({ to }) => to === screen + 1)) return links;
    return [...links, link(wayOn(parts), screen + 1)];
  });
}

const plain = (words: string) => words.toLowerCase().replaceAll(/^\d+[.)]?\s+|[^\p{L}\p{N}]+$/gu, '');

/** "Send" leads to "Send money". */
function isCalled(text: string, name: string): boolean {
  const [words, wanted] = [plain(text.trim()), plain(name)];
  return words !== '' && (words === wanted || (words.length > 3 && wanted.startsWith(`${words} `)));
}

/** The icons above these words, as in a menu whose words stand under their icons. */
function iconsAbove(parts: readonly ScreenPart[], at: number): number[] {
  const { x, y, width } = parts[at] as ScreenPart;
  const isAbove = (part: ScreenPart) => {
    const gap = y - part.y - part.height;
    return Boolean(part.icon) && gap > -4 && gap < 16 && Math.abs(part.x + part.width / 2 - x - width / 2) < 12;
  };
  return parts.flatMap((part, index) => (isAbove(part) ? index : []));
}

const isBackArrow = ({ icon = '', x, y }: ScreenPart) => /(chevron|arrow)-left\b/.test(icon) && x < 80 && y < 140;

/** The widest button, the upper of two. Without one, a press anywhere. */
function wayOn(parts: readonly ScreenPart[]): number {
  const buttons = parts.filter(({ kind }) => /Button\d?$/.test(kind) && !/Radio|Toggle/.test(kind));
  const [main] = buttons.toSorted((one, other) => other.width - one.width || one.y - other.y);
  return main ? parts.indexOf(main) : 0;
}
