/*
 * Offers the text colour and column width of a customer journey map in a settings panel, and again
 * in a quick toolbar that adds templates and preset widths. Both classes build on the same two
 * helpers, so a value is read and written the same way from either place.
 */
import { pixelRow } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { colorRows, colorTools, documentColor, documentProperty, menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { templateList } from './journey-template-names.ts';
import type { QZ_CustomerJourney_ID } from './QZ_CustomerJourney_ID.ts';

type Panel = Settings<QZ_CustomerJourney_ID>;

const colorsOf = (panel: Panel) => {
  const assign = (map: QZ_CustomerJourney_ID, fontColor: string) => Object.assign(map, { fontColor });
  return [['Text colour', 'letter-t', documentColor(panel, ({ fontColor }) => fontColor, assign)]] as const;
};

/**
 * Reading rounds the stored width, which the toolbar relies on: it ticks a preset by strict
 * equality, so a stored 199.6 reads as 200 and ticks Medium.
 */
const widthOf = (panel: Panel) =>
  documentProperty(
    panel,
    ({ columnWidth }) => Math.round(columnWidth),
    (map, cellWidth) => map.change('setwidth', { cellWidth }),
  );

const widths = { Narrow: 150, Medium: 200, Wide: 280 };

export class QZ_CustomerJourney_IDSettings extends PowerUpPanel<QZ_CustomerJourney_ID> {
  override controls() {
    return [pixelRow('Column width', widthOf(this)), colorRows(colorsOf(this))];
  }
}

export class QZ_CustomerJourney_IDQuickSettings extends PowerUpToolbar<QZ_CustomerJourney_ID> {
  override controls() {
    const width = widthOf(this);
    const items = Object.entries(widths).map(([label, value]) => ({
      label,
      checked: width.value === value,
      run: () => width.write(value),
    }));
    // A second selected map fills `other`, and the template menu gives way to an empty string,
    // because a template is applied to one map only.
    const [map, other] = this.components;
    const templates = templateList.map(([name, { label, icon }]) => ({ label, icon, run: () => void map?.applyCJMTemplate(name) }));
    return [
      other ? '' : menuTool('Change template', 'template', templates),
      menuTool('Column width', 'arrows-horizontal', items),
      ...colorTools(colorsOf(this)),
    ];
  }
}
