import './ink.css';
import { getContrastColor, RGBToHex } from '#common/utils/colours.ts';
import { areOverlapping, type Box, holds } from '#common/utils/geometry.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { isPlainIcon } from '#contract/artwork.ts';
import { tones } from '../../components/base/control.ts';
import type { Fill } from '../../components/base/properties.ts';
import { isSketched } from '../../components/base/twins.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { Grounds } from './Grounds.ts';

/** The properties that may hold a component's main colour: the first that it has counts. */
const inkNames = ['arrowColor', 'lineColor', 'fontColor', 'borderColor'];

/** How long the board is looked over at a stretch, in milliseconds. */
const portion = 5;

/** White, with which most kinds start, is no colour that somebody has chosen: as that of the board itself, it stands for the theme's. */
const isPaper = ({ fillType, fillAlpha = 1, fillColors }: Partial<Fill>): boolean =>
  fillType !== 'none' && fillAlpha >= 0.5 && fillColors?.every((color) => /^#fff(fff)?$/i.test(color)) === true;

/** The fill as it is drawn: the theme of a section is written into its stored colours only by its first edit, and one by hand has one colour. */
function fillOf(component: QZ_Component): Partial<Fill> {
  const { fillType, fillAlpha, fillColor } = component as Partial<Fill & { fillColor: string }>;
  if (fillColor && fillType === 'solid' && isSketched(component))
    return { fillType, fillAlpha: fillAlpha ?? 1, fillColors: [fillColor, fillColor] };
  const derived: Partial<Fill> | undefined = 'fillColors' in component ? component.derived?.() : undefined;
  return derived?.fillColors ? derived : (component as Partial<Fill>);
}

/**
 * The colour of a component that draws on what lies beneath it, as a text or a line does, or on white paper. None for one with a ground in a
 * colour of its own.
 */
function inkOf(component: QZ_Component, fill = fillOf(component)): string | undefined {
  if (component.inkColor) return component.inkColor();
  const { fillType = 'none', fillAlpha = 1, fillColors } = fill;
  // Between strokes by hand one sees the board.
  const isHatched = isSketched(component) && (fillType !== 'solid' || fillAlpha < 0.5);
  if ('imgLoaded' in component || 'embedLoaded' in component) return undefined;
  if (isPaper(fill)) return tones.ink;
  if ('fillColor' in component && !isSketched(component)) return undefined;
  // Stars, switches and buttons start filled with ink.
  if (!isHatched && fillType !== 'none' && fillAlpha >= 0.5) return fillColors?.[0] === tones.ink ? tones.ink : undefined;
  return inkNames.map((name) => Reflect.get(component.e2xml.settings.properties, name)).find((value) => typeof value === 'string');
}

export const isDark = (color: string): boolean => getContrastColor(RGBToHex(color)) === 'white';

/**
 * Lightens a component on a dark board, marked with `has-dark-board`, while it is dark ink on the board itself; white paper is dimmed with
 * it.
 */
export function lightenInk(component: QZ_Component, isOnBoard: boolean, ink = isOnBoard ? inkOf(component) : undefined): void {
  const { element } = component;
  const isLightened = isOnBoard && ink !== undefined && isDark(ink);
  if (isLightened !== element.classList.contains('is-lightened')) element.classList.toggle('is-lightened', isLightened);
  // What is toned has no pictures.
  if (!isLightened || element.firstElementChild?.hasAttribute('data-toned')) return;
  // Icons in one colour are as the words beside them.
  for (const icon of element.querySelectorAll<HTMLImageElement>('img[src*="/svg/"]'))
    icon.classList.toggle('is-ink', isPlainIcon(icon.src));
}

/** Gives copies on white paper a dark ground where their light ink stands on a dark board itself: it would be lost there. */
export function darkenPaper(component: QZ_Component, copies: Iterable<Element>): void {
  const ink = inkOf(component);
  if (ink && !isDark(ink)) for (const copy of copies) (copy as HTMLElement).style.background = tones.ink;
}

/** Lightens the dark ink of several components on a dark board, the bottom one first. Those that stay as they are do so with what lies on them. */
export function lightenAllInk(components: Iterable<QZ_Component>, stays: (component: QZ_Component) => boolean = () => false): void {
  const grounds = new Grounds();
  for (const component of components) lightenAbove(grounds, component, stays(component));
}

/**
 * The same for what is drawn of a page, so much that the user is answered in between. It ends early when nobody asks for it any more. Answers
 * for how many milliseconds it has worked.
 */
export async function lightenInTurns({ childComponents }: QZ_Page, isAsked: () => boolean, pause = giveWay): Promise<number> {
  const grounds = new Grounds();
  let [worked, start] = [0, performance.now()];
  for (const component of childComponents.toArray()) {
    if (!component.hasElement) continue;
    lightenAbove(grounds, component);
    if (performance.now() < start + portion) continue;
    worked += performance.now() - start;
    await pause();
    if (!isAsked()) return worked;
    start = performance.now();
  }
  return worked + performance.now() - start;
}

function lightenAbove(grounds: Grounds, component: QZ_Component, stays = false): void {
  if (!(component.isDrawn || component.isAwaited) || !component.isShown) return;
  const box = component.outerBox;
  const fill = fillOf(component);
  const ink = stays ? undefined : inkOf(component, fill);
  const isInk = ink !== undefined;
  // What a frame cuts off shows only on that frame, wherever its middle is.
  const isCut = component.element.style.clipPath !== '';
  const isFollowing =
    isInk && ((isCut ? grounds.beneath(box, areOverlapping) : grounds.beneath(middleOf(box), holds))?.isFollowing ?? true);
  lightenInk(component, isFollowing, ink);
  if (!isInk || isPaper(fill)) grounds.add(box, isFollowing);
}

const middleOf = ({ x, y, width, height }: Box): Box => ({ x: x + width / 2, y: y + height / 2, width: 0, height: 0 });
