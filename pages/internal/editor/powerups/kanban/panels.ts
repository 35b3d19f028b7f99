/*
 * Builds the colour and theme controls of a kanban board, as rows for the settings panel and as
 * tools for the toolbar. Both get their colours from one function, which looks at the first
 * selected component: with a list selected there, the controls address that list by its id, and
 * otherwise the boards' own settings. Reading falls back on a default colour, and writing goes
 * through a named change of the board.
 */
import { colorOr } from '#common/utils/colours.ts';
import { defaultKanbanAccent, themeColors } from '#contract/powerups/kanban.ts';
import { choice, toggleButton } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { type Colors, colorRows, colorTools, documentColor, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import type { QZ_Kanban_ID } from './QZ_Kanban_ID.ts';

/**
 * The third entry is a key both of the document's settings and of the theme's default colours, so
 * it must exist in both; the fourth is the change that writes it.
 */
const boardColors = [
  ['Board background', 'background', 'bgColor', 'setcomponentbgcolor'],
  ['Board text', 'letter-t', 'fontColor', 'setcomponentfontcolor'],
  ['List background', 'layout-columns', 'listColor', 'setlistcolor'],
  ['List text', 'text-caption', 'listFontColor', 'setlistfontcolor'],
] as const;

/** The colours of the selected list, or else of all selected boards. */
function colorsOf(panel: Settings<QZ_Kanban_ID>): Colors {
  const column = panel.components[0]?.selectedColumn;
  if (column) {
    const { id: columnId, color, fontColor } = column;
    const accent = documentColor(
      panel,
      () => colorOr(color, defaultKanbanAccent),
      (kanban, color) => kanban.change('setcolumncolor', { columnId, color }),
    );
    const name = documentColor(
      panel,
      () => colorOr(fontColor, '#172b4d'),
      (kanban, color) => kanban.change('setcolumnfontcolor', { columnId, color }),
    );
    return [
      ['List colour', 'paint', accent],
      ['List name', 'letter-t', name],
    ];
  }
  return boardColors.map(([label, icon, name, change]) => {
    // Any theme but 'dark' takes its defaults from the light colours, so an unset theme still
    // finds one.
    const read = ({ kanbanTheme, document }: QZ_Kanban_ID) =>
      colorOr(document?.settings[name], themeColors[kanbanTheme === 'dark' ? 'dark' : 'light'][name]);
    return [label, icon, documentColor(panel, read, (kanban, color) => kanban.change(change, { color }))];
  });
}

export class QZ_Kanban_IDSettings extends PowerUpPanel<QZ_Kanban_ID> {
  override controls() {
    return [choice('Theme', this.property('kanbanTheme'), { light: 'Light', dark: 'Dark' }, { width: 'wide' }), colorRows(colorsOf(this))];
  }
}

export class QZ_Kanban_IDQuickSettings extends PowerUpToolbar<QZ_Kanban_ID> {
  protected override get takeover(): unknown {
    return this.components[0]?.selectedColumn ? colorTools(colorsOf(this)) : super.takeover;
  }

  override controls() {
    const { value, write } = this.property('kanbanTheme');
    // The switch knows only true and false, so the theme's name is translated both ways.
    const theme = { value: value === 'dark', write: (isDark: boolean) => write(isDark ? 'dark' : 'light') };
    return [colorTools(colorsOf(this)), toggleButton('Dark theme', theme, 'moon')];
  }
}
