/*
 * Turns the measured objects of a page into compact components, keeping their order from back to
 * front. The leading objects that merely fill the screen become one ground rectangle; each later
 * one becomes a chart, an icon, a picture, a control or a box with its texts, and the first of
 * these that fits wins. Colours arrive as numbers with the opacity in the lowest byte, and mostly
 * leave as six-digit hex with the opacity apart or dropped. The hand-drawn look is applied last,
 * to the finished components.
 */
import { isKnownFont } from '#common/fonts/local-fonts.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { type ArtworkEntry, assetPath } from '#contract/artwork.ts';
import { markupOf } from '#contract/markup.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import type { PaintedElement, PaintObject } from '#contract/paint-object.ts';
import { twins } from '../../components/base/twins.ts';
import type { CompactComponent } from '../../model/compact-form.ts';
import { chartComponent, paintedChartText } from './charts.ts';
import { groundsOf, intToHexColor, RGBToHex, readableIconColor, surfaceUnder } from './paints.ts';
import { croppedToBox } from './reuse-pictures.ts';

type Fields = Record<string, unknown>;

/** The component of each control. */
const controls: Readonly<Record<string, string>> = {
  checkbox: 'QZ_CheckBox2',
  radio: 'QZ_RadioButton2',
  select: 'QZ_Dropdown2',
  textarea: 'QZ_TextArea2',
  date: 'QZ_DateInput',
  range: 'QZ_HorizontalSlider2',
  number: 'QZ_Spinner3',
  button: 'QZ_Button2',
  submit: 'QZ_Button2',
  reset: 'QZ_Button2',
  ...Object.fromEntries(['text', 'email', 'password', 'search', 'tel', 'url', 'time'].map((type) => [type, 'QZ_TextInput2'])),
};

interface Look {
  readonly isSketchy?: boolean;
  /** The icons that names are looked for in. */
  readonly icons?: readonly ArtworkEntry[];
  /** The families that texts may have besides the fonts of the application. */
  readonly webFonts?: ReadonlySet<string>;
}

