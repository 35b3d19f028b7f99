/*
 * Draws a small SVG chart, as a string, from a type and the JSON of its data. `read` turns the
 * JSON into labels and numbers, lines and bars share one scale, and the pie has a drawing of its
 * own. JSON that cannot be parsed gives an empty chart, not an error.
 */
import { htmlEncode } from '#contract/markup.ts';
import { isRecord } from '#contract/plain-data.ts';

const [width, height, foot] = [400, 240, 24];
const colors = ['#00795a', '#e0922f', '#3b6fd4', '#b4498f', '#6a7c75', '#c8503c', '#35a3a0', '#8a6d3b'];

/** A chart of a generated screen, whose values stand in its tag. */
export function drawPrototypeChart(type: string, json: string): string {
  const { labels, values } = read(json);
  // The floor of 1 keeps `up` from dividing by zero; the one in the next line does the same for an
  // empty list.
  const most = Math.max(1, ...values);
  const step = width / Math.max(1, values.length);
  // With the values 5 and 10 the taller bar is 240 - 24 - 16 = 200 high and the other 100, so
  // their tops lie at y 16 and 116. Negative values count as zero.
  const up = (value: number) => (Math.max(0, value) / most) * (height - foot - 16);
  const at = (index: number) => [round((index + 0.5) * step), round(height - foot - up(values[index] ?? 0))] as const;
  const words = labels.map((label, index) => text(at(index)[0], height - 6, label)).join('');
  const drawings: Readonly<Record<string, () => string>> = {
    line: () =>
      `<polyline fill="none" stroke="var(--accent)" stroke-width="3" stroke-linejoin="round" points="${values.map((_, index) => at(index).join()).join(' ')}"/>${words}`,
    pie: () => pie(labels, values),
  };
  const bars = () =>
    values
      .map((value, index) => {
        const [, y] = at(index);
        return `<rect x="${round((index + 0.2) * step)}" y="${y}" width="${round(0.6 * step)}" height="${round(up(value))}" rx="3" fill="var(--accent)"/>`;
      })
      .join('') + words;
  return `<svg viewBox="0 0 ${width} ${height}" width="100%" height="100%" font-size="12" fill="var(--quiet)">${(drawings[type] ?? bars)()}</svg>`;
}

function pie(labels: readonly string[], values: readonly number[]): string {
  const all = values.reduce((sum, value) => sum + Math.max(0, value), 0) || 1;
  let from = 0;
  return values
    .map((value, index) => {
      const share = (Math.max(0, value) / all) * 100;
      const color = colors[index % colors.length];
      // A stroke of 100 on a radius of 50 fills a whole disc. Its length counts as 100, so shares
      // are dash lengths: the values 1 and 3 give 25 and 75, the second shifted by -25.
      const slice = `<circle cx="110" cy="110" r="50" fill="none" stroke="${color}" stroke-width="100" pathLength="100" stroke-dasharray="${round(share)} 100" stroke-dashoffset="${round(-from)}"/>`;
      from += share;
      const y = 40 + index * 22;
      return `${slice}<rect x="236" y="${y - 10}" width="12" height="12" rx="2" fill="${color}"/><text x="256" y="${y}">${htmlEncode(labels[index] ?? '')}</text>`;
    })
    .join('');
}

const text = (x: number, y: number, words: string) => `<text x="${x}" y="${y}" text-anchor="middle">${htmlEncode(words)}</text>`;
const round = (value: number) => Math.round(value * 10) / 10;

function read(json: string): { labels: string[]; values: number[] } {
  try {
    const { labels, datasets } = JSON.parse(json);
    const [first] = Array.isArray(datasets) ? datasets : [];
    const data: unknown = isRecord(first) ? first.data : [];
    // Only the first dataset counts. Labels that are no list throw here and so give the empty
    // chart; a value that is not a number becomes 0.
    return { labels: (labels as unknown[]).map(String), values: Array.isArray(data) ? data.map((value) => Number(value) || 0) : [] };
  } catch {
    return { labels: [], values: [] };
  }
}
