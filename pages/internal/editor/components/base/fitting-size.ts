import { cornerOf, keepingCorner } from '../../model/fit.ts';
import { longestSide } from '../../model/page-size.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { finish, type InSteps } from '../../model/sharing/in-steps.ts';
import { widestShape, wordsOf } from './box.ts';

/** The largest font size, from 5 to 500 pixels, at which the text of a component stays in its box; 5 when none does. */
export function fittingSize(component: QZ_Component): number {
  component.renderNow();
  const text = wordsOf(component);
  const { overflowWrap } = text.style;
  // A word that has to be broken does not fit.
  text.style.overflowWrap = 'normal';
  const fits = (size: number) => {
    text.style.fontSize = `${size}px`;
    return text.scrollWidth <= text.clientWidth && text.scrollHeight <= text.clientHeight;
  };
  let [smallest, largest] = [5, 500];
  while (smallest < largest) {
    const size = Math.ceil((smallest + largest) / 2);
    if (fits(size)) smallest = size;
    else largest = size - 1;
  }
  Object.assign(text.style, { fontSize: `${smallest}px`, overflowWrap });
  return smallest;
}

/** Shrinks the words of a component until they fit its box. Those that do keep their size. */
export function shrinkToBox(component: QZ_Component & { fontSize: number }): void {
  component.renderNow();
  const { scrollWidth, clientWidth, scrollHeight, clientHeight } = wordsOf(component);
  if (scrollWidth > clientWidth || scrollHeight > clientHeight) component.fontSize = Math.min(component.fontSize, fittingSize(component));
}

/** The properties on which it depends how much room a label or a list of items takes. */
const takesRoom = /^font(Type|Size|Weight)$|^gap$|(Gap|Padding)$|^icon(Size|Array)$|^show(Label|Divider)$|^dividerType$/;

/** What no words need more or less room for. */
export const isOfLook = (name: string): boolean =>
  /^(?:fill|font|shadow|border)(?:Colors?|Alpha)$|^(?:fill|shadow)Type$|^opacity$/.test(name);

/** While nothing gets room for its words, what needs some. */
let waiting: Set<QZ_Component> | undefined;

/**
 * Within `work` no component gets more room for its words. Answers which need it, and each of them stores in `lacksRoom` what has changed:
 * whoever opens the page before they have it knows that, too. `growToText` gives it to them.
 */
export function withoutRoom(work: () => void): readonly QZ_Component[] {
  const found = new Set<QZ_Component>();
  waiting = found;
  try {
    work();
  } finally {
    waiting = undefined;
  }
  return [...found];
}

/** A text whose letters have become larger gets the room that it needs now. After a change of colour, a cut one stays as it is. */
export function growToText(component: QZ_Component, changed = 'fontType'): void {
  finish(growing(component, changed));
}

/** Gives those that lack it their room. The browser lays out all of them together, and not the whole page for each. */
export function growTogether(components: readonly QZ_Component[]): void {
  let all = components.map((component) => growing(component, component.lacksRoom));
  while (all.length > 0) all = all.filter((each) => !each.next().done);
}

/** Rests between what it writes in the page and what it reads of its layout. */
function* growing(component: QZ_Component, changed: string): InSteps<void> {
  if (isOfLook(changed)) return;
  if (waiting) {
    if (!changed) return;
    component.lacksRoom = changed;
    waiting.add(component);
    return;
  }
  if (component.lacksRoom) component.lacksRoom = '';
  if (component.followText && takesRoom.test(changed)) {
    const { text, esize, iconArray } = component as QZ_Component & { text: string; iconArray?: object };
    yield* followingText(component, { text, esize, ...(iconArray && { iconArray }) });
  }
  if (changed === 'text' || takesRoom.test(changed)) {
    const putBack = cornerOf(component);
    yield* growingAround(component);
    putBack();
  }
  wrapAtEdge(component);
  if (!component.growsWithText) return;
  component.renderNow();
  yield;
  const { scrollHeight } = wordsOf(component);
  yield;
  keepingCorner(component, () => {
    if (scrollHeight > component.height) component.height = scrollHeight;
  });
}

function* followingText(component: QZ_Component, before: Parameters<NonNullable<QZ_Component['followText']>>[0]): InSteps<void> {
  const putBack = cornerOf(component);
  const following = component.followText?.(before);
  if (following) yield* following;
  putBack();
}

/** The free space beside a text that wraps at the edge of its page, and the least width in which one reads it, in page units. */
const [pageMargin, narrowest] = [16, 80];

/**
 * Wraps a component that is as wide as its words at the edges of a page that has a size: beyond them nobody would read it. Answers whether
 * it does.
 */
