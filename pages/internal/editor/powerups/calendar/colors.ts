import { colord } from 'colord';
import { colorOr } from '#common/utils/colours.ts';
import { type CalendarSettings, themeBackground } from '#contract/powerups/calendar.ts';

/** Colours that the user has chosen count before the theme, and text that they have not chosen suits the background. */
export function calendarColors(theme: string, settings: CalendarSettings): { bgColor: string; fontColor: string; isDark: boolean } {
  const bgColor = colorOr(settings.bgColor, themeBackground(theme));
  const isDark = colord(bgColor).isDark();
  return { bgColor, fontColor: colorOr(settings.fontColor, isDark ? '#e6ebe9' : '#19211e'), isDark };
}
