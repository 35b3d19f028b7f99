/*
 * Walks a laid-out document and returns a flat list of paint objects, parents before their
 * children unless a z-index changes the order. For an element that shows something, `paint`
 * gathers the box, the styles, the lines of text and the state of a control. Frames that can be
 * read run through the same walk and have their results moved to where the frame stands. Positions
 * are relative to the viewport, as the browser reports them, so the document must be rendered in a
 * window. Colours are single numbers in which 0 means fully transparent, and many tests rely on
 * that being falsy.
 */
import type { PaintedBox, PaintedElement, PaintedStyles, PaintObject } from '#contract/paint-object.ts';

/** Describes what is visible of a page, element by element, from the back to the front. */
export function measureElements(page: Document): PaintObject[] {
  // The classes for `instanceof` must come from the window of the measured document. An element
  // within a frame is no instance of the outer window's `Element`, so the walk would end at its
  // body.
  const view = page.defaultView as Window & typeof globalThis;
  const colorOf = colorReader(page);
  const found: { readonly level: number; readonly painted: PaintObject }[] = [];
  const visit = (element: Element, level: number, opacity: number) => {
    const css = view.getComputedStyle(element);
    if (css.display === 'none' || isForReadersOnly(element, css)) return;
    // Opacity is not inherited as a style but multiplies in the picture: 0.5 within 0.5 shows as
    // 0.25. The product is therefore handed down to the children.
    const own = opacity * Number(css.opacity);
    // `Number('auto')` is NaN and so counts like 0: the element stays on its parent's level.
    // Levels add up, so a z-index of 3 within one of 2 gives 5.
    const above = css.position !== 'static' && Number(css.zIndex) ? level + Number(css.zIndex) : level;
    // A hidden element gets no object, but the walk goes on, since a child may set `visibility:
    // visible` again.
    const painted = css.visibility === 'visible' && own > 0 ? paint(element, css, own, colorOf) : undefined;
    if (painted) found.push({ level: above, painted });
    if (element.localName === 'iframe')
      found.push(...measureFrame(element as HTMLIFrameElement, css).map((painted) => ({ level: above, painted })));
    // The content of these is already in their own object; going on would paint it twice.
    if (element instanceof view.SVGElement || isWhole(element)) return;
    // Text nodes are passed over here, as `textsIn` takes them along with the element that holds
    // them.
    for (const child of nodesIn(element)) if (child instanceof view.Element) visit(child, above, own);
  };
  visit(page.body, 0, 1);
  // The body's colour comes before that of the root element. A transparent one reads as 0, which
  // `find(Boolean)` skips; if both are transparent, the ground is white.
  const ground = [page.body, page.documentElement].map((element) => colorOf(view.getComputedStyle(element).backgroundColor)).find(Boolean);
  // The sort is stable, so objects of the same level stay in document order and children remain in
  // front of their parents.
  const objects = found.toSorted((one, other) => one.level - other.level).map(({ painted }) => painted);
  const [first, ...others] = objects;
  const whole = { pageBackgroundColor: ground ?? 0xffffffff, pageWidth: page.documentElement.clientWidth };
  // What concerns the whole page travels on the first object. With nothing found there is none to
  // carry it, and the list is empty.
  return first ? [{ ...first, container: { ...first.container, ...whole } }, ...others] : [];
}

/** What one sees within an element: in a component of the page its own content, and in its slots what it was given. */
function nodesIn(element: Element): readonly Node[] {
  // A slot that was given nothing shows its fallback, which is its ordinary child nodes.
  const given = element.localName === 'slot' ? (element as HTMLSlotElement).assignedNodes() : [];
  return given.length > 0 ? given : [...(element.shadowRoot ?? element).childNodes];
}

/** All words of an element, whatever they stand in. */
const leavesIn = (element: Element): Node[] =>
  nodesIn(element).flatMap((node) => {
    // Comments come through here too. They end as an empty text in `textsIn`, which drops them.
    if (node.nodeType !== Node.ELEMENT_NODE) return node;
    return isForReadersOnly(node as Element, getComputedStyle(node as Element)) ? [] : leavesIn(node as Element);
  });

