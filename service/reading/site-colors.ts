import { colord, extend } from 'colord';
import names from 'colord/plugins/names';
import { isTextNode } from './dom.ts';
import type { ElementLook } from './page-styles.ts';

extend([names]);

/** The families that a page is written in, the most used first. Those of the system are no brand. */
export function fontsIn(looks: readonly ElementLook[]): string[] {
  const used = new Map<string, number>();
  for (const { element, font } of looks) {
    const length = ownText(element).length;
    const [family = ''] = font
      .slice(0, 300)
      .replace(/^.*?\d[\d.]*(?:px|rem|em|%|pt|vw)(?:\s*\/\s*[\d.]+\w*)?\s+/, '')
      .split(',');
    const name = family.trim().replaceAll(/^["']|["']$/g, '');
    if (length > 0 && /^[\p{L}\d][\p{L}\d _-]{1,59}$/u.test(name) && !ofSystem.test(name)) used.set(name, (used.get(name) ?? 0) + length);
  }
  return byUse(used).slice(0, 6);
}

const ofSystem =
  /^(serif|sans-serif|monospace|cursive|fantasy|inherit|initial|unset|system-ui|ui-.*|-apple-system|BlinkMacSystemFont|Segoe UI.*|Helvetica.*|Arial.*|Times.*|Courier.*|SFMono.*|Menlo|Consolas)$/i;

const ownText = ({ children }: ElementLook['element']) =>
  children
    .filter(isTextNode)
    .map(({ data }) => data.trim())
    .join('');

const [mostVivid, most] = [5, 7];

/** The colours that stand out by how often they are used, then the ink and the ground. */
export function colorsIn(looks: readonly ElementLook[], theme = ''): string[] {
  const [vivid, quiet] = [new Map<string, number>(), new Map<string, number>()];
  const note = (text: string, weight: number) => {
    const color = colorIn(text);
    if (!color) return;
    const { s, l } = colord(color).toHsl();
    const kind = s > 20 && l > 12 && l < 93 ? vivid : quiet;
    const near = [...kind.keys()].find((known) => isNear(known, color)) ?? color;
    kind.set(near, (kind.get(near) ?? 0) + weight);
  };
  for (const { element, background, color } of looks) {
    // What can be pressed has the colour that a brand is known by.
    const isButton = element.name === 'button' || /\bbtn|button/.test(element.attribs.class ?? '');
    note(background, isButton ? 6 : 3);
    if (ownText(element)) note(color, element.name === 'a' ? 2 : 1);
  }
  note(theme, 3);
  return [...byUse(vivid).slice(0, mostVivid), ...byUse(quiet).slice(0, 2)].slice(0, most);
}

/** The first colour of a value, unless it hardly shows. */
function colorIn(value: string): string | undefined {
  for (const [text] of value.matchAll(/#[\da-f]{3,8}\b|(?:rgb|hsl)a?\([^()]*\)|^[a-z]+\b(?!\()/gi)) {
    const color = colord(text.replace('/', ' / '));
    if (color.isValid()) return color.alpha() > 0.6 ? color.alpha(1).toHex() : undefined;
  }
  return undefined;
}

const isNear = (one: string, other: string) => {
  const [first, second] = [colord(one).toRgb(), colord(other).toRgb()];
  return Math.abs(first.r - second.r) + Math.abs(first.g - second.g) + Math.abs(first.b - second.b) < 30;
};

const byUse = (used: ReadonlyMap<string, number>) => [...used].sort(([, one], [, other]) => other - one).map(([name]) => name);
