import type { QZ_Component } from './QZ_Component.ts';

/** For how many milliseconds of a frame components are drawn, and the large ones laid out; so many elements of these together, as that is timed. */
const [portion, elementsAtOnce] = [16, 250];
/** How many small components come into view in one frame, however long they take, and however short. */
const [leastAtOnce, mostAtOnce] = [200, 600];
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
    const end = performance.now() + portion;
    const drawn = small.findIndex((component, index) => {
      component.renderIfNear();
      return index + 1 >= mostAtOnce || (index + 1 >= leastAtOnce && performance.now() > end);
    });
    const left = drawn < 0 ? [] : small.slice(drawn + 1);
    this.awaited = [...left, ...(left.length > 0 ? large : drawSome(large, end))];
    for (const component of this.awaited) component.showPlace?.();
    // The frame has had enough of the large ones.
    if (this.isBehind || (large.length > 0 && around.length > 0)) return false;
    for (const component of around) if (!isLarge(component)) component.renderIfNear();
    return drawSome(around.filter(isLarge), end).length === 0;
  }
}

/** Draws until then, but at least one; answers those that are left. */
function drawSome(components: readonly QZ_Component[], end: number): readonly QZ_Component[] {
  let [elements, letters] = [0, 0];
  const last = components.findIndex((component) => {
    component.renderIfNear();
    letters += lengthOf(component);
    if (component.showPlace) elements += component.element.querySelectorAll('*').length;
    if (elements > elementsAtOnce) {
      elements = 0;
      // Only then is known how long they take.
      component.element.getBoundingClientRect();
    }
    return letters > lettersAtOnce || performance.now() > end;
  });
  return last < 0 ? [] : components.slice(last + 1);
}