/** A page within the page, as far as it shows there. That of another site cannot be read. */
function measureFrame(frame: HTMLIFrameElement, css: CSSStyleDeclaration): PaintObject[] {
  const page = frame.contentDocument;
  if (!page?.body) return [];
  const { clientLeft, clientTop, clientWidth: width, clientHeight: height } = frame;
  const corner = frame.getBoundingClientRect();
  // The inner page begins inside the border and the padding. With a frame at 100, a border of 2
  // and a padding of 10, `left` is 112, and a box at 5 in the frame lands at 117.
  const left = corner.left + clientLeft + Number.parseFloat(css.paddingLeft);
  const top = corner.top + clientTop + Number.parseFloat(css.paddingTop);
  // Takes a box in the frame's own coordinates, so it must be asked before `move`. A box that
  // merely touches the edge does not show: top -20 with height 20 ends at 0.
  const shows = (box: PaintedBox) => box.top < height && box.left < width && box.top + box.height > 0 && box.left + box.width > 0;
  const move = (box: PaintedBox) => ({ ...box, left: box.left + left, top: box.top + top });
  return measureElements(page).flatMap(({ container, ...object }) => {
    // Ground and width belong to the outermost page. The inner page's values are taken off, so
    // that they cannot pass for those of the outer one.
    const { pageBackgroundColor: _, pageWidth: __, textNodes = [], ...rest } = container;
    const isGround = rest.type === 'body';
    // The inner body stands for the visible area of the frame, however long the page is or how far
    // it is scrolled.
    const bounds = isGround ? { left: 0, top: 0, width, height } : rest.bounds;
    if (!shows(bounds)) return [];
    const texts = textNodes.flatMap(({ text, textBounds }) => {
      // Lines are kept or dropped whole, while `text` remains the full text. A text without a line
      // left in view goes altogether.
      const lines = textBounds.filter(({ bounds }) => shows(bounds)).map(({ text, bounds }) => ({ text, bounds: move(bounds) }));
      return lines.length > 0 ? { text, textBounds: lines } : [];
    });
    // A box ends with the frame; a picture would be squeezed.
    const isPicture = object.src !== undefined || object.svg !== undefined;
    // In a frame 300 high, a box at top 250 with height 100 is cut to min(100, 300 - 250) = 50.
    const seen = isPicture ? bounds : { ...bounds, height: Math.min(bounds.height, height - bounds.top) };
    return { ...object, container: { ...rest, ...(isGround && { type: 'div' }), bounds: move(seen), textNodes: texts } };
  });
}

/** Pages hide words in a spot that nobody sees, for those who have the page read to them. */
const isForReadersOnly = (element: Element, { overflow, position }: CSSStyleDeclaration) =>
  position === 'absolute' && overflow === 'hidden' && element.clientWidth <= 1 && element.clientHeight <= 1;

/** What stands in such an element is part of it. */
const isWhole = (element: Element) => element.matches(`${plainButton}, select, textarea, svg, ${chart}, ${icon}, ${ticked}`);
/** Any other button is a box with pictures in it. */
export const plainButton = 'button:not(:has(svg, img, canvas, slot, [data-icon]))';
// The AI marks its icons like this when it writes a screen. Other pages have such marks for something else.
const icon = '[data-icon]:empty';
/**
 * `:empty` demands neither child elements nor text, so an element with this mark that has content
 * is walked like any other.
 */
const chart = '[data-chart]:empty:not(canvas)';
/** A label with its tick. */
const ticked = 'label:has(> input:is([type="checkbox"], [type="radio"]))';

/**
 * Gives undefined for an element that adds nothing to the picture. Charts, images and drawings
 * return before that test, so they get an object whatever their styles.
 */
