import { isTypable } from './kinds.ts';
import type { ControlLabel } from './naming.ts';

/** A control of the page. */
export interface Control {
  readonly el: Element;
  kind: string;
  readonly rect: DOMRect;
  readonly label: ControlLabel;
  /** The controls around it, the nearest first. */
  readonly around: readonly Control[];
}

const areaOf = ({ rect }: Control) => rect.width * rect.height;

/** Collapses nested controls that cover the same spot: the one with the best name stays. */
export function collapseNested(controls: readonly Control[]): Control[] {
  const all = new Set(controls);
  const gone = new Set<Control>();
  const inner = new Map<Control, Control[]>();
  for (const one of controls) for (const outer of one.around) if (all.has(outer)) inner.set(outer, [...(inner.get(outer) ?? []), one]);
  /** Whether a control only holds several others, each of which stays. */
  const isHolder = (outer: Control) => outer.label.fromText && (inner.get(outer) ?? []).filter(({ label }) => !label.guessed).length >= 2;
  const drop = (control: Control, heir: Control) => {
    gone.add(control);
    absorb(heir, control);
  };
  for (const one of controls) {
    for (const outer of one.around) {
      if (!all.has(outer)) continue;
      if (isHolder(outer)) gone.add(outer);
      else if (areaOf(one) < areaOf(outer) / 2) continue;
      else if (isTypable(one.kind) && !isTypable(outer.kind)) gone.add(outer);
      else if (outer.label.guessed && !one.label.guessed) drop(outer, one);
      else if (one.label.guessed || one.label.text === outer.label.text) drop(one, outer);
    }
  }
  for (const [outer, within] of inner) {
    const known = within.filter(({ label }) => !label.guessed);
    const [only] = within;
    if (outer.label.guessed && within.length === 1 && only && known.length === 1) drop(outer, only);
  }
  return controls.filter((control) => !gone.has(control));
}

/** Leaves out what only wraps a control of the same size and name, and what has no name. */
export function dedupe(controls: readonly Control[]): Control[] {
  return controls.filter((control, index) => {
    if (!control.label.text) return false;
    const next = controls.slice(index + 1, index + 6);
    const outside = next.findIndex(({ around }) => !around.includes(control));
    const same = next.slice(0, outside < 0 ? next.length : outside).find((one) => isSame(one, control));
    if (same) absorb(same, control);
    return !same;
  });
}

const isSame = (one: Control, other: Control) =>
  Math.abs(one.rect.width - other.rect.width) < 4 &&
  Math.abs(one.rect.height - other.rect.height) < 4 &&
  one.label.text === other.label.text;

/** The one that stays says what it is, if the other knew that better. */
function absorb(heir: Control, { kind }: Control): void {
  if (heir.kind === 'clickable') heir.kind = kind;
}
