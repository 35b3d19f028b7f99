/**
 * Finds a readable name for an element, trying in turn its attributes and labels, its visible
 * text, its colour if it is a swatch, and at last words from icons and ids. The flags record how
 * the name was found, and the collapsing of nested controls relies on them: a guessed name gives
 * way to a known one, and a name from visible text can mark a mere holder of other controls.
 * Nothing is stored, so each call reads the page as it is then.
 */
export interface ControlLabel {
  readonly text: string;
  /** Made from icons or ids. */
  readonly guessed: boolean;
  /** The element's own visible text. */
  readonly fromText: boolean;
}

const named = (text: string): ControlLabel => ({ text, guessed: false, fromText: false });

/** The label of a control: its name, what it shows, or a guess. */
export function controlLabel(element: Element): ControlLabel {
  const direct = clean(directLabel(element));
  const text = element.matches('input, textarea, select') ? '' : clean(shownText(element), 80);
  const isTold = text.toLowerCase().includes(direct.toLowerCase());
  // Short text that the direct name lacks is added, as a current value may be: "Sort" showing "By
  // name" becomes "Sort · By name". Longer text is left out.
  if (direct && text && !isTold && text.length < 40) return named(`${direct.slice(0, 60)} · ${text}`);
  if (direct) return named(direct.slice(0, 80));
  if (text) return { text, guessed: false, fromText: true };
  const colour = swatchColor(element);
  if (colour) return named(`colour ${colour}`);
  const guess = iconWords(element) || humanize(element.id) || humanize(element.parentElement?.id ?? '');
  // The guess can be empty too; `dedupe` then drops the control.
  return { text: guess, guessed: true, fromText: false };
}

const labelling = ['aria-label', 'data-original-title', 'data-bs-original-title', 'title', 'data-title', 'data-tooltip', 'alt'];

function directLabel(element: Element): string {
  for (const name of labelling) {
    const value = element.getAttribute(name)?.trim();
    if (value) return value;
  }
  const others = (element as HTMLElement).ariaLabelledByElements ?? [];
  const [own] = (element as HTMLInputElement).labels ?? [];
  for (const other of [...others, ...(own ? [own] : [])]) {
    const text = shownText(other).trim();
    if (text) return text;
  }
  if (!element.matches('input, textarea')) return '';
  const { placeholder, name, value, type } = element as HTMLInputElement;
  // The value names only buttons. For other fields it is what the user entered, not a name.
  return placeholder || name || (['button', 'submit', 'reset'].includes(type) ? value : '');
}

/** The text of an element that a reader sees. */
export function shownText(element: Element): string {
  if (element.childElementCount === 0) return element.textContent;
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden is no part of a name, and blocks stand apart.
  return element instanceof HTMLElement ? element.innerText : element.textContent;
}

/** Puts a text on one line, no longer than `most`. */
export const clean = (text: string, most = Number.POSITIVE_INFINITY): string => text.replace(/\s+/g, ' ').trim().slice(0, most).trim();

/** "qzSortColumnsBtn" and "sort-columns" are "sort columns". */
export function humanize(name: string): string {
  const words = name
    .replace(/^qz(?=[A-Z_-])/, '')
    .replaceAll(/(?<=[a-z])(?=[A-Z])/g, ' ')
    .replaceAll(/[_\W]+|\d{4,}/g, ' ');
  // "qzSortColumnsBtn" loses its prefix, splits into "Sort Columns Btn", and here becomes "sort
  // columns". The set also removes repeated words.
  return tidyWords(words);
}

const tidyWords = (words: string): string =>
  [...new Set(words.toLowerCase().split(/\s+/))].filter((word) => word && !['btn', 'id', 'div', 'svg'].includes(word)).join(' ');

/** Classes that say how something looks, not what it is. */
const NOISE_CLASS = /^(?:bi|fa[srlb]?|icon|ico|qz|is|has|large|small|filled|active|disabled)$|^(?:is|has)-/;
const iconPrefix = /^(?:icon|ico|bi|fa|qz)[-_]?/;

function iconWords(element: Element): string {
  const icons = [...element.querySelectorAll('i, svg, img, span[class*="ico"]')].slice(0, 3);
  // Class names are read from the icons alone, not from the element itself.
  const words = [element, ...icons].flatMap((one) => [
    fileName(one.getAttribute('src')),
    fileName(/url\("?([^")]+)/.exec(getComputedStyle(one).maskImage)?.[1]),
    humanize(one.querySelector('use')?.getAttribute('href')?.split('#')[1] ?? ''),
    ...(one === element ? [] : [...one.classList].map(wordOfClass)),
  ]);
  return tidyWords(words.join(' '));
}

/**
 * Only the part before the first dot counts, so "img/trash-can.min.svg" gives "trash can". A data
 * address holds content instead of a file name and is skipped.
 */
const fileName = (address: string | null | undefined) =>
  address && !address.startsWith('data:') ? humanize(address.slice(address.lastIndexOf('/') + 1).split('.')[0] ?? '') : '';

function wordOfClass(name: string): string {
  const rest = name.replace(iconPrefix, '');
  // Both forms are tested: "bi-trash" leaves "trash", while "is-active" keeps its prefix and is
  // dropped for it.
  return rest.length > 2 && !NOISE_CLASS.test(rest) && !NOISE_CLASS.test(name) ? humanize(rest) : '';
}

/** "#RRGGBB"; empty for what is no colour, or hardly to be seen. */
export function toHex(colour: string): string {
  const [, red = '', green = '', blue = '', alpha = '1'] =
    /^rgba?\(\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)(?:[\s,/]+([\d.]+%?))?\s*\)$/i.exec(colour.trim()) ?? [];
  // These are strings, so a red of "0" still counts as found and black is not lost.
  if (red) {
    const share = Number.parseFloat(alpha) / (alpha.endsWith('%') ? 100 : 1);
    const part = (value: string) => Math.round(Number(value)).toString(16).padStart(2, '0').toUpperCase();
    // An alpha of "40%" becomes 0.4, which is too faint to name a colour by.
    return share < 0.5 ? '' : `#${part(red)}${part(green)}${part(blue)}`;
  }
  return /^#[0-9a-f]{3,8}$/i.test(colour.trim()) ? colour.trim().toUpperCase() : '';
}

/** The largest side of a swatch, in pixels. */
const swatchSize = 64;

function swatchColor(element: Element): string {
  const given = toHex(element.getAttribute('data-color') ?? '');
  // A colour given in the attribute holds at any size. Without one, an element with children or
  // text is no swatch, and its background must not become its name.
  if (given || element.childElementCount > 0 || element.textContent.trim()) return given;
  const { width, height } = element.getBoundingClientRect();
  const { backgroundImage, maskImage, backgroundColor } = getComputedStyle(element);
  const isOther = width > swatchSize || height > swatchSize || backgroundImage !== 'none' || maskImage !== 'none';
  return isOther ? '' : toHex(backgroundColor);
}