/** The components that show what was measured of a page, from the back to the front. Where they lie is the page's own places. */
export function componentsOf(objects: readonly PaintObject[], { isSketchy = false, icons = [], webFonts }: Look = {}): CompactComponent[] {
  const grounds = groundsOf(objects);
  const given = objects[0]?.container.pageBackgroundColor;
  // The test is for the type and not for truth, so the number 0 is also read as a colour.
  const page = typeof given === 'number' ? intToHexColor(given) : given ? RGBToHex(given) : '#FFFFFF';
  // The screen reaches as far as its outermost object. The 1 keeps it from being empty, or
  // -Infinity without objects.
  const right = Math.max(1, ...objects.map(({ container: { bounds } }) => bounds.left + bounds.width));
  const bottom = Math.max(1, ...objects.map(({ container: { bounds } }) => bounds.top + bounds.height));
  const isPage = ({ type }: PaintedElement) => ['body', 'html'].includes(type);
  /** Fills the screen, with nothing beneath it: then it is the ground itself. */
  const isBehind = ({ container, src, svg }: PaintObject) => {
    const { bounds, styles, textNodes = [] } = container;
    const isPlain = textNodes.length === 0 && src === undefined && svg === undefined && !pictureBehind(styles) && !container.icon;
    // Only a fully opaque colour hides what is beneath, hence the comparison with 0xff; a gradient
    // counts regardless of its opacity.
    const isFilled = ((styles.backgroundColor ?? 0) & 0xff) === 0xff || gradientOf(styles) !== undefined;
    // Small gaps are allowed: on a screen of 1000 × 800, an object from the top left corner counts
    // from 950 × 720.
    const isWhole = bounds.left <= 0 && bounds.top <= 0 && bounds.width >= 0.95 * right && bounds.height >= 0.9 * bottom;
    return isPage(container) || (isPlain && isFilled && isWhole);
  };
  // Only the unbroken run at the start is ground. A filled panel of full size further on may cover
  // other things, so it has to stay a box. When nothing else is found, all objects are ground.
  const first = objects.findIndex((object) => !isBehind(object));
  const behind = new Set(first < 0 ? objects : objects.slice(0, first));
  // Objects without a fill are left out. Of the others the last lies on top, so its fill replaces
  // the page colour below.
  const fills = [...behind].flatMap(({ container: { styles } }) => fillOf(styles) ?? []);
  const ground: CompactComponent = {
    t: 'QZ_Rectangle2',
    x: 0,
    y: 0,
    w: right,
    h: bottom,
    text: '',
    fc: [page],
    bc: ['#D5DAD8'],
    ...(fills.at(-1) ?? {}),
  };
  const rest = objects.flatMap((object): CompactComponent[] => {
    const { container } = object;
    const texts = textsOf(container, webFonts);
    // The fill of these is not repeated as a box, but their picture and texts still have to come.
    // The picture is given the size of the whole screen.
    if (behind.has(object) || isPage(container)) {
      const picture = pictureBehind(container.styles);
      return [...(picture ? [{ ...pictureAt(container, picture), w: right, h: bottom }] : []), ...texts];
    }
    const chart = chartComponent(object);
    // Tested before the rest, so that a chart does not end up as a mere box.
    if (chart) return [placed(container, chart, { text: paintedChartText(object), title: '' })];
    if (container.type === 'icon') {
      // An ink with an opacity below 25 of 255 is replaced by opaque black before it is compared
      // with the surface beneath the icon.
      const { color: ink = 0 } = container.styles;
      // What can hardly be seen is no colour for an icon.
      const color = readableIconColor(
        intToHexColor((ink & 0xff) < 25 ? 0xff : ink).slice(0, 7),
        surfaceUnder(container.bounds, grounds, page),
      );
      return iconOf(container, color, icons);
    }
    // An `img` without a source still becomes a picture, an empty one.
    if (object.src !== undefined || container.type === 'img') return [pictureOf(object)];
    // The own-key test keeps a type such as "constructor" from finding something that every object
    // inherits.
    const control = Object.hasOwn(controls, container.type) ? controls[container.type] : undefined;
    if (control) return [controlOf(container, control, webFonts)];
    return [...boxOf(container), ...texts];
  });
  // The smallest left edge is taken as the margin on the right too: on a screen 400 wide with the
  // leftmost component at 16, widened words end by 384. Without components this is Infinity, but
  // then only the ground is left, and it is not a text.
  const margin = Math.min(...rest.map(({ x }) => x));
  return [ground, ...rest].map((component) => ({ ...(isSketchy ? sketched(component, right - margin) : component), g: '1' }));
}

const placed = ({ bounds: { left: x, top: y, width: w, height: h } }: PaintedElement, t: string, fields: Fields): CompactComponent => ({
  t,
  x,
  y,
  w,
  h,
  ...fields,
});

/** What the hand-drawn kit stores otherwise, or shows in ink of its own. */
const clean = new Set(['fc', 'ft', 'fa', 'bc', 'bw', 'br', 'st', 'fontColor']);

/** How much wider hand-written words may run. */
const handWidth = 1.25;

/** What was one line stays one, and ends within the screen. */
function sketched(component: CompactComponent, right: number): CompactComponent {
  // The copy matters, because the width and x are changed in place below. A text without a font
  // size is not copied, but it is not changed either: its limit is NaN, and the comparison fails.
  const byHand = 'fontSize' in component ? { ...component, fontType: 'architectsdaughter' } : component;
  // Less than two lines high means one line: at size 16 and line height 1.5, anything under 48. A
  // width of 100 becomes 125, and with a right limit of 384 an x of 300 moves back to 259.
  if (component.t === 'QZ_Text' && component.h < 2 * Number(component.fontSize) * Number(component.lh ?? 1)) {
    byHand.w *= handWidth;
    byHand.x = Math.max(0, Math.min(byHand.x, right - byHand.w));
  }
  // Only an empty picture has a hand-drawn twin.
  const twin = component.iid ? undefined : twins[component.t];
  return twin
    ? ({ ...Object.fromEntries(Object.entries(byHand).filter(([key]) => !clean.has(key))), t: twin } as CompactComponent)
    : byHand;
}