function paint(element: Element, css: CSSStyleDeclaration, opacity: number, colorOf: ColorReader): PaintObject | undefined {
  // The words of a whole element reach the object through `controlOf`. A plain button is the
  // exception: its words are needed with their places, and the walk does not enter it.
  const texts = isWhole(element) && !element.matches(plainButton) ? [] : textsIn(element, css);
  // The marker takes the box of the first line, so the texts must be measured before it.
  const textNodes = [...markerOf(element, css, texts[0]?.textBounds[0]?.bounds), ...texts];
  // Such an element, as a slot is, has no box besides its words.
  const lines = css.display === 'contents' ? textNodes.flatMap(({ textBounds }) => textBounds.map(({ bounds }) => bounds)) : [];
  const bounds = boxOf(lines.length > 0 ? around(lines) : element.getBoundingClientRect());
  // Needs the finished box, because corner radii in per cent are worked out from its size.
  const styles = stylesOf(css, bounds, opacity, colorOf);
  const type = typeOf(element);
  const container = { type, bounds, styles, textNodes, ...controlOf(element) } as PaintedElement;
  if (element.matches(chart)) {
    const { chart: chartType = '', values } = (element as HTMLElement).dataset;
    return { container, isChartComponent: true, chartType, chartData: readValues(values) };
  }
  if (element instanceof (element.ownerDocument.defaultView as typeof globalThis).HTMLImageElement) {
    // `currentSrc` is the file that the browser picked, for instance from a `srcset`;
    // `originalSrc` below keeps the attribute as it was written. The natural width is 0 while
    // nothing is loaded, and then no natural size is given.
    const { currentSrc: src, naturalWidth: width, naturalHeight: height, alt } = element;
    return {
      container: { ...container, alt, ...(width > 0 && { naturalSize: { width, height } }) },
      src,
      originalSrc: element.getAttribute('src') ?? '',
    };
  }
  // An empty `svg` marked as an icon goes on below and is returned as an icon, without a drawing.
  if (element.localName === 'svg' && type !== 'icon') return { container: { ...container, naturalSize: bounds }, svg: svgOf(element, css) };
  // Words, controls and the body count even without any decoration. Others need a background, a
  // shadow, or a border with both width and colour: one of 1px in a transparent colour has the
  // colour 0 and does not count.
  const isSeen =
    textNodes.length > 0 ||
    element.matches(`body, input, select, textarea, ${plainButton}, ${icon}, ${ticked}`) ||
    Boolean(styles.backgroundColor || styles.boxShadow?.length || styles.backgroundImage?.length) ||
    (['Top', 'Right', 'Bottom', 'Left'] as const).some((side) => styles[`border${side}Width`] && styles[`border${side}Color`]);
  return isSeen && bounds.width > 0 && bounds.height > 0 ? { container } : undefined;
}

/** A drawing as a file of its own, in the colours that the page gives it. */
function svgOf(element: Element, { color, fill, stroke }: CSSStyleDeclaration): string {
  // The size comes from the layout, since the page's style sheets no longer set it once the
  // drawing stands alone.
  const { width, height } = element.getBoundingClientRect();
  // Changes go to a copy, so the page itself stays as it was.
  const copy = element.cloneNode(true) as SVGSVGElement;
  copy.removeAttribute('class');
  // Replaces any inline style by computed values. `color` is among them because parts of the
  // drawing may use `currentColor`.
  copy.setAttribute('style', `color:${color};fill:${fill};stroke:${stroke}`);
  for (const [name, value] of Object.entries({ xmlns: 'http://www.w3.org/2000/svg', width, height }))
    copy.setAttribute(name, String(value));
  // Gives well-formed XML, which a separate SVG file must be and the HTML of the page need not be.
  return new XMLSerializer().serializeToString(copy);
}

/**
 * A missing attribute reads as `{}`. An empty or malformed one fails to parse and gives the same
 * empty data, so one bad chart does not end the measuring.
 */
function readValues(values = '{}'): PaintObject['chartData'] {
  try {
    return JSON.parse(values);
  } catch {
    return {};
  }
}

