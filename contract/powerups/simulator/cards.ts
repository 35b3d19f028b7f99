/*
 * Decides how many columns each card spans: its type gives a size, the size a width, and rows that
 * fall short are widened, on copies of the cards, until they fill the grid.
 */
import { clamp } from '../../clamp.ts';
import type { SimulationView } from './model.ts';

const sizes: Readonly<Record<string, string>> = {
  metric: 'small',
  sparkline: 'small',
  progress: 'small',
  gauge: 'small',
  line: 'large',
  area: 'large',
  bar: 'large',
  sensitivity: 'large',
  distribution: 'large',
  mapregions: 'large',
  mappoints: 'large',
};

export const defaultSize = (type: string): string => (Object.hasOwn(sizes, type) ? (sizes[type] as string) : 'medium');

/** How many columns a card takes. */
export function viewSpan({ type, span, size }: SimulationView, columns: number): number {
  // Text such as "2" counts too; what is no number, zero or negative falls back to the size.
  const own = Number.parseInt(String(span), 10);
  const named = { small: 1, medium: 2 }[size || defaultSize(type)] ?? columns;
  return clamp(own > 0 ? own : named, 1, columns);
}

/** Cards that leave room at the end of their row share it. */
export function fillCardRows<Card extends SimulationView>(cards: readonly Card[], columns: number): Card[] {
  const filled: Card[] = [];
  let [row, left]: [Card[], number] = [[], columns];
  const end = () => {
    for (const [index, card] of row.entries()) {
      // Earlier cards get the larger share: with 2 columns left among 3 cards, they gain 1, 1 and
      // 0.
      const more = Math.ceil(left / (row.length - index));
      left -= more;
      filled.push(more > 0 ? { ...card, span: viewSpan(card, columns) + more } : card);
    }
    [row, left] = [[], columns];
  };
  for (const card of cards) {
    const span = viewSpan(card, columns);
    if (span > left) end();
    row.push(card);
    left -= span;
  }
  end();
  return filled;
}