function fontOf({ styles }: PaintedElement, webFonts: Look['webFonts']): Fields {
  const { fontFamily = [], fontSize, fontWeight = 400, fontStyle, backgroundClip, backgroundImage } = styles;
  // Where the text has no colour of its own and the clip is 3, its ink is the first colour of the
  // gradient. `boxOf` draws no ground for that same clip.
  const color = styles.color || (backgroundClip === 3 && backgroundImage?.[0]?.stops?.[0]?.color);
  // The first family that can be shown wins. If there is none, `fontType` is left out.
  const known = fontFamily.find((fontType) => isKnownFont({ fontType }) || webFonts?.has(fontType));
  return {
    ...(known && { fontType: known }),
    ...(fontSize && { fontSize: Math.round(fontSize.number) }),
    ...(color && { fontColor: intToHexColor(color).slice(0, 7) }),
    fw: fontWeight >= 600 ? 'bold' : 'normal',
    fy: fontStyle === 'italic' ? 'italic' : 'normal',
  };
}

/**
 * The names become part of style keys such as `borderTopWidth`, so their spelling counts, and
 * their order is that of the stored lists.
 */
const sides = ['Top', 'Right', 'Bottom', 'Left'] as const;
const corners = ['TopLeft', 'TopRight', 'BottomRight', 'BottomLeft'] as const;
/**
 * The stored lists have five entries, the first one twice: widths of 1, 2, 3 and 4 become 1, 1, 2,
 * 3, 4.
 */
const withFirst = <Value>(values: readonly Value[]) => [values[0], ...values];

/** A fill has two colours: the first and the last of a gradient, which runs down, to the right or across. */
function gradientOf({ backgroundImage: [image] = [], opacity = 1 }: PaintedElement['styles']): Fields | undefined {
  const { type, angle = 180, stops = [] } = image ?? {};
  const [first = 0, last = 0] = [stops[0]?.color, stops.at(-1)?.color];
  // A colour of 0 counts as missing. With both ends missing there is no gradient; with one, the
  // other stands in for it below.
  if (!first && !last) return undefined;
  // Brings any angle into 0 to 360, so that -90 becomes 270.
  const turned = ((angle % 360) + 360) % 360;
  // The available directions run only one way, so a gradient running the other way is turned by
  // 180 degrees and its colours are swapped.
  const isBack = type !== 2 && (turned < 67.5 || turned > 247.5);
  // Counts in steps of 45 degrees: 180 gives 4, vertical. An angle of 0 is turned to 180, also 4,
  // with the colours reversed; 270 becomes 450, step 10, which wraps to 2, horizontal. Odd steps
  // are diagonal.
  const nearest = Math.round((isBack ? turned + 180 : turned) / 45) % 8;
  const direction = { 2: 'linear-horizontal', 4: 'linear-vertical' }[nearest] ?? 'linear-diagonally';
  const colors = [first || last, last || first].map((color) => intToHexColor(color).slice(0, 7));
  return { fc: isBack ? colors.reverse() : colors, ft: type === 2 ? 'radial' : direction, fa: opacity };
}

function fillOf(styles: PaintedElement['styles']): Fields | undefined {
  const { backgroundColor = 0, opacity = 1 } = styles;
  // The opacity of the colour and that of the element multiply: a lowest byte of 128 at an opacity
  // of 0.5 gives 0.25.
  const alpha = Math.round(((backgroundColor & 0xff) / 255) * opacity * 100) / 100;
  return gradientOf(styles) ?? (backgroundColor ? { fc: [intToHexColor(backgroundColor).slice(0, 7)], fa: alpha } : undefined);
}