function typeOf(element: Element): string {
  if (element.matches(icon)) return 'icon';
  // A button with pictures and a readable frame are mere boxes: what is in them follows as objects
  // of its own. A frame that cannot be read keeps the type `iframe`.
  if ((element.localName === 'button' && !isWhole(element)) || (element as HTMLIFrameElement).contentDocument) return 'div';
  // A label with a tick takes the type of its input, `checkbox` or `radio`, and so stands for
  // both.
  const control = element.matches(ticked) ? element.querySelector('input') : element;
  return control?.localName === 'input' ? (control as HTMLInputElement).type : element.localName;
}

/**
 * The order matters: icon, select and ticked label are settled first, and what is left is a plain
 * field or no control at all.
 */
function controlOf(element: Element): Partial<PaintedElement> {
  if (element.matches(icon)) return { icon: element.getAttribute('data-icon') ?? '' };
  if (element.matches('select')) {
    const { options, selectedIndex } = element;
    const texts = Array.from(options, ({ text }) => text);
    // With nothing selected the index is -1, which finds no text, so the value is empty.
    return { options: texts, value: texts[selectedIndex] ?? '' };
  }
  if (element.matches(ticked)) return { isChecked: element.querySelector('input')?.checked === true, value: element.textContent.trim() };
  if (!element.matches('input, textarea')) return {};
  const { type, value, placeholder, checked } = element as HTMLInputElement;
  // The value of a tick is what a form would send, "on" by default, and is not visible, so it is
  // left empty. An empty field shows its placeholder instead.
  return type === 'checkbox' || type === 'radio' ? { isChecked: checked, value: '' } : { value: value || placeholder };
}

/**
 * A `DOMRect` has its numbers in getters of its prototype, which a spread does not copy. The plain
 * object is what lets `measureFrame` spread and move a box.
 */
const boxOf = ({ left, top, width, height }: DOMRect): PaintedBox => ({ left, top, width, height });

/** The texts of the element itself, each with the boxes of its lines. */
export function textsIn(element: Element, css: CSSStyleDeclaration): NonNullable<PaintedElement['textNodes']> {
  const shown = casings[css.textTransform] ?? String;
  // A plain button gives all the words in it, however deep. Any other element gives those directly
  // in it, as its child elements are visited themselves.
  return (element.matches(plainButton) ? leavesIn(element) : nodesIn(element)).flatMap((node) => {
    const text =
      node.nodeType === Node.TEXT_NODE
        ? shown(node.nodeValue ?? '')
            .replaceAll(/\s+/g, ' ')
            .trim()
        : '';
    // In code, words that blanks hold apart are in their places by themselves.
    const pieces = css.whiteSpaceCollapse === 'preserve' ? /\S+(?: \S+)*/g : /\S(?:.*\S)?/gs;
    // Searches the raw data and not `text`: a range needs offsets into the node, and changing case
    // can alter the length, as "ß" becomes "SS".
    const found = text ? [...(node as Text).data.matchAll(pieces)] : [];
    const textBounds = found.flatMap(({ 0: piece, index }) => linesOf(node as Text, index, index + piece.length, shown));
    // Text that the browser does not lay out has no boxes and is left out here.
    return textBounds.length > 0 ? [{ text, textBounds }] : [];
  });
}

const markers: Readonly<Record<string, string>> = { circle: '◦', square: '▪' };

