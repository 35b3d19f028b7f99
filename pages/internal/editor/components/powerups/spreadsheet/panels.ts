/*
 * Offers the theme of the spreadsheet twice, as a choice in the settings panel and as a switch in
 * the toolbar, both on the same property.
 */
import { choice, toggleButton } from '../../base/kind.ts';
import { PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

export class QZ_Spreadsheet_IDSettings extends PowerUpPanel<QZ_Spreadsheet_ID> {
  override controls() {
    return [choice('Theme', this.property('spreadsheetTheme'), { light: 'Light', dark: 'Dark' }, { width: 'wide' })];
  }
}

export class QZ_Spreadsheet_IDQuickSettings extends PowerUpToolbar<QZ_Spreadsheet_ID> {
  override controls() {
    const { value, write } = this.property('spreadsheetTheme');
    // The switch works with a boolean, so it is translated both ways.
    const theme = { value: value === 'dark', write: (isDark: boolean) => write(isDark ? 'dark' : 'light') };
    return [toggleButton('Dark theme', theme, 'moon')];
  }
}
