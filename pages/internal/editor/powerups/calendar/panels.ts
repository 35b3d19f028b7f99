import type { Property } from '#common/widgets/controls.ts';
import { choiceItems, dropDown } from '#common/widgets/fields/choices.ts';
import { type CalendarTheme, calendarThemes, calendarViews } from '#contract/powerups/calendar.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { type Colors, colorRows, colorTools, documentColor, menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { calendarColors } from './colors.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';

const colorsOf = (panel: Settings<QZ_Calendar_ID>): Colors =>
  (
    [
      ['Background', 'background', 'bgColor', 'setcomponentbgcolor'],
      ['Text', 'letter-t', 'fontColor', 'setcomponentfontcolor'],
    ] as const
  ).map(([label, icon, name, change]) => {
    const read = ({ calendarTheme, document }: QZ_Calendar_ID) => calendarColors(calendarTheme, document?.settings ?? {})[name];
    return [label, icon, documentColor(panel, read, (calendar, color) => calendar.change(change, { color }))];
  });

const themeOf = (panel: Settings<QZ_Calendar_ID>, shown: Property<CalendarTheme>): Property<CalendarTheme> => ({
  ...shown,
  write: (theme) => panel.edit((calendar) => void calendar.change('settheme', { theme })),
});

export class QZ_Calendar_IDSettings extends PowerUpPanel<QZ_Calendar_ID> {
  override controls() {
    return [
      dropDown('View', this.property('calendarView'), calendarViews),
      dropDown('Theme', themeOf(this, this.property('calendarTheme')), calendarThemes),
      colorRows(colorsOf(this)),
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
