/*
 * Turns one element of a captured page into the matching form widget, chart or icon. `controlNode`
 * asks for a chart first and then goes by the element's type, keeping its box and taking size,
 * corner and edge colour from its styles. It returns undefined for anything it does not know, so
 * the caller can treat that element otherwise.
 */
import { iconNamed } from '../drawing/icons.ts';
import { hexOn } from './colors.ts';
import type { PageElement } from './elements.ts';
import { radiusOf } from './labels.ts';
import type { NewWidget } from './parts.ts';
import { fontSizeIn } from './styles.ts';

/**
 * Kinds of input that all become the same `input` widget.
 */
const fields = new Set([
  'text',
  'email',
  'password',
  'search',
  'tel',
  'url',
  'number',
  'time',
  'date',
  'month',
  'week',
  'datetime-local',
  'file',
]);
const lines = new Set(['linechart', 'line', 'areachart', 'horizontallinechart', 'verticallinechart']);

/** The widgets of what a page says itself to be a field, a tick, a chart or an icon; nothing for any other element. */
export function controlNode(el: PageElement): NewWidget[] | undefined {
  const { x, y, w, h, type, source, st, border } = el;
  const { value = '', isChecked, icon } = source.container;
  if (w < 4 || h < 4) return undefined;
  const box = { x, y, w, h };
  // The top border speaks for all sides; the bottom one steps in for fields that are merely
  // underlined.
  const edge = border && hexOn((border.Top ?? border.Bottom)?.c);
  const field = { size: fontSizeIn(st), radius: Math.round(radiusOf(el)), ...(edge && { line: edge }) };
  if (source.isChartComponent) return [{ ...chartOf(el), ...box }];
  if (type === 'checkbox' || type === 'radio') {
    return [{ type, ...box, props: { text: value, checked: isChecked === true }, ...(value && { style: { size: fontSizeIn(st) } }) }];
  }
  if (type === 'select') return [{ type: 'dropdown', ...box, props: { ...bare, value }, style: field }];
  if (type === 'textarea') return [{ type, ...box, props: { label: '', placeholder: value }, style: field }];
  if (fields.has(type)) return [{ type: 'input', ...box, props: { ...bare, placeholder: value }, style: field }];
  if (type === 'range') return [{ type: 'slider', ...box, props: { value: Number(value) || 50 } }];
  // Needs a name that `iconNamed` knows; otherwise the element counts as no control.
  if (type === 'icon' && icon && iconNamed(icon)) return [{ type: 'icon', ...box, props: { name: iconNamed(icon) } }];
  return undefined;
}

/**
 * The captured words go into the field itself, so the widget gets no label of its own.
 */
const bare = { label: '', labelPos: 'none' };

function chartOf({ source }: PageElement): Pick<NewWidget, 'type' | 'props'> {
  const { chartType, originalChartType, chartData, chartConfig } = source;
  const kind = (chartType || originalChartType || '').toLowerCase();
  const { labels = [], datasets = [] } = chartData ?? chartConfig?.data ?? {};
  const values = datasets[0]?.data;
  // A kind that is neither round nor in `lines`, even an empty one, becomes a bar chart.
  const type = kind === 'pie' || kind === 'doughnut' ? 'piechart' : lines.has(kind) ? 'linechart' : 'barchart';
  // Only the first dataset is taken. Without proper arrays `props` is left out altogether.
  return { type, ...(Array.isArray(values) && Array.isArray(labels) && { props: { values: [...values], labels: labels.map(String) } }) };
}
