/*
 * Turns the visible components of a page into an indented text outline, together with a table that
 * maps picture names to addresses. Components are first nested by geometry alone, then written
 * recursively in reading order, one line for a component and two more spaces of indent for what
 * lies inside it. The picture table is filled as a side effect while the lines are written, so
 * picture numbers follow the order of the outline. The font reader at the end is independent of
 * this and works on XML text.
 */
import { getCSSFontFamily } from '#common/fonts/local-fonts.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { boxAround } from '#stage/boxes.ts';
import { kindTitleOf, saidContentOf } from '../../components/base/layers.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

export interface ComponentsOutline {
  readonly outline: string;
  /** The addresses of the pictures, by the names that the outline has for them. */
  readonly pictures: Readonly<Record<string, string>>;
}

interface Thing {
  readonly component: QZ_Component;
  readonly inside: Thing[];
}

/**
 * Counted in UTF-16 units, not in words.
 */
const longestWords = 400;

/** The outline of components for a model, the lowest first: what lies in what, places, words, colours and fonts. */
export function outlineOfComponents(components: readonly QZ_Component[], ground = ''): ComponentsOutline {
  const shown = components.filter((component) => component.isShown && !component.CONNECTOR && !component.ANNOTATION);
  const box = boxAround(shown);
  const pictures: Record<string, string> = {};
  const roots: Thing[] = [];
  const things: Thing[] = [];
  for (const component of shown) {
    const thing = { component, inside: [] };
    // The input runs from lowest to highest, so the last earlier thing that holds this one is the
    // nearest below it. With a page-wide panel, then a card on it, then a label on the card, the
    // label goes into the card and not into the panel. The thing joins `things` after the search,
    // and a component is never put into one that comes later in the list.
    (things.findLast((other) => holds(other.component, component))?.inside ?? roots).push(thing);
    things.push(thing);
  }
  const write = (list: readonly Thing[], indent: string): string[] =>
    inReadingOrder(list).flatMap(({ component, inside }) => {
      const { x, y, width, height } = component;
      // Places count from the corner of the box around the shown components. If that box starts at
      // x 100, a component at x 130.4 is written as 30.
      const place = `${Math.round(x - box.x)},${Math.round(y - box.y)} ${Math.round(width)}x${Math.round(height)}`;
      const line = [kindTitleOf(component), place, ...wordsOf(component), ...looksOf(component), pictureOf(component, pictures)];
      return [indent + line.filter(Boolean).join(' '), ...write(inside, `${indent}  `)];
    });
  const page = `Page ${Math.round(box.width)}x${Math.round(box.height)} ${ground}`.trim();
  return { outline: [page, ...write(roots, '  ')].join('\n'), pictures };
}

/**
 * The outer area must be strictly larger, so two equal boxes stay side by side. Edges may stick
 * out by 1: an inner x of 99 still fits an outer x of 100, since 100 <= 99 + 1.
 */
const holds = (outer: QZ_Component, { x, y, width, height }: QZ_Component) =>
  outer.width * outer.height > width * height &&
  outer.x <= x + 1 &&
  outer.y <= y + 1 &&
  outer.x + outer.width >= x + width - 1 &&
  outer.y + outer.height >= y + height - 1;

/** Sorts things into rows from the top, and in each from the left. */
const inReadingOrder = (things: readonly Thing[]) =>
  things.toSorted(({ component: one }, { component: other }) => {
    // Setting x to 0 and width to 1 on both sides leaves the vertical extent to decide. Heights of
    // 40 at y 0 and y 10 give middle halves of 10 to 30 and 20 to 40, which share a row.
    const isOneRow = areOverlapping({ ...boxOf(one), x: 0, width: 1 }, { ...boxOf(other), x: 0, width: 1 });
    return isOneRow ? one.x - other.x : one.y - other.y;
  });

/** The middle half of its height. */
const boxOf = ({ x, y, width, height }: QZ_Component) => ({ x, y: y + height / 4, width, height: height / 2 });

function wordsOf(component: QZ_Component): string[] {
  // What a picture is called until somebody says it better.
  if ('imageID' in component && Reflect.get(component, 'text') === Reflect.get(component.defaults, 'text')) return [];
  const content = saidContentOf(component) ?? Reflect.get(component, 'text');
  // Line breaks become bars, which keeps a component on one line of the outline. Content that is
  // no string, such as a table of values, is written as JSON.
  const words = typeof content === 'string' ? plainWords(content.replaceAll('\n', ' | ')) : content ? JSON.stringify(content) : '';
  return words ? [JSON.stringify(words.slice(0, longestWords))] : [];
}

function looksOf(component: QZ_Component): string[] {
  const read = (name: string): unknown => Reflect.get(component, name);
  // Takes the first entry of a list. Null, undefined and a plain number have no entry 0 and give
  // an empty string, which counts as 0 in the number checks below.
  const first = (name: string) => String(Object(read(name))[0] ?? '');
  const hasWords = Boolean(read('text'));
  const ground = read('fillType') !== 'none' && first('fillColors');
  const edge = Number(first('borderWidth')) > 0 && first('borderColors');
  const radius = Number(first('borderRadius'));
  return [
    hasWords && read('fontSize') ? `${read('fontSize')}px` : '',
    hasWords && read('fontWeight') === 'bold' ? 'bold' : '',
    hasWords ? String(read('fontColor') ?? '') : '',
    ground ? `on ${ground}` : '',
    edge ? `edge ${edge}` : '',
    radius > 0 ? `radius ${radius}` : '',
  ];
}

function pictureOf(component: QZ_Component, pictures: Record<string, string>): string {
  const address = pictureAddress(Reflect.get(component, 'imageID')) || pictureAddress(Reflect.get(component, 'SVGUrl'));
  if (!address) return '';
  // A picture that is used twice keeps its first name, so the table holds an address once.
  const [known] = Object.entries(pictures).find(([, other]) => other === address) ?? [];
  const ending = /\.(png|jpe?g|gif|svg|webp)(?:$|\?)/i.exec(address)?.[1]?.toLowerCase() ?? 'png';
  // Entries are not removed while the outline is written, so the count gives a free number: after
  // two pictures, a third SVG becomes `images/picture-3.svg`.
  const name = known ?? `images/picture-${Object.keys(pictures).length + 1}.${ending}`;
  pictures[name] = address;
  return `from ${name}`;
}

/** The families that an XML text uses, each once, but for that of hand-drawn components. */
export function getFontsFromXML(xml: string): string[] {
  const families = new Map<string, string>();
  for (const [, fontType = ''] of xml.matchAll(/<property\b[^>]*\bname="fontType"[^>]*>([^<]*)/g)) {
    const family = fontType && getCSSFontFamily(fontType);
    // Compared without regard to case; the spelling that comes first is kept.
    if (family && family !== 'Architects Daughter' && !families.has(family.toLowerCase())) families.set(family.toLowerCase(), family);
  }
  return [...families.values()];
}