export function wrapAtEdge(component: QZ_Component & { readonly wordsWidth?: number }): boolean {
  const { x, y, width, height, wordsWidth, angle } = component;
  const editor = qz_main.editorController;
  const isHugging = wordsWidth !== undefined && wordsWidth > 0 && wordsWidth === width && !angle;
  if (!isHugging || qz_main.IDEAMODE || !editor?.isPageSized || component.onPage !== editor.page) return false;
  const page = editor.pageSize.width;
  const left = x < 0 ? pageMargin : x;
  const room = (x + width > page ? page - pageMargin : x + width) - left;
  if ((x >= 0 && x + width <= page) || room < narrowest) return false;
  component.ecoordinates = { x: left, y };
  component.esize = { width: room, height };
  return true;
}

/** How much of a shape its words may fill, so that they keep clear of the line around them. */
const filled = { whole: 0.9, height: 0.9, picture: 0.55 };

/** Each step of a shape that grows around its words. */
const step = 1.05;

/** Gives a shape of a board the size at which it holds its words. Its middle stays, and with it the lines that lead there. */
export function growAroundText(shape: QZ_Component): void {
  finish(growingAround(shape));
}

function* growingAround(shape: QZ_Component): InSteps<void> {
  const { growsAroundText, angle, esize, width, height, x, y } = shape;
  if (!growsAroundText || !qz_main.IDEAMODE || !shape.element.isConnected) return;
  // One that is stored without a size would never grow.
  const after = (steps: number, side: number) => (steps > 0 ? Math.max(1 / step, side) * step ** steps : side);
  const probe = new WordsProbe(shape);
  const overflows = (across: number, down: number) => {
    shape.esize = across + down > 0 ? { width: after(across, width), height: after(down, height) } : esize;
    return probe.measure();
  };
  const isWhole = growsAroundText !== 'height';
  const across = yield* fewestSteps(function* (steps) {
    const [isWide, isHigh] = yield* overflows(steps, isWhole ? steps : 0);
    return isWide || (isWhole && isHigh);
  }, probe);
  const down = isWhole
    ? across
    : yield* fewestSteps(function* (steps) {
        return (yield* overflows(across, steps))[1];
      }, probe);
  probe.remove();
  const [wider, higher] = [Math.ceil((after(across, width) - width) / 2), Math.ceil((after(down, height) - height) / 2)];
  shape.esize = wider + higher > 0 ? { width: width + 2 * wider, height: height + 2 * higher } : esize;
  if (wider + higher > 0 && !angle) shape.ecoordinates = { x: x - wider, y: y - higher };
}

/** After how many steps a shape is large enough. A long list takes more than a hundred, each of which has to be laid out: few are tried. */
function* fewestSteps(isTooSmall: (steps: number) => InSteps<boolean>, probe: Pick<WordsProbe, 'excess'>): InSteps<number> {
  let [tooFew, enough] = [-1, 0];
  // A shape that grows on both sides has room for its words no sooner than when its area is as large as theirs.
  const least = () => Math.floor(Math.log(probe.excess) / Math.log(step) / 2);
  while (yield* isTooSmall(enough)) [tooFew, enough] = [enough, enough + Math.max(1, enough, least())];
  while (enough - tooFew > 1) {
    const steps = Math.floor((tooFew + enough) / 2);
    if (yield* isTooSmall(steps)) tooFew = steps;
    else enough = steps;
  }
  return enough;
}

/** The words of a shape once more, as large as they would be. While somebody writes, the drawn ones are hidden. */
class WordsProbe {
  /** How many times as high as their room the words were when they were last measured. */
  excess = 1;
  private readonly element: HTMLElement;

  constructor(private readonly shape: QZ_Component) {
    shape.renderNow();
    this.element = Object.assign(wordsOf(shape).cloneNode(true) as HTMLElement, { hidden: false });
    wordsOf(shape).after(this.element);
  }

  /** Whether the shape is too narrow for a word, and too low for all of them. */
  *measure(): InSteps<readonly [isWide: boolean, isHigh: boolean]> {
    const { shape, element } = this;
    shape.renderNow();
    element.style.cssText = wordsOf(shape).style.cssText;
    Object.assign(element.style, { bottom: 'auto', height: 'auto', overflowWrap: 'normal' });
    yield;
    // A word that is too long runs into the padding first.
    const { paddingLeft, paddingRight } = getComputedStyle(element);
    const room = element.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    yield;
    Object.assign(element.style, { right: 'auto', width: `${room}px`, paddingInline: '0' });
    yield;
    const { offsetHeight, scrollWidth, clientWidth } = element;
    yield;
    const share = filled[shape.growsAroundText ?? 'whole'];
    this.excess = Math.max(1, offsetHeight / Math.max(1, shape.height * share));
    return [scrollWidth > clientWidth && shape.width < widestShape, offsetHeight > shape.height * share && shape.height < longestSide];
  }

  remove(): void {
    this.element.remove();
  }
}

/** Gives a component other words, with the room and the icons that they would have if they had been typed. */
export function rewrite(component: QZ_Component & { text: string; iconArray?: object }, text: string): void {
  const { text: before, esize, iconArray } = component;
  component.text = text;
  finish(followingText(component, { text: before, esize, ...(iconArray && { iconArray }) }));
  growToText(component, 'text');
}
