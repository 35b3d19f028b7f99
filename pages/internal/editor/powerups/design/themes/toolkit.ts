import { cleanEl, type DesignElement, type ElementOf, type ElementShadow } from '#contract/powerups/design.ts';
import { holdsPoint } from '#stage/boxes.ts';
import { textHeight } from '../drawing/text/layout.ts';

type Text = ElementOf<'text'>;
type Fields = Readonly<Record<string, unknown>>;

/** The selection in another look. */
export interface DesignTheme {
  readonly name: string;
  /** Copies of the selected elements, in their order. */
  readonly els: readonly DesignElement[];
}

export interface ThemeSection {
  readonly id: string;
  readonly title: string;
  /** All that its themes set or take away: themes of different sections go together. */
  readonly owns: readonly string[];
  readonly themes: readonly DesignTheme[];
}

interface FontSet {
  readonly name: string;
  readonly head: { readonly font: string; readonly weight: number; readonly ls?: number };
  readonly body: { readonly font: string };
}

const fonts = (name: string, head: FontSet['head'], font: string): FontSet => ({ name, head, body: { font } });

export const FONT_SETS: readonly FontSet[] = [
  fonts('Modern', { font: 'Inter', weight: 800, ls: -0.02 }, 'Inter'),
  fonts('Editorial', { font: 'Playfair Display', weight: 700 }, 'Lora'),
  fonts('Loud', { font: 'Anton', weight: 400, ls: 0.01 }, 'Work Sans'),
  fonts('Friendly', { font: 'Poppins', weight: 700, ls: -0.01 }, 'Nunito'),
  fonts('Classic', { font: 'Merriweather', weight: 700 }, 'Open Sans'),
  fonts('Elegant', { font: 'Cormorant Garamond', weight: 600 }, 'Montserrat'),
  fonts('Technical', { font: 'Space Grotesk', weight: 700, ls: -0.02 }, 'IBM Plex Sans'),
  fonts('Poster', { font: 'Bebas Neue', weight: 400, ls: 0.04 }, 'DM Sans'),
  fonts('By hand', { font: 'Caveat', weight: 700 }, 'Quicksand'),
  fonts('Code', { font: 'JetBrains Mono', weight: 700, ls: -0.02 }, 'JetBrains Mono'),
];

export const isText = (element: DesignElement): element is Text => element.type === 'text';
export const minSide = ({ w, h }: DesignElement): number => Math.min(w, h);

/** A copy without what is owned, and with what is set. */
export function restyle<Element extends DesignElement>(element: Element, owns: readonly string[], set: Fields): Element {
  const kept = Object.fromEntries(Object.entries(element).filter(([key]) => !owns.includes(key)));
  const given = Object.fromEntries(Object.entries(set).filter(([, value]) => value !== undefined && value !== null && value !== ''));
  const styled = (cleanEl({ ...structuredClone(kept), ...given }) ?? element) as Element;
  if (isText(styled)) styled.h = textHeight(styled);
  return styled;
}

/** A shadow below an element, in shares of its shorter side. */
export const drop = (element: DesignElement, down: number, blur: number, color: string, op: number): ElementShadow => ({
  x: 0,
  y: down * minSide(element),
  blur: blur * minSide(element),
  color,
  op,
});

export const fontKeys = ['font', 'weight', 'ls'] as const;

/** Keeps the middle of a text at the height that it had. */
const keepMiddle = (text: Text, before: Text): Text => ({ ...text, y: before.y + (before.h - text.h) / 2 });

/** Makes a theme for each pair of fonts. Large texts, and a single one, are headings. Those that `keepMid` picks grow both ways. */
export function fontSetThemes(els: readonly DesignElement[], keepMid: (text: Text) => boolean = () => false): DesignTheme[] {
  const texts = els.filter(isText);
  const most = Math.max(...texts.map(({ size }) => size));
  const isHeading = ({ size }: Text) => texts.length === 1 || size >= 0.8 * most;
  const inSet = (text: Text, { head, body }: FontSet) =>
    isHeading(text) ? head : { font: body.font, weight: Math.min(text.weight ?? 400, 700), ls: text.ls };
  const styled = (set: FontSet) => (element: DesignElement) => {
    if (!isText(element)) return structuredClone(element);
    const text = restyle(element, fontKeys, inSet(element, set));
    return keepMid(element) ? keepMiddle(text, element) : text;
  };
  return texts.length === 0 ? [] : FONT_SETS.map((set) => ({ name: set.name, els: els.map(styled(set)) }));
}

export interface PlateLabel {
  readonly plate: ElementOf<'shape'>;
  readonly texts: readonly Text[];
}

/** The parts of a label, which is one shape with one or two texts on it; nothing for other elements. */
export function labelParts(els: readonly DesignElement[]): PlateLabel | undefined {
  const shapes = els.filter((element) => element.type === 'shape');
  const texts = els.filter(isText);
  const [plate] = shapes;
  if (!plate || shapes.length > 1 || texts.length < 1 || texts.length > 2 || els.length !== 1 + texts.length) return undefined;
  const box = { x: plate.x, y: plate.y, width: plate.w, height: plate.h, angle: 0 };
  return texts.every(({ x, y, w, h }) => holdsPoint(box, { x: x + w / 2, y: y + h / 2 })) ? { plate, texts } : undefined;
}