function surfaceOf({ styles }: PaintedElement): Fields {
  const { boxShadow: [shadow] = [] } = styles;
  // A side without a colour counts as 0 wide, whatever width was measured.
  const width = sides.map((side) => (styles[`border${side}Color`] ? (styles[`border${side}Width`] ?? 0) : 0));
  const color = sides.map((side) => intToHexColor(styles[`border${side}Color`] || 0xff).slice(0, 7));
  return {
    ...(fillOf(styles) ?? { ft: 'none' }),
    bw: withFirst(width),
    bc: withFirst(color),
    br: withFirst(corners.map((corner) => styles[`border${corner}Radius`]?.number ?? 0)),
    ...(shadow && { st: shadowOf(shadow) }),
  };
}

function shadowOf({ offsetX, offsetY, blur, spread, color }: NonNullable<PaintedElement['styles']['boxShadow']>[number]): string {
  const lengths = [offsetX, offsetY, blur, spread].map(({ number }) => number);
  // Black with a lowest byte of 64, offsets 0 and 2, blur 4 and spread 0 gives
  // "custom::0::2::4::0::#000000::0.25".
  return ['custom', ...lengths, intToHexColor(color).slice(0, 7), Math.round(((color & 0xff) / 255) * 100) / 100].join('::');
}

const pictureBehind = ({ backgroundImage }: PaintedElement['styles']) => backgroundImage?.find(({ url }) => url)?.url;
const pictureAt = (container: PaintedElement, iid: string) => placed(container, 'QZ_ImageComp', { iid, text: '' });

/** A box without anything to see is none. */
function boxOf(container: PaintedElement): CompactComponent[] {
  const { styles, bounds } = container;
  const picture = pictureBehind(styles);
  // The picture takes the place of the box, so fill, edges and shadow do not come along.
  if (picture) return [pictureAt(container, picture)];
  const hasEdge = sides.some((side) => styles[`border${side}Color`] && styles[`border${side}Width`]);
  const isGround = styles.backgroundClip !== 3 && (styles.backgroundColor || gradientOf(styles));
  if (!isGround && !hasEdge && !styles.boxShadow?.length) return [];
  // A box without height is kept at 1, so that a line made only of an edge does not vanish.
  return [{ ...placed(container, 'QZ_Rectangle2', { ...surfaceOf(container), text: '' }), h: Math.max(1, bounds.height) }];
}

const alignments = ['left', 'center', 'right'];
/** How much of what a line is wider stands at its left. */
const leftShares = [0, 0.5, 1];

/** A line of text may come out a little wider here than there. */
const slack = 4;

