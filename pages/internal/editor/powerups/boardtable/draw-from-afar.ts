import { html, type TemplateResult } from 'lit';
import { colorOr } from '#common/utils/colours.ts';
import { type FieldOption, fieldValueIn, findOption, type TableValue } from '#contract/powerups/boardtable/document.ts';
import { contrastOn, displayText } from '#contract/powerups/boardtable/values.ts';
import type { BoardTable, TableField, TableRow } from '#contract/powerups/boardtable.ts';
import { inlineStyle } from '../../components/base/kind.ts';
import { Strokes, widthOfWords } from '../base/strokes.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { chosenSide } from './sides.ts';
import { toneOf } from './types.ts';

/** Of a longer table only the rows in sight are drawn, as they are. */
const mostRows = 1000;
/** Pictures and notes show from afar, too. */
const showsAfar = /^(?:icon|media|stickies)$/;
/** In heights of the letters: a line, the room beside words, and that above and below them. */
const [lineHeight, beside, around] = [1.35, 0.75, { usual: 1.1, dense: 0.56 }];

/**
 * A table as it looks where nobody can read it: strokes for its words, and the grounds of its cells. To lay out and paint the cells themselves
 * takes the browser many times as long. Nothing for one whose look from afar is another, or which scrolls: that would begin at its top again.
 */
export function drawFromAfar(table: QZ_BoardTable_ID, { cols, rows, style }: BoardTable): TemplateResult | undefined {
  if (rows.length > mostRows || style.scroll || cols.some(({ type }) => showsAfar.test(type))) return undefined;
  const { width, height, fontSize, fontColor, scale } = table;
  const [room, line] = [beside * fontSize, lineHeight * fontSize];
  const padding = (style.dense ? around.dense : around.usual) * fontSize;
  const lines = [undefined, ...rows].map((row) => {
    let x = 0;
    const cells = cols.map((field) => {
      const [left, free] = [x, field.w * scale - 2 * room];
      x += field.w * scale;
      const length = widthOfWords(row ? wordsIn(row, field) : field.name, fontSize);
      return { field, x: left + room, free, length, count: Math.max(1, Math.ceil(length / free)) };
    });
    return { row, cells, height: padding + line * Math.max(...cells.map(({ count }) => count)) };
  });
  // The table is as high as it was when somebody last read it.
  const share = height / lines.reduce((sum, { height }) => sum + height, 0);
  const [words, fills, rules] = [new Strokes(), new Strokes(), new Strokes()];
  const head = colorOr(style.header ?? undefined, '');
  let y = 0;
  for (const [index, { row, cells, height }] of lines.entries()) {
    const bottom = y + height * share;
    const cover = (color: string, x: number, width: number) => fills.add(color, `M${x} ${y}h${width}V${bottom}h${-width}z`);
    if (!row) cover('var(--head)', 0, width);
    else if (row.fill) cover(colorOr(row.fill, 'none'), 0, width);
    else if (style.band && index % 2 === 0) cover('#19211e08', 0, width);
    for (const { field, x, free, length, count } of cells) {
      const own = row?.st?.[field.id];
      const ground = colorOr(own?.bg, '') || (row ? colorOr(row.fill, '') : '');
      if (own?.bg) cover(ground, x - room, free + 2 * room);
      const ink = row ? colorOr(own?.c, ground ? contrastOn(ground) : '') : 'var(--head-ink)';
      const options = row ? optionsIn(fieldValueIn(row, field), field) : [];
      const side = own?.a ?? chosenSide(field);
      const from = x + Math.max(0, free - length) * (side === 'right' ? 1 : side === 'center' ? 0.5 : 0);
      const top = y + (padding / 2) * share;
      if (options[0])
        fills.add(
          toneOf(options[0].t)[0],
          `M${from - room / 2} ${top}h${Math.min(free, length) + room}v${line * count * share}H${from - room / 2}z`,
        );
      for (let at = 0; length > 0 && at < count; at++)
        words.add(ink, `M${from} ${top + (at + 0.5) * line * share}h${Math.min(free, length - at * free)}`);
    }
    y = bottom;
    if (style.borders !== 'none') rules.add('var(--line)', `M0 ${y}h${width}`);
  }
  const font = { color: fontColor, ...(head && { '--head': head, '--head-ink': contrastOn(head) }) };
  return html`<div class="boardtable" data-look=${style.theme} style=${inlineStyle(font)}>
    <svg class="look-afar" width=${width} height=${height} role="img" aria-label="${table.kindTitle}, ${rows.length} rows, ${cols.length} fields">
      ${fills.fills()}${rules.lines()}${words.words()}
    </svg>
  </div>`;
}

/** To write numbers and days as people of a country do takes far longer, and they are about as long. */
function wordsIn(row: TableRow, field: TableField): string {
  const value = fieldValueIn(row, field);
  if (field.type === 'number' || field.type === 'date') return String(value ?? '');
  return field.type === 'checkbox' ? '✓' : displayText(value, field);
}

const optionsIn = (value: TableValue | undefined, field: TableField): readonly FieldOption[] =>
  field.type === 'select' || field.type === 'multi' ? [value].flat().flatMap((id) => findOption(field, id) ?? []) : [];
