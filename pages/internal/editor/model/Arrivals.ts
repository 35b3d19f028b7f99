import type { QZ_Component } from './QZ_Component.ts';

/** How many small components come into view in one frame. */
const smallAtOnce = 600;
/** For how many milliseconds of a frame tables and the like are drawn and laid out; so many elements together, as that is timed. */
const [portion, elementsAtOnce] = [16, 250];
/** From so many letters on a text takes the browser its time, too, and so many of them come in one frame. */
const [longText, lettersAtOnce] = [500, 80_000];

const lengthOf = ({ text = '' }: QZ_Component & { readonly text?: string }): number => text.length;

/** Whether a component takes the browser long by itself. */
export const isLarge = (component: QZ_Component): boolean => component.showPlace !== undefined || lengthOf(component) > longText;

/** What comes into view, in steps between which the user is answered. Tables and the like show their places until their turn comes. */
export class Arrivals {
  private awaited: readonly QZ_Component[] = [];

  /** Whether something in view does not show yet. */
  get isBehind(): boolean {
    return this.awaited.length > 0;
  }

  await(components: readonly QZ_Component[]): void {
    this.awaited = components;
  }

  /** Draws some of these, the small before the large, and what nobody sees last. True once all are there. */
  bring(inView: readonly QZ_Component[], around: readonly QZ_Component[]): boolean {
    const [small, large] = [inView.filter((component) => !isLarge(component)), inView.filter(isLarge)];
    for (const component of small.slice(0, smallAtOnce)) component.renderIfNear();
    this.awaited = [...small.slice(smallAtOnce), ...(small.length < smallAtOnce ? drawSome(large) : large)];
    for (const component of this.awaited) component.showPlace?.();
    // The frame has had enough of the large ones.
    if (this.isBehind || (large.length > 0 && around.length > 0)) return false;
    for (const component of around) if (!isLarge(component)) component.renderIfNear();
    return drawSome(around.filter(isLarge)).length === 0;
  }
}

/** Answers those that are left. */
function drawSome(components: readonly QZ_Component[]): readonly QZ_Component[] {
  const end = performance.now() + portion;
  let [elements, letters] = [0, 0];
  const last = components.findIndex((component) => {
    component.renderIfNear();
    letters += lengthOf(component);
    if (component.showPlace) elements += component.element.getElementsByTagName('*').length;
    if (elements > elementsAtOnce) {
      elements = 0;
      // Only then is known how long they take.
      component.element.getBoundingClientRect();
    }
    return letters > lettersAtOnce || performance.now() > end;
  });
  return last < 0 ? [] : components.slice(last + 1);
}
