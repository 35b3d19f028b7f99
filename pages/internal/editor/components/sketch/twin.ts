import { newSeed, seedOf } from '../base/hand-drawn.ts';
import { type QZ_Component, tones, withProperties } from '../base/kind.ts';
import type { FillStyle } from '../base/twins.ts';

/** The properties of all hand-drawn components. */
export const wobble = () => ({ roughness: 1, seed: 0 });

/** A twin of lines alone. */
export const inked = (borderWidth = 1) => ({ qzltcosketchmode: true, borderColor: tones.ink, borderWidth, ...wobble() });

/** The fill of a hand-drawn component: a colour in one of the four styles. */
export const shading = (fillColor = tones.paper, fillType: FillStyle = 'solid') => ({ fillColor, fillType, fillAlpha: 1 });

export const sketchFill = (fillColor?: string, fillType?: FillStyle) => ({ ...shading(fillColor, fillType), ...inked() });

/** What only a clean drawing can show. */
const cleanOnly = ['fillColors', 'borderColors', 'borderType', 'borderShow', 'borderRadius', 'shadowType', 'cssJson'];

type Twin<Base extends abstract new () => QZ_Component, Own extends object> = ReturnType<typeof withProperties<Base, [Own]>>;

/**
 * A kind with the content and the editing of `Clean`, which stores `own` in place of its fill, border and shadow, and of what it
 * `lacks`. The drawing of `Clean` then shows the content alone.
 */
export function twinOf<Base extends abstract new () => QZ_Component, Own extends ReturnType<typeof wobble>>(
  Clean: Base,
  own: Own,
  lacks: readonly string[] = [],
): Twin<Base, Own> {
  const dropped = [...cleanOnly, ...lacks].filter((name) => !(name in own));
  abstract class Sketched extends withProperties(Clean as typeof QZ_Component, own as ReturnType<typeof wobble>) {
    constructor() {
      super();
      this.hiddenControls = [...(this.hiddenControls ?? []), ...dropped];
    }

    override prepare(): void {
      super.prepare?.();
      this.seed ||= newSeed();
    }

    /** One that was stored without a seed has the same one in every window, and its copies keep it. */
    wasRead(): void {
      if (!this.seed) this.e2xml.setProperty('seed', seedOf(this.cid));
    }
  }
  const defaults = Object.entries(Sketched.prototype.defaults).filter(([name]) => !dropped.includes(name));
  Object.defineProperty(Sketched.prototype, 'defaults', { value: { ...Object.fromEntries(defaults) } });
  return Sketched as never;
}
