import { type DesignElement, type DesignPage, FONT_NAME } from '#contract/powerups/design.ts';
import { getIcons, iconsReady, loadIcons } from './drawing/icons.ts';
import { fontSpecs, whenFonts } from './drawing/text/fonts.ts';
import { getWorld, loadWorld, worldReady } from './drawing/world.ts';

/** In milliseconds: a text appears in another font rather than late. */
const fontTime = 5000;

type Typed = readonly Pick<DesignElement, 'type'>[];

const lacksIcons = (els: Typed) => !iconsReady() && els.some(({ type }) => type === 'icon');
const lacksWorld = (els: Typed) => !worldReady() && els.some(({ type }) => type === 'map');

/** Whether the icons and maps among these can be drawn. */
export const canDraw = (els: Typed): boolean => !lacksIcons(els) && !lacksWorld(els);

/** Waits for the letters, icons and maps that elements are drawn from. Without it others stand in their places. */
export const untilDrawn = (els: Typed): Promise<unknown> =>
  Promise.allSettled([lacksIcons(els) && getIcons(), lacksWorld(els) && getWorld()]);

/** What drawings need besides their markup: letters, icons and maps. */
export class Needs {
  /** What has been asked for last, by kind. */
  private readonly asked = new Map<string, string>();

  /** `wait` gets a promise for all that has to arrive. What is drawn is to be drawn again then. */
  fetch({ els }: Pick<DesignPage, 'els'>, wait: (until: Promise<unknown>) => void): void {
    const specs = fontSpecs({ els }).filter(({ font }) => FONT_NAME.test(font));
    const has = (type: string) => (els.some((element) => element.type === type && !element.hidden) ? type : '');
    this.fetchOnce('fonts', JSON.stringify(specs), () => wait(whenFonts(specs, fontTime)));
    this.fetchOnce('icons', iconsReady() ? '' : has('icon'), () => wait(new Promise<void>(loadIcons)));
    this.fetchOnce('world', worldReady() ? '' : has('map'), () => wait(new Promise<void>(loadWorld)));
  }

  /** Loads something once, until this is called with another key. */
  fetchOnce(kind: string, key: string, load: () => void): void {
    if (this.asked.get(kind) === key) return;
    this.asked.set(kind, key);
    if (key) load();
  }
}
