import type { Box, Point } from '#common/utils/geometry.ts';
import type { CompactComponent } from '../../model/compact-form.ts';

interface Ways {
  /** The text of the label. */
  readonly text: string;
  readonly percent: number;
  readonly box?: Box | undefined;
  readonly arrowStyle?: string;
  /** The points of the line, if it shall not find its way itself. */
  readonly points?: readonly Point[] | undefined;
}

/** A link of a diagram. */
export function connector(
  from: NonNullable<CompactComponent['from']>,
  to: NonNullable<CompactComponent['to']>,
  { text, percent, points, box = { x: 0, y: 0, width: 0, height: 0 }, ...look }: Ways,
): CompactComponent {
  const label = { id: crypto.randomUUID(), text, percent };
  return {
    t: 'QZ_ConnectorPath',
    x: box.x,
    y: box.y,
    w: box.width,
    h: box.height,
    from,
    to,
    arrowColor: '#5B6B64',
    arrowThickness: 1.5,
    fontSize: 13,
    ...look,
    ...(points && { pts: points.map(({ x, y }): [number, number] => [x - box.x, y - box.y]), checkIsArrowDirectionProper: false }),
    ...(text && { labelCollection: JSON.stringify([{ ...label, cid: label.id }]) }),
  };
}
