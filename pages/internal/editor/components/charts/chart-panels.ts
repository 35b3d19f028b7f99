/*
 * Builds the controls with which the selected charts are changed, once as a settings panel and
 * once as a quick toolbar. Each of the two makes its own instance of the colour settings; the
 * panel places it as a section, the toolbar behind a button. Conditional controls use &&, so one
 * that does not apply leaves a false value in the list.
 */
import { GeneratingToolbar } from '../base/GeneratingToolbar.ts';
import { colorRow, html, PropertiesPanel, type Property, switchBox, textField, toggleButton, toolButton } from '../base/kind.ts';
import type { AnyPart } from '../base/SettingsPart.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import type { DataChart } from './DataChart.ts';

type Colors = Pick<DataChart, 'chartColors' | 'gridColor' | 'showGrid'>;

/** The most legends whose colours the panel lists: with more it would be of no use. */
const mostRows = 60;

/** A colour for each legend of the first chart, and that of the grid. All selected charts take the whole list. */
class QZ_ChartColorSettings extends SettingsPart<Colors> {
  override readonly title = 'Chart colours';
  override readonly icon = 'palette';
  override readonly needs = 'chartColors';

  /**
   * The rows come from the first selected chart alone, and with nothing selected there are none.
   * Each row carries its index in chartColorsArray, which finds the entry to replace even where
   * two legends or colours are equal.
   */
  override controls() {
    const chart = this.components[0] as DataChart | undefined;
    if (!chart) return [];
    const rows = chart.legendColors.slice(0, mostRows).map(([index, { legend, backgroundColor }]) => {
      // Copies the whole list with one entry changed, then returns a function that stores it as
      // JSON. The list is made before that function runs, so each component it is given gets the
      // same string, whatever colours it had.
      const assign = (color: string) => {
        const colors = chart.chartColorsArray.map((entry, each) => (each === index ? { ...entry, backgroundColor: color } : entry));
        return (component: Colors) => Object.assign(component, { chartColors: JSON.stringify(colors) });
      };
      const color: Property<string> = {
        value: backgroundColor,
        write: (color) => this.edit(assign(color)),
        preview: (color) => this.preview(assign(color)),
      };
      // A series with no name still needs a label: index 2 becomes "Series 3".
      return colorRow(legend || `Series ${index + 1}`, color);
    });
    // The first chart decides here too: while its grid is hidden, the colour of the grid is not
    // offered.
    return [rows, this.has('gridColor') && chart.showGrid && colorRow('Grid', this.property('gridColor'))];
  }
}

/** The button that does what a double click on the chart does. */
export const editDataButton = ({ editor, items }: Pick<PropertiesPanel, 'editor' | 'items'>): unknown =>
  items.length === 1 && html`<button class="qz-btn is-wide" @click=${() => editor.editText()}>Edit data</button>`;

export class ChartSettings extends PropertiesPanel<DataChart> {
  private readonly colors: AnyPart = new QZ_ChartColorSettings(this);

  override controls() {
    return [
      this.has('title') && textField('Title', this.property('title'), { width: 'wide' }),
      switchBox('Legend', this.property('showLegend')),
      switchBox('Labels', this.property('showLabels')),
      this.has('showGrid') && switchBox('Grid', this.property('showGrid')),
      editDataButton(this),
    ];
  }

  override sections() {
    return [this.colors.section()];
  }
}

export class ChartQuickSettings extends GeneratingToolbar<DataChart> {
  private readonly colors: AnyPart = new QZ_ChartColorSettings(this);

  override controls() {
    return [
      this.colors.button(),
      this.has('showGrid') && toggleButton('Grid', this.property('showGrid'), 'grid-4x4'),
      toggleButton('Labels', this.property('showLabels'), 'number-123'),
      toggleButton('Legend', this.property('showLegend'), 'list'),
      this.items.length === 1 && toolButton('Edit data', 'table', () => this.editor.editText()),
    ];
  }
}
