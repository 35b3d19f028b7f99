import { hexToRGB } from '#common/utils/colours.ts';
import { colorRow, slider, tones } from '../../base/kind.ts';
import type { FillStyle } from '../../base/twins.ts';
import { QZ_DataGrid, QZ_DataGridSettings } from '../../tables/QZ_DataGrid.ts';
import { boxFigure, fillOnly, rectangle, sketch, strokes, using } from '../figures.ts';
import { inked, twinOf } from '../twin.ts';

const own = { ...inked(), fillType: 'solid' as FillStyle, headerFillColor: tones.track };

/** A table: each line of its text is a row, and commas part the cells. */
export class QZ_SketchDataGrid extends twinOf(QZ_DataGrid, own, ['headerFillColors', 'headerFillType']) {
  override draw() {
    const { width, height } = this;
    const { rows, width: columns } = this.cells;
    const [across, down] = [width / columns, height / rows.length];
    const bands = rows.map((_, index) => fillOnly(rectangle(0, index * down, width, down), { fill: this.fillOfRow(index) }));
    const lines = (count: number, path: (index: number) => string) =>
      Array.from({ length: count - 1 }, (_, index) => strokes(path(index + 1)));
    const rules = [
      ...(this.horizontalGridLines ? lines(rows.length, (index) => `M0 ${index * down}H${width}`) : []),
      ...(this.verticalGridLines ? lines(columns, (index) => `M${index * across} 0V${height}`) : []),
    ];
    return sketch(this, [...bands, ...rules, using({ fill: '' }, boxFigure(this))], super.draw());
  }

  protected override lookOfRow(index: number) {
    return this.showHeaders && index === 0 ? { color: this.headerFontColor, fontWeight: 'bold' } : {};
  }

  private fillOfRow(index: number): string {
    const inBody = index - Number(this.showHeaders);
    if (inBody < 0) return hexToRGB(this.headerFillColor, this.headerFillAlpha);
    return inBody % 2 ? hexToRGB(this.fillColor2, this.rowFillAlpha2) : hexToRGB(this.fillColor, this.rowFillAlpha);
  }
}

export class QZ_SketchDataGridSettings extends QZ_DataGridSettings {
  protected override headerFill() {
    return [colorRow('Header', this.property('headerFillColor')), slider('Header opacity', this.property('headerFillAlpha'))];
  }
}
