/*
 * Builds the controls for the theme of a spreadsheet and for the look and number format of its
 * selected cells, once as a settings panel and once as a toolbar. Both take the present values
 * from formatOfSelected and write through ofCells, which gets the name of a change and its fields.
 * Each holds its own part for the number format, which the panel shows as a section and the
 * toolbar as a button. Controls for cells appear when exactly one spreadsheet is chosen and
 * something is selected in it.
 */
import { colorOr } from '#common/utils/colours.ts';
import { commandButton } from '#common/widgets/command.ts';
import { currencyOf } from '#contract/currencies.ts';
import { customsOf } from '#contract/locale.ts';
import { type CellFormat, currencies, datePatterns, type FormatOptions } from '#contract/powerups/spreadsheet/formats.ts';
import { choice, dropDown, html, numberBox, type Property, switchBox, toggleButton } from '../../components/base/kind.ts';
import { SettingsPart } from '../../components/base/SettingsPart.ts';
import { type Colors, colorRows, colorTools, documentColor, menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { cellCommands, lineItems, lookCommands } from './menu.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/**
 * The keys are what is stored as the format of a cell, the values what the list shows.
 */
const formats = { text: 'Text', number: 'Number', currency: 'Currency', percentage: 'Percentage', date: 'Date' };
const currencyNames = Object.fromEntries(Object.entries(currencies).map(([code, sign]) => [code, `${code} ${sign}`]));
/** A sheet that was brought here may have another one. */
const withOwn = (currency = '') => (currency in currencyNames ? currencyNames : { ...currencyNames, [currency]: currency });
/**
 * A pattern is its own label, so what is picked is stored as it reads.
 */
const dateNames = Object.fromEntries(datePatterns.map((pattern) => [pattern, pattern]));
const aligns = {
  left: { label: 'Align left', icon: 'align-left' },
  center: { label: 'Align centre', icon: 'align-center' },
  right: { label: 'Align right', icon: 'align-right' },
} as const;

/** What a format begins with. */
const firstOptions: Readonly<Record<CellFormat, FormatOptions>> = {
  text: {},
  number: { decimals: 0, separator: false },
  currency: { currency: 'USD', decimals: 2 },
  percentage: { decimals: 2 },
  date: { format: customsOf().isDayFirst ? 'DD/MM/YYYY' : 'MM/DD/YYYY' },
};

/** How the selected cells show numbers and dates. */
class QZ_SheetFormatSettings extends SettingsPart<{ spreadsheetData: string }> {
  override readonly title = 'Number format';
  override readonly icon = 'number-123';
  override readonly needs = 'spreadsheetData';

  override controls() {
    const [first] = this.components as unknown as readonly QZ_Spreadsheet_ID[];
    // Without a spreadsheet the controls show plain text, and writing does nothing.
    const { cellFormat: format, cellFormatOptions: stored } = first?.formatOfSelected ?? { cellFormat: 'text', cellFormatOptions: {} };
    // Stored options win over the first ones, which fill the gaps: a currency stored with no more
    // than decimals 0 shows as USD with 0 decimals.
    const options = { ...firstOptions[format], ...stored };
    const set = (format: CellFormat, options: FormatOptions) => first?.ofCells('setCellFormat', { format, options });
    // Another format starts afresh and drops the options of the one before. For a currency, the
    // result of currencyOf takes the place of USD.
    const begin = (format: CellFormat) =>
      set(format, { ...firstOptions[format], ...(format === 'currency' && { currency: currencyOf() }) });
    // Writes one option together with the others as they are shown. Setting decimals to 3 on a new
    // number format sends decimals 3 and separator false.
    const option = <Name extends keyof FormatOptions>(name: Name) =>
      ({ value: options[name], write: (value) => set(format, { ...options, [name]: value }) }) as Property<
        NonNullable<FormatOptions[Name]>
      >;
    // An entry is false where a control does not fit the format; plain text without options leaves
    // the first list alone. An emptied box for decimals goes back to what the format begins with,
    // 2 for a currency and 0 for a number.
    return [
      dropDown('Format', { value: format, write: begin }, formats, { width: 'wide' }),
      'decimals' in options &&
        numberBox('Decimals', option('decimals'), {
          max: 15,
          decimals: 0,
          whenEmpty: firstOptions[format].decimals ?? 0,
          ...(format !== 'currency' && { width: 'wide' }),
        }),
      format === 'currency' && dropDown('Currency', option('currency'), withOwn(options.currency)),
      format === 'number' && switchBox('Thousands separator', option('separator'), { width: 'wide' }),
      format === 'date' && dropDown('Date format', option('format'), dateNames, { width: 'wide' }),
    ];
  }
}

type Panel = PowerUpPanel<QZ_Spreadsheet_ID> | PowerUpToolbar<QZ_Spreadsheet_ID>;

/**
 * Shared by the rows of the panel and the tools of the toolbar. The functions are given the
 * spreadsheet when they are called, and read the format of the selection at that time.
 */
const colorsOf = (panel: Panel): Colors => [
  [
    'Text colour',
    'letter-t',
    documentColor(
      panel,
      (spreadsheet) => colorOr(spreadsheet.formatOfSelected.fontColor, '#000000'),
      (spreadsheet, color) => spreadsheet.ofCells('setFontColor', { color }),
    ),
  ],
  [
    'Fill colour',
    'paint',
    documentColor(
      panel,
      (spreadsheet) => colorOr(spreadsheet.formatOfSelected.bgColor, '#ffffff'),
      (spreadsheet, color) => spreadsheet.ofCells('setBgColor', { color }),
    ),
  ],
];

/**
 * The state of the wrap button is read when the list is built, so the list has to be built again
 * to show a change.
 */
function togglesOf(spreadsheet: QZ_Spreadsheet_ID): unknown[] {
  const { textWrap } = spreadsheet.formatOfSelected;
  return [
    ...lookCommands.map((command) => commandButton<QZ_Spreadsheet_ID>(command, spreadsheet)),
    toggleButton('Wrap text', { value: textWrap, write: (wraps) => spreadsheet.ofCells('setTextWrap', { wraps }) }, 'text-wrap'),
  ];
}

const clearTool = (spreadsheet: QZ_Spreadsheet_ID) => commandButton<QZ_Spreadsheet_ID>(cellCommands.clearFormat, spreadsheet);

const alignOf = (spreadsheet: QZ_Spreadsheet_ID) =>
  choice(
    'Align',
    { value: spreadsheet.formatOfSelected.textAlign, write: (align) => spreadsheet.ofCells('setTextAlign', { align }) },
    aligns,
  );

export class QZ_Spreadsheet_IDSettings extends PowerUpPanel<QZ_Spreadsheet_ID> {
  /**
   * The part is typed for spreadsheetData alone and casts its components back to spreadsheets, so
   * its host must be a panel of spreadsheets.
   */
  private readonly format = new QZ_SheetFormatSettings(this as never);

  override controls() {
    return [choice('Theme', this.property('spreadsheetTheme'), { light: 'Light', dark: 'Dark' }, { width: 'wide' })];
  }

  protected override sections(): unknown[] {
    // A second component means that several are chosen, and a selection of cells belongs to one
    // sheet.
    const [spreadsheet, other] = this.components;
    if (!spreadsheet || other || spreadsheet.selection.isEmpty || spreadsheet.isReadonly) return [];
    return [
      this.section('Cells', [
        html`<div class="qz-line">${togglesOf(spreadsheet)}${clearTool(spreadsheet)}</div>`,
        alignOf(spreadsheet),
        ...colorRows(colorsOf(this)),
      ]),
      this.format.section(),
    ];
  }
}

export class QZ_Spreadsheet_IDQuickSettings extends PowerUpToolbar<QZ_Spreadsheet_ID> {
  private readonly format = new QZ_SheetFormatSettings(this as never);

  override controls() {
    const [spreadsheet, other] = this.components;
    // Tools for the selected cells take the place of the theme button; without a selection the
    // theme is offered.
    if (spreadsheet && !other && !spreadsheet.selection.isEmpty) return this.ofCells(spreadsheet);
    const { value, write } = this.property('spreadsheetTheme');
    // The toggle needs a yes or no, so a theme other than dark counts as light.
    const theme = { value: value === 'dark', write: (isDark: boolean) => write(isDark ? 'dark' : 'light') };
    return [toggleButton('Dark theme', theme, 'moon')];
  }

  private ofCells(spreadsheet: QZ_Spreadsheet_ID): unknown[] {
    return [
      ...togglesOf(spreadsheet),
      alignOf(spreadsheet),
      colorTools(colorsOf(this)),
      this.format.button(),
      clearTool(spreadsheet),
      menuTool('Rows and columns', 'table-row', [...lineItems(spreadsheet, 'rows'), 'line', ...lineItems(spreadsheet, 'cols')]),
    ];
  }
}
