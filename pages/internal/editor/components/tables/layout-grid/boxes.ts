import './layout-grid.css';
import { html } from 'lit';
import { guidGenerator } from '#common/utils/ids.ts';

export interface LayoutBox {
  readonly id: string;
  /** The children stand side by side, or one below the other. */
  readonly type: 'horizontal' | 'vertical';
  readonly widthValue: number | string;
  readonly widthUnit: string;
  readonly heightValue: number | string;
  readonly heightUnit: string;
  readonly border: boolean;
  readonly children: readonly LayoutBox[];
}

export const newBox = (type: LayoutBox['type'], own: Partial<LayoutBox> = {}): LayoutBox => ({
  id: guidGenerator(),
  type,
  widthValue: '100',
  widthUnit: '%',
  heightValue: '100',
  heightUnit: '%',
  border: true,
  children: [],
  ...own,
});

/** Reads the boxes of a stored list, and leaves out what is none. */
export const readBoxes = (list: unknown): LayoutBox[] =>
  (Array.isArray(list) ? list : []).flatMap((box) => (box?.id ? [{ ...box, children: readBoxes(box.children) }] : []));

export const allBoxes = (boxes: readonly LayoutBox[]): LayoutBox[] => boxes.flatMap((box) => [box, ...allBoxes(box.children)]);

/** `change` answers what stands in the place of a box: itself, another, or nothing. */
export const mapBoxes = (boxes: readonly LayoutBox[], change: (box: LayoutBox) => LayoutBox | []): LayoutBox[] =>
  boxes.flatMap((box) => change({ ...box, children: mapBoxes(box.children, change) }));

/** Boxes that are too large together share the room; one with a size in pixels keeps it. No stored text gets into this CSS. */
export function layoutBoxStyle({ type, widthValue, widthUnit, heightValue, heightUnit, border }: LayoutBox, parent?: LayoutBox): string {
  const length = (value: number | string, unit: string) => `${Number(value) || 0}${unit === 'px' ? 'px' : '%'}`;
  const isFixed = (parent?.type === 'horizontal' ? widthUnit : heightUnit) === 'px';
  const size = `width: ${length(widthValue, widthUnit)}; height: ${length(heightValue, heightUnit)}; flex: 0 ${Number(!isFixed)} auto`;
  const flow = `display: flex; flex-direction: ${type === 'horizontal' ? 'row' : 'column'}; gap: 4px; padding: 4px; overflow: hidden`;
  return `${size}; ${flow}; box-sizing: border-box; border: 1px solid ${border ? '#AEB6B2' : 'transparent'}`;
}

export const outerStyle = 'display: flex; flex-direction: column; width: 100%; height: 100%';

export function drawBoxes(boxes: readonly LayoutBox[], highlighted = ''): unknown {
  const draw = (list: readonly LayoutBox[], parent?: LayoutBox): unknown =>
    list.map(
      (box) =>
        html`<div class=${box.id === highlighted ? 'is-highlighted' : ''} style=${layoutBoxStyle(box, parent)}>${draw(box.children, box)}</div>`,
    );
  return html`<div class="kind-layout" style=${outerStyle}>${draw(boxes)}</div>`;
}
