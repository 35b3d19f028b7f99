/*
 * Draws one month as a header, a row of weekdays and a grid of days, with a panel for month, year
 * and colours. `draw` first brings the stored month and year into range, then works out the empty
 * cells before the first day and the length of the month. Today is marked only if it falls in the
 * month shown.
 */
import { getContrastColor } from '#common/utils/colours.ts';
import {
  colorRow,
  fill,
  font,
  frame,
  glyph,
  html,
  inkOnPaper,
  inlineStyle,
  numberBox,
  PropertiesPanel,
  QZ_Component,
  tones,
  withProperties,
} from '../../base/kind.ts';
import '../forms.css';
import { fieldBorder, sized, within } from '../field.ts';

/**
 * Read once, when the module loads; the default month and year stay the same if the month turns
 * while the editor is open.
 */
const firstShown = new Date();
const monthNames = 'January February March April May June July August September October November December'.split(' ');
const weekdays = ['Su', 'Mo', 'Tu', 'We', 'Th', 'Fr', 'Sa'];

/** The days of one month, by weeks that begin on Sunday. */
export class QZ_Calendar extends withProperties(
  QZ_Component,
  { month: firstShown.getMonth() + 1, year: firstShown.getFullYear() },
  fill(),
  fieldBorder(),
  font({ fontColor: tones.ink, fontSize: 13 }),
  { headerColor: tones.paper, headerFontColor: tones.ink, weekColor: tones.paper, weekFontColor: tones.faint },
  sized(240, 240),
) {
  readonly monthNames = monthNames;

  override inkColor(): string | undefined {
    return inkOnPaper(this);
  }

  override draw() {
    // Out of range or missing numbers are drawn as the nearest valid ones, so month 0 gives 1, and
    // fractions are cut off.
    const [month, year] = [Math.trunc(within(this.month, 1, 12)), Math.trunc(within(this.year, 1, 9999))];
    // Given to the constructor, a year below 100 would count from 1900.
    const dayOf = (monthIndex: number, day: number) => new Date(new Date(0).setUTCFullYear(year, monthIndex, day));
    // February 2024 begins on a Thursday, so 4 cells stay empty. Day 0 of the next month is the
    // last of this one, 29, which makes 33 cells.
    const blanks = dayOf(month - 1, 1).getUTCDay();
    const days = Array.from({ length: blanks + dayOf(month, 0).getUTCDate() }, (_, index) => (index < blanks ? '' : index - blanks + 1));
    const now = new Date();
    // In another month this is `false`, which equals no cell, as cells hold numbers or an empty
    // string.
    const marked = now.getFullYear() === year && now.getMonth() === month - 1 && now.getDate();
    const today = inlineStyle({ backgroundColor: this.fontColor, color: getContrastColor(this.fontColor) });
    const content = html`<div class="form-month" style=${inlineStyle({ backgroundColor: this.headerColor, color: this.headerFontColor })}>
        ${glyph('fa-chevron-left')}<span class="kind-label">${monthNames[month - 1]} ${year}</span>${glyph('fa-chevron-right')}
      </div>
      <div class="form-days" style=${inlineStyle({ backgroundColor: this.weekColor, color: this.weekFontColor })}>${weekdays.map(cell)}</div>
      <div class="form-days">${days.map((day) => (day === marked ? html`<span class="form-today" style=${today}>${day}</span>` : cell(day)))}</div>`;
    // Letters that do not fit would run into each other.
    const fontSize = `${Math.min(this.fontSize, this.width / 11, this.height / 11)}px`;
    return frame(this, content, { display: 'grid', grid: '1.5fr 1fr 6fr / 100%', alignItems: 'stretch', gap: 0, fontSize });
  }
}

const cell = (content: string | number) => html`<span>${content}</span>`;

export class QZ_CalendarSettings extends PropertiesPanel<QZ_Calendar> {
  override controls() {
    return [
      numberBox('Month', this.property('month'), { min: 1, max: 12, decimals: 0 }),
      numberBox('Year', this.property('year'), { min: 1, decimals: 0 }),
      colorRow('Header', this.property('headerColor')),
      colorRow('Header font', this.property('headerFontColor')),
      colorRow('Week', this.property('weekColor')),
      colorRow('Week font', this.property('weekFontColor')),
    ];
  }
}
