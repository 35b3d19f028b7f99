import { getContrastColor } from '#common/utils/colours.ts';
import type { Diagram } from '#contract/diagram.ts';
import type { CompactComponent } from '../../model/compact-form.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

const [paper, paleInk, paleLine] = ['#FFFFFF', '#F3F5F4', '#B9C3BE'];

/** Answers the colour on which something of a diagram shows that belongs to these nodes. */
export function groundsIn(
  { nodeDataArray: nodes }: Diagram,
  known: ReadonlyMap<string, QZ_Component>,
  frame: QZ_Component | null,
): (keys: readonly string[]) => string {
  const around = (key: string | undefined): string[] => {
    const group = nodes.find((node) => node.key === key)?.group;
    return group === undefined ? [] : [group, ...around(group)];
  };
  return ([first, ...others]) => {
    const group = around(first).find((each) => others.every((other) => around(other).includes(each)));
    return fillOf(group === undefined ? frame : known.get(group));
  };
}

function fillOf(component: QZ_Component | null | undefined): string {
  if (!component) return paper;
  const { fillColors, fillType, fillAlpha } = component as QZ_Component & Filled;
  // A theme may not have been written down yet.
  const shown: Filled = { fillColors, fillType, fillAlpha, ...component.derived?.() };
  const isFilled = shown.fillType !== 'none' && shown.fillAlpha !== 0;
  return (isFilled && shown.fillColors?.[0]?.toUpperCase()) || paper;
}

interface Filled {
  readonly fillColors?: readonly string[];
  readonly fillType?: string;
  readonly fillAlpha?: number;
}

/** Lines and the words that stand by themselves take the colours of their ground. What was there before keeps its own. */
export function onGround(record: CompactComponent, groundOf: ReturnType<typeof groundsIn>): CompactComponent {
  const { id = '', from, to, arrowColor, caption } = record;
  const keys = from && to && arrowColor ? [from.id, to.id] : caption ? [id] : undefined;
  const ground = keys ? groundOf(keys) : paper;
  if (ground === paper) return record;
  const isDark = getContrastColor(ground) === 'white';
  return {
    ...record,
    ...(isDark && { fontColor: paleInk }),
    ...(arrowColor !== undefined && { labelBackground: ground, ...(isDark && { arrowColor: paleLine }) }),
  };
}