/** The bullet or the number before an entry of a list, which is no text of the page. `line` is the first of its own. */
export function markerOf(element: Element, css: CSSStyleDeclaration, line?: PaintedBox): NonNullable<PaintedElement['textNodes']> {
  // The caller passes the entry's computed style; anything that shows no marker gives an empty
  // list.
  if (css.display !== 'list-item' || css.listStyleType === 'none') return [];
  const { left, top } = element.getBoundingClientRect();
  const [size, inset, above] = [css.fontSize, css.paddingLeft, css.paddingTop].map((length) => Number.parseFloat(length) || 0) as [
    number,
    number,
    number,
  ];
  const isNumber = css.listStyleType === 'decimal';
  const entries = [...(element.parentElement?.children ?? [])].filter(({ localName }) => localName === 'li');
  const first = (element.parentElement as HTMLOListElement | null)?.start ?? 1;
  // The number is the place among the `li` siblings plus the start of the list: the third entry of
  // a list starting at 5 has index 2 and reads "7.". An unordered list has no `start`, so 1 is
  // taken.
  const text = isNumber ? `${entries.indexOf(element) + first}.` : (markers[css.listStyleType] ?? '•');
  // The browser does not tell the size of a marker, so it is estimated from the font size. At
  // 16px, "7." is 16 * (0.35 + 0.55) = 14.4 wide and a bullet 6.4.
  const width = size * (isNumber ? 0.35 + 0.55 * (text.length - 1) : 0.4);
  const start = line?.left ?? left + inset;
  // Half a font size lies between marker and text: with text at 40, the "7." above begins at 40 -
  // 14.4 - 8 = 17.6. An entry without a line of its own uses its padding edge and a height of 1.2
  // font sizes.
  const bounds = { left: start - width - 0.5 * size, top: line?.top ?? top + above, width, height: line?.height ?? 1.2 * size };
  return [{ text, textBounds: [{ text, bounds }] }];
}

