import { rounded } from '#contract/powerups/design/fields.ts';
import type { DesignElement } from '#contract/powerups/design.ts';
import { chartSingle } from '../../design/drawing/charts/chart.ts';
import { type ChartElement, firstOf } from '../../design/drawing/charts/parts.ts';
import type { DrawnText } from '../../design/drawing/text/draw-text.ts';
import type { MotionState } from './state.ts';

/** What is written otherwise than in the document, while an element is not whole. */
export type PartialChange = Partial<Pick<DrawnText, 'letters' | 'spread' | 'text'>> | Partial<Pick<ChartElement, 'data' | 'max' | 'whole'>>;

/** What an entrance changes in what an element says, and not only in where it stands; nothing once the element is whole. */
export function partial(element: DesignElement, { frac }: Pick<MotionState, 'frac'>): PartialChange | undefined {
  const enter = element.anim?.in;
  if (!enter || frac >= 1) return undefined;
  if (element.type === 'chart') return enter.fx === 'count' ? countedChart(element, frac) : undefined;
  if (element.type !== 'text') return undefined;
  const k = rounded(frac, 3);
  switch (enter.fx) {
    case 'type':
      return { letters: { k, span: 1, by: 'key' } };
    case 'letters':
      return { letters: { k, span: 6 } };
    case 'words':
      return { letters: { k, span: 2, by: 'word' } };
    case 'track':
      return { spread: rounded((1 - k) * 0.9, 3) };
    case 'count':
      return { text: countedText(element.text, enter.from ?? 0, frac) };
    default:
      return undefined;
  }
}

/** Whether there are times at which `partial` changes an element. */
export const canBePartial = ({ type, anim }: DesignElement): boolean =>
  (type === 'text' && ['type', 'letters', 'words', 'track', 'count'].includes(anim?.in?.fx ?? '')) ||
  (type === 'chart' && anim?.in?.fx === 'count');

/** The first number of a text on its way, written as it is in the end. Each one on the way shows for as long as any other. */
export function countedText(text: string, from: number, frac: number): string {
  return text.replace(/-?\d[\d,]*(?:\.\d+)?/, (written) => {
    const isGrouped = /\d,\d{3}/.test(written);
    // "1,5" has no groups, and its comma is where the decimals begin.
    const isComma = !isGrouped && /^-?\d+,\d+$/.test(written);
    const plain = isComma ? written.replace(',', '.') : written.replaceAll(',', '');
    const digits = plain.split('.')[1]?.length ?? 0;
    const [end, unit] = [Number(plain), 10 ** digits];
    const steps = Math.round(Math.abs(end - from) * unit);
    const step = Math.floor(frac * (steps + 1));
    const value = step < steps ? from + (Math.sign(end - from) * step) / unit : end;
    const [whole = '', decimals] = Math.abs(value).toFixed(digits).split('.');
    const grouped = isGrouped ? whole.replace(/\B(?=(\d{3})+$)/g, ',') : whole;
    const sign = value < 0 && /[1-9]/.test(`${whole}${decimals}`) ? '-' : '';
    return `${sign}${grouped}${decimals ? `${isComma ? ',' : '.'}${decimals}` : ''}`;
  });
}

/** A chart whose values are still growing, on the scale that they have in the end. Whole numbers stay whole. */
function countedChart({ kind, data, max }: ChartElement, frac: number): Partial<Pick<ChartElement, 'data' | 'max' | 'whole'>> {
  const grown = (value: number) => (Number.isInteger(value) ? Math.round(value * frac) : rounded(value * frac, 4));
  const sums = data.map(({ value }) =>
    Array.isArray(value) ? (kind === 'stacked' ? value.reduce((sum, each) => sum + Math.max(0, each), 0) : Math.max(...value)) : value,
  );
  return {
    data: data.map(({ label, value }) => ({ label, value: Array.isArray(value) ? value.map(grown) : grown(value) })),
    ...(!chartSingle(kind) && { max: max ?? Math.max(0, ...sums) }),
    ...((kind === 'pie' || kind === 'donut') && { whole: data.reduce((sum, datum) => sum + Math.max(0, firstOf(datum)), 0) }),
  };
}