function textsOf(container: PaintedElement, webFonts: Look['webFonts']): CompactComponent[] {
  const { textNodes = [], styles, bounds } = container;
  // As a multiple of the font size. 0 means that no line height was measured, and then neither
  // `lh` nor extra room is given.
  const lineHeight = (styles.lineHeight?.number ?? 0) / (styles.fontSize?.number || 1);
  return textNodes.flatMap(({ text, textBounds }): CompactComponent[] => {
    // Without bounds, the minimum and maximum below would be infinite.
    if (textBounds.length === 0) return [];
    const boxes = textBounds.map(({ bounds }) => bounds);
    const [left, top] = [Math.min(...boxes.map((box) => box.left)), Math.min(...boxes.map((box) => box.top))];
    const right = Math.max(...boxes.map((box) => box.left + box.width));
    const bottom = Math.max(...boxes.map((box) => box.top + box.height));
    // A text that is broken keeps the width at which it was. A line goes on as one with other words.
    const isBroken = boxes.length > 1;
    const share = leftShares[styles.textAlign ?? 0] ?? 0;
    // The slack goes to the side where the line may grow: one from 100 to 200 becomes 100 to 204
    // when aligned left, 98 to 202 when centred and 96 to 200 when aligned right. Broken text
    // instead reaches at least to the right edge of its container.
    const [from, to] = isBroken
      ? [Math.max(bounds.left, left - slack), Math.max(right, bounds.left + bounds.width)]
      : [left - slack * share, right + slack * (1 - share)];
    // Measured are the letters; a line has this much room more, half of it above them.
    const room = lineHeight > 0 ? (styles.lineHeight?.number ?? 0) - (boxes[0]?.height ?? 0) : 0;
    const look = {
      ...fontOf(container, webFonts),
      text: markupOf(text),
      textAlign: alignments[styles.textAlign ?? 0] ?? 'left',
      ...(!isBroken && { wordsWidth: to - from }),
      ...(lineHeight > 0 && { lh: Math.round(lineHeight * 100) / 100 }),
    };
    // With a line height of 24 and letters 18 high, the room is 6: the box starts 3 higher. Two
    // such lines measure 42 from top to bottom and get 48, exactly two line heights.
    return [{ t: 'QZ_Text', x: from, y: top - room / 2, w: to - from, h: bottom - top + room, ...look }];
  });
}

function controlOf(container: PaintedElement, kind: string, webFonts: Look['webFonts']): CompactComponent {
  const { value = '', options = [], isChecked, textNodes = [], styles } = container;
  // The value stands in only where there are no words in text nodes.
  const words = textNodes.map(({ text }) => text).join(' ') || value;
  const fields: Fields = { ...fontOf(container, webFonts), text: htmlEncode(words) };
  if (kind === 'QZ_CheckBox2' || kind === 'QZ_RadioButton2') {
    const ticked = placed(container, kind, { ...fields, selected: isChecked === true });
    // Our ticks are larger than those of a page.
    return { ...ticked, w: ticked.w + 14 };
  }
  if (kind === 'QZ_HorizontalSlider2') return placed(container, kind, {});
  // The choices replace the words, one on each line; each is encoded by itself.
  if (options.length > 0) fields.text = options.map(htmlEncode).join('\n');
  // The words of a button had room between its edges, however narrow it is.
  if (kind === 'QZ_Button2') fields.tp = 0;
  // An icon may stand before those of a field.
  const before = Math.round(styles.paddingLeft?.number ?? 0);
  if (kind === 'QZ_TextInput2' && before > 0) fields.tp = before;
  return placed(container, kind, { ...surfaceOf(container), ...fields });
}

function pictureOf({ src = '', container }: PaintObject): CompactComponent {
  const { naturalSize, alt = '', bounds, styles } = container;
  // Without a natural size the address is dropped too, which leaves an empty picture that shows
  // its alternative text, if it has any.
  const size = naturalSize ? { oes: naturalSize } : {};
  // Only the top left corner is read, and it is limited to half of each side: a radius of 9999 on
  // a 40 × 40 picture becomes 20.
  const radius = Math.round(Math.min(styles.borderTopLeftRadius?.number ?? 0, bounds.width / 2, bounds.height / 2));
  const picture = placed(container, 'QZ_ImageComp', {
    iid: naturalSize ? src : '',
    text: htmlEncode(alt),
    showAltText: !naturalSize && alt !== '',
    ...(radius > 0 && { br: radius }),
    ...size,
  });
  return croppedToBox(picture);
}

function iconOf(container: PaintedElement, color: string, icons: readonly ArtworkEntry[]): CompactComponent[] {
  const found = matchArtwork(container.icon ?? '', icons);
  // A name without a match gives no component at all.
  if (!found) return [];
  // Takes the hex pairs after the "#": "#3366ff" becomes "51,102,255".
  const rgb = [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16)).join();
  return [placed(container, 'QZ_SVGIcon', { SVGUrl: assetPath('icons', 'default', found.n), rgb, colorEnabled: true })];
}