const casings: Readonly<Record<string, (words: string) => string>> = {
  uppercase: (words) => words.toUpperCase(),
  lowercase: (words) => words.toLowerCase(),
  // A letter after a letter, a digit or an apostrophe is left alone, so "don't" becomes "Don't"
  // and "2nd" stays as it is.
  capitalize: (words) => words.replace(/(?<![\p{L}\p{N}'’])\p{L}/gu, (letter) => letter.toUpperCase()),
};

interface TextLine {
  readonly text: string;
  readonly bounds: PaintedBox;
}

/** The lines in which these letters stand: the browser tells of each word where it is. */
function linesOf(node: Text, start: number, end: number, shown: (words: string) => string): TextLine[] {
  // This range is shared by the whole document, so its boxes must be read before it is set again.
  const range = rangeIn(node.ownerDocument);
  const boxesOf = (from: number, to: number) => {
    range.setStart(node, from);
    range.setEnd(node, to);
    // Boxes without width show nothing and would otherwise stretch or split a line.
    return [...range.getClientRects()].filter(({ width }) => width > 0);
  };
  const found: { text: string; box: DOMRect }[] = [];
  // Places one stretch of the node, or answers false if it runs over several lines and must be cut
  // smaller. If it stands in the line found last, it is joined to that, else it opens a new one. A
  // single character is never refused, which is what ends the cutting.
  const place = (from: number, to: number, space: string) => {
    const boxes = boxesOf(from, to);
    const [first] = boxes;
    // Words of two scripts have several boxes in one line. A long word may be broken, and some scripts have no blanks.
    if (first && to - from > 1 && !boxes.every((box) => areInLine(first, box))) return false;
    const line = found.at(-1);
    const text = node.data.slice(from, to);
    if (first && line && areInLine(line.box, first))
      Object.assign(line, { text: line.text + space + text, box: around([line.box, ...boxes]) });
    else if (first) found.push({ text, box: around(boxes) });
    // A stretch without boxes counts as done too, for cutting it smaller would find nothing
    // either.
    return true;
  };
  // Text in a single line is done with one measurement. If "one two three" wraps after "two", the
  // words are placed singly: "one" opens a line, "two" joins it as "one two", and "three" opens
  // the next.
  if (!place(start, end, '')) {
    for (const { 0: word, index } of node.data.slice(start, end).matchAll(/\S+/g)) {
      const [from, to] = [start + index, start + index + word.length];
      // The blank goes before the first letter alone, so a word broken over two lines gains none
      // inside.
      if (!place(from, to, ' ')) for (let letter = from; letter < to; letter++) place(letter, letter + 1, letter === from ? ' ' : '');
    }
  }
  // The casing comes last, since all offsets above belong to the raw text. A line break in the
  // source becomes a blank.
  return found.map(({ text, box }) => ({ text: shown(text).replaceAll(/\s+/g, ' ').trim(), bounds: boxOf(box) }));
}

/** The one with which the texts of a document are measured: whenever an element comes or goes, the browser looks at all that there are. */
export function rangeIn(page: Document): Range {
  const range = ranges.get(page) ?? page.createRange();
  ranges.set(page, range);
  return range;
}
/**
 * Held weakly, so the range of a document that is gone, such as a closed frame's, can be freed
 * with it.
 */
const ranges = new WeakMap<Document, Range>();

/**
 * The difference of the sums is twice the distance of the middles, so these must be less than half
 * the smaller height apart. Boxes from 0 to 20 and 4 to 20 give 4 < 16 and share a line; 0 to 20
 * and 24 to 44 give 48 and do not.
 */
const areInLine = (one: DOMRect, other: DOMRect) =>
  Math.abs(one.top + one.bottom - other.top - other.bottom) < Math.min(one.height, other.height);

/**
 * Needs at least one box, as the minimum of nothing is infinite. Boxes at 10 with width 30 and at
 * 45 with width 20 give left 10 and width 55.
 */
function around(boxes: readonly PaintedBox[]): DOMRect {
  const [left, top] = [Math.min(...boxes.map((box) => box.left)), Math.min(...boxes.map((box) => box.top))];
  const [right, bottom] = [Math.max(...boxes.map((box) => box.left + box.width)), Math.max(...boxes.map((box) => box.top + box.height))];
  return new DOMRect(left, top, right - left, bottom - top);
}

/** 0 for the left, 1 for the middle, 2 for the right. */
function alignOf({ textAlign, direction }: CSSStyleDeclaration): number {
  const [start, end] = direction === 'rtl' ? [2, 0] : [0, 2];
  // Justified text counts as aligned to its start, which is 2 from right to left.
  return { start, end, center: 1, right: 2 }[textAlign] ?? (textAlign === 'justify' ? start : 0);
}

function stylesOf(css: CSSStyleDeclaration, bounds: PaintedBox, opacity: number, colorOf: ColorReader): PaintedStyles {
  // Words such as `normal` give 0. For the line height that leads to 1.3 times the font size, 20.8
  // at 16px.
  const length = (name: string) => Number.parseFloat(css.getPropertyValue(name)) || 0;
  const sides = (['Top', 'Right', 'Bottom', 'Left'] as const).flatMap((side) => {
    const name = side.toLowerCase();
    // A border without a style is not drawn, whatever width is set for it.
    const width = css.getPropertyValue(`border-${name}-style`) === 'none' ? 0 : length(`border-${name}-width`);
    return [
      [`border${side}Width`, width],
      [`border${side}Color`, width ? colorOf(css.getPropertyValue(`border-${name}-color`)) : 0],
    ];
  });
  const corners = (['TopLeft', 'TopRight', 'BottomRight', 'BottomLeft'] as const).map((corner) => {
    // The look-behind spares the first capital: `TopLeft` becomes `top-left`.
    const name = `border-${corner.replace(/(?<=.)([A-Z])/, '-$1').toLowerCase()}-radius`;
    // Per cent are taken of the shorter side: 50% on a box of 200 by 40 gives 50 * 40 / 100 = 20.
    const share = css.getPropertyValue(name).includes('%') ? Math.min(bounds.width, bounds.height) / 100 : 1;
    return [`border${corner}Radius`, { number: length(name) * share }];
  });
  // In the computed style the colour comes first: "rgba(0, 0, 0, 0.2) 0px 4px 8px 0px" gives that
  // colour, the offsets 0 and 4, a blur of 8 and a spread of 0.
  const shadow = /^(.*?)\s(-?[\d.]+)px (-?[\d.]+)px ([\d.]+)px (-?[\d.]+)px$/.exec(css.boxShadow);
  const [, color = '', offsetX, offsetY, blur, spread] = shadow ?? [];
  const picture = /url\("(.*?)"\)/.exec(css.backgroundImage)?.[1];
  // The direction may hold no bracket, so in "linear-gradient(rgb(…), …)" the first colour is not
  // mistaken for one, and 180deg applies.
  const [, type, direction = '180deg', rest = ''] = /^(linear|radial)-gradient\((?:([^,(]*),)?(.*)\)$/.exec(css.backgroundImage) ?? [];
  const stops = (rest.match(/\w+\([^)]*\)/g) ?? []).map((color) => ({ color: colorOf(color) }));
  const gradient = type && { type: type === 'linear' ? 1 : 2, angle: angleOf(direction), stops };
  return {
    ...Object.fromEntries([...sides, ...corners]),
    backgroundColor: colorOf(css.backgroundColor),
    color: colorOf(css.color),
    fontFamily: css.fontFamily.split(',').map((family) => family.trim().replaceAll(/^["']|["']$/g, '')),
    fontSize: { number: length('font-size') },
    lineHeight: { number: length('line-height') || 1.3 * length('font-size') },
    fontWeight: Number(css.fontWeight),
    fontStyle: css.fontStyle,
    textAlign: alignOf(css),
    opacity,
    paddingLeft: { number: length('padding-left') },
    paddingRight: { number: length('padding-right') },
    direction: css.direction,
    ...(css.letterSpacing !== 'normal' && { letterSpacing: { number: length('letter-spacing') } }),
    ...(css.textDecorationLine.includes('underline') && { textDecoration: 'underline' }),
    boxShadow: shadow
      ? [{ offsetX: toLength(offsetX), offsetY: toLength(offsetY), blur: toLength(blur), spread: toLength(spread), color: colorOf(color) }]
      : [],
    backgroundImage: picture ? [{ url: picture }] : gradient ? [gradient] : [],
    ...(css.backgroundClip === 'text' && { backgroundClip: 3 }),
  };
}

/** In degrees, clockwise from the foot to the top. */
function angleOf(direction: string): number {
  const sides = { top: 0, right: 90, bottom: 180, left: 270 };
  const [, ...named] = direction.trim().split(' ');
  const angles = named.map((side) => sides[side as keyof typeof sides]);
  if (direction.endsWith('deg')) return Number.parseFloat(direction);
  // Two sides mean a corner, in either order: "to top right" gives 45, "to top left" 315, "to
  // bottom right" 135 and "to bottom left" 225.
  if (angles.length === 2) return angles.includes(0) ? (angles.includes(90) ? 45 : 315) : angles.includes(90) ? 135 : 225;
  return angles[0] ?? 180;
}

const toLength = (text = '0') => ({ number: Number(text) });

/**
 * Reads a CSS colour into red, green, blue and alpha, eight bits for each from the highest down:
 * `rgb(255, 0, 0)` is 0xff0000ff. Full transparency is 0.
 */
export type ColorReader = (color: string) => number;

/** The canvas knows every way to write a colour, and what it looks like through a filter. */
export function colorReader(page: Document, filter = 'none'): ColorReader {
  const context = Object.assign(page.createElement('canvas'), { width: 1, height: 1 }).getContext('2d', {
    willReadFrequently: true,
  }) as CanvasRenderingContext2D;
  context.filter = filter;
  // Belongs to this reader alone, since another filter would give other numbers for the same
  // colour.
  const known = new Map<string, number>();
  return (color) => {
    const found = known.get(color);
    if (found !== undefined) return found;
    // Without clearing, a half-transparent colour would blend with the one read before.
    context.clearRect(0, 0, 1, 1);
    context.fillStyle = color;
    context.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0, alpha = 0] = context.getImageData(0, 0, 1, 1).data;
    // The shift makes a red of 128 or more negative; `>>> 0` turns the result back into a positive
    // number.
    const packed = alpha === 0 ? 0 : ((red << 24) | (green << 16) | (blue << 8) | alpha) >>> 0;
    known.set(color, packed);
    return packed;
  };
}
