/*
 * Builds the calendar's controls for the settings panel and for the quick toolbar. Both get view,
 * theme and colours from the same helpers; the panel adds the first day of the week, the hour
 * format and the opening date. Colours, theme and these settings are written with
 * `calendar.change`, each under its own change name, whereas the view is a plain property of the
 * component.
 */
import type { Property } from '#common/widgets/controls.ts';
import { choiceItems, dropDown } from '#common/widgets/fields/choices.ts';
import { type CalendarTheme, calendarThemes, calendarViews } from '#contract/powerups/calendar.ts';
import { row } from '../../components/base/rows.ts';
import type { Settings } from '../../components/base/Settings.ts';
import {
  type Colors,
  colorRows,
  colorTools,
  documentColor,
  documentProperty,
  menuTool,
  PowerUpPanel,
  PowerUpToolbar,
} from '../base/PowerUpToolbar.ts';
import { calendarColors } from './colors.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';

/**
 * Each row holds the label, the icon, the key in the resolved colours and the name of the change
 * that writes it. `as const` keeps the last two as exact names, so that a misspelt one fails to
 * compile.
 */
const colorsOf = (panel: Settings<QZ_Calendar_ID>): Colors =>
  (
    [
      ['Background', 'background', 'bgColor', 'setcomponentbgcolor'],
      ['Text', 'letter-t', 'fontColor', 'setcomponentfontcolor'],
    ] as const
  ).map(([label, icon, name, change]) => {
    // Reads the colour resolved from the theme and the settings together, not the stored setting
    // alone.
    const read = ({ calendarTheme, document }: QZ_Calendar_ID) => calendarColors(calendarTheme, document?.settings ?? {})[name];
    return [label, icon, documentColor(panel, read, (calendar, color) => calendar.change(change, { color }))];
  });

/**
 * Keys of an object are texts at run time, so `settingOf` reads the stored weekday as text and
 * turns the choice back into a number.
 */
const days = { 0: 'Sunday', 1: 'Monday', 2: 'Tuesday', 3: 'Wednesday', 4: 'Thursday', 5: 'Friday', 6: 'Saturday' };

/** Belongs to the calendar: everybody sees the same weeks and hours in it. */
const settingOf = (panel: Settings<QZ_Calendar_ID>, name: 'weekStartsOn' | 'timeFormat' | 'startFrom', usual: string): Property<string> =>
  documentProperty(
    panel,
    ({ document }) => String(document?.settings[name] ?? usual),
    (calendar, value) => calendar.change('setsettings', { [name]: name === 'weekStartsOn' ? Number(value) : value }),
  );

/**
 * Reads the theme as the plain property does, but replaces its `write`, so that a choice goes
 * through a change to the calendar.
 */
const themeOf = (panel: Settings<QZ_Calendar_ID>, shown: Property<CalendarTheme>): Property<CalendarTheme> => ({
  ...shown,
  // `void` drops what `change` returns, so the edit callback returns nothing.
  write: (theme) => panel.edit((calendar) => void calendar.change('settheme', { theme })),
});

export class QZ_Calendar_IDSettings extends PowerUpPanel<QZ_Calendar_ID> {
  /**
   * The last argument of `settingOf` is what shows while the calendar has no such setting: Sunday,
   * 24 hours and today. Showing it doesn't store it.
   */
  override controls() {
    return [
      dropDown('View', this.property('calendarView'), calendarViews),
      dropDown('Theme', themeOf(this, this.property('calendarTheme')), calendarThemes),
      colorRows(colorsOf(this)),
      row('Week begins', dropDown('Week begins', settingOf(this, 'weekStartsOn', '0'), days)),
      row('Hours', dropDown('Hours', settingOf(this, 'timeFormat', '24h'), { '12h': '1 to 12', '24h': '0 to 23' })),
      row('Opens at', dropDown('Opens at', settingOf(this, 'startFrom', 'today'), { today: 'Today', firstEvent: 'The first event' })),
    ];
  }
}

export class QZ_Calendar_IDQuickSettings extends PowerUpToolbar<QZ_Calendar_ID> {
  override controls() {
    return [
      menuTool('View', 'calendar', choiceItems(this.property('calendarView'), calendarViews)),
      menuTool('Theme', 'palette', choiceItems(themeOf(this, this.property('calendarTheme')), calendarThemes)),
      colorTools(colorsOf(this)),
    ];
  }
}
