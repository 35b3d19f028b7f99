/*
 * Offers the settings of the selected timelines twice, in a full panel and in a quick toolbar.
 * Both take their controls from settingsOf, which joins for each setting the way to read it, with
 * its default, and the change that stores it, so the two cannot drift apart. The tables of choices
 * have the stored values as keys and the words shown to the user as values.
 */
import { colorOr } from '#common/utils/colours.ts';
import { choiceItems } from '#common/widgets/fields/choices.ts';
import { defaultAccentColor, type TimelineSettings } from '#contract/powerups/timeline.ts';
import { colorTool } from '../../components/base/color-tool.ts';
import { choice, colorRow, toolButton } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { documentColor, documentProperty, IllustratedToolbar, menuTool, PowerUpPanel } from '../base/PowerUpToolbar.ts';
import type { QZ_Timeline_ID } from './QZ_Timeline_ID.ts';

const themes = {
  light: { label: 'Light', icon: 'sun' },
  dark: { label: 'Dark', icon: 'moon' },
  transparent: { label: 'Transparent', icon: 'square' },
} as const;
const layouts = { horizontal: 'Horizontal', vertical: 'Vertical' };
const labelTypes = { date: 'Dates', label: 'Labels' };

/**
 * The default covers a missing theme, and the check a stored name that is not in the table, for
 * which the toolbar would find no label or icon. Only own keys count, so "toString" gives 'light'
 * too.
 */
const themeOf = ({ theme = 'light' }: TimelineSettings): keyof typeof themes => (Object.hasOwn(themes, theme) ? theme : 'light');

/** The settings in the documents of all selected timelines. */
const settingsOf = (panel: Settings<QZ_Timeline_ID>) => ({
  theme: documentProperty(
    panel,
    ({ settings }) => themeOf(settings),
    (timeline, theme) => timeline.change('settheme', { theme }),
  ),
  layout: documentProperty(
    panel,
    ({ settings }) => settings.layout ?? 'horizontal',
    (timeline, layout) => timeline.change('setlayout', { layout }),
  ),
  labelType: documentProperty(
    panel,
    ({ settings }) => settings.labelType ?? 'date',
    (timeline, labelType) => timeline.change('setlabeltype', { labelType }),
  ),
  accentColor: documentColor(
    panel,
    ({ settings }) => colorOr(settings.accentColor, defaultAccentColor),
    (timeline, accentColor) => timeline.change('setaccentcolor', { accentColor }),
  ),
});

export class QZ_Timeline_IDSettings extends PowerUpPanel<QZ_Timeline_ID> {
  override controls() {
    const { theme, layout, labelType, accentColor } = settingsOf(this);
    return [
      choice('Layout', layout, layouts),
      choice('Events show', labelType, labelTypes),
      choice('Theme', theme, themes),
      colorRow('Accent colour', accentColor),
    ];
  }
}

export class QZ_Timeline_IDQuickSettings extends IllustratedToolbar<QZ_Timeline_ID> {
  override controls() {
    const [timeline, other] = this.components;
    const { theme, layout, labelType, accentColor } = settingsOf(this);
    // Without one common value there is no entry in the table to look up, so the button gets a
    // label and an icon of its own.
    const { label, icon } = theme.value ? themes[theme.value] : { label: 'Mixed', icon: 'square' as const };
    // A new event needs one timeline to go to, so the button is left out as soon as a second is
    // selected.
    return [
      other ? '' : toolButton('Add event', 'plus', () => timeline?.addEvent()),
      menuTool('Layout', 'layout', [...choiceItems(layout, layouts), 'line', ...choiceItems(labelType, labelTypes)]),
      menuTool(`Theme: ${label}`, icon, choiceItems(theme, themes)),
      colorTool('Accent colour', 'paint', accentColor),
    ];
  }
}
