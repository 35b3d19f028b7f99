import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { type CellValue, isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import type { Worksheet } from '#contract/powerups/spreadsheet.ts';
import { customsIn } from '#contract/settle-cells.ts';
import type { Calculation } from './formulas/Calculation.ts';
import type { SheetCellField } from './SheetCellField.ts';

/** Loaded with the first formula. */
let formulas:
  | Pick<typeof import('./formulas/Calculation.ts') & typeof import('./formulas/values.ts'), 'Calculation' | 'sheetValueText'>
  | undefined;

let hasFailed = false;

/** Loads what works out formulas. Where it cannot be loaded, formulas go on showing their texts. */
export async function loadFormulas(): Promise<void> {
  if (formulas) return;
  try {
    const [{ Calculation }, { sheetValueText }] = await Promise.all([import('./formulas/Calculation.ts'), import('./formulas/values.ts')]);
    formulas = { Calculation, sheetValueText };
  } catch (error) {
    hasFailed = true;
    reportError(error);
  }
}

/** What the cells of a sheet come to. It is never stored: each window works it out for itself. */
export class Results {
  private data: Worksheet['data'] = {};
  private calculation: Calculation | undefined;
  private hasCommas: boolean | undefined;

  /** Takes the sheet, with what is being written. True when formulas wait for their code, and show their texts until then. */
  takeIn(sheet: Worksheet, field: SheetCellField | undefined): boolean {
    const { place, kept } = field ?? {};
    this.data = place && kept ? { ...sheet.data, [getCellId(place.row, place.col)]: kept.data } : sheet.data;
    this.hasCommas = undefined;
    const hasFormulas = Object.values(this.data).some(isFormula);
    this.calculation = hasFormulas && formulas ? new formulas.Calculation(this.data, sheet) : undefined;
    return hasFormulas && !formulas && !hasFailed;
  }

  /** Whether each letter that is written in this field may change other cells. */
  dependOn({ element }: SheetCellField): boolean {
    return this.calculation !== undefined || isFormula(element.value);
  }

  resultOf(id: string): CellValue {
    const value = this.calculation?.resultOf(id) ?? this.data[id] ?? '';
    // Behind the last digits that a number can hold there is only noise.
    if (typeof value === 'number') return Number(value.toPrecision(15));
    return typeof value === 'string' ? value : (formulas?.sheetValueText(value) ?? '');
  }

  /** A number as the cells of the sheet are written, whoever looks at it: next to 1,42 a reader would take 1.207 for more than a thousand. */
  written(number: string): string {
    const texts = () => Object.values(this.data).filter((cell) => typeof cell === 'string' && /\d[.,]\d/.test(cell) && !isFormula(cell));
    this.hasCommas ??= customsIn(texts() as string[]).hasDecimalComma ?? false;
    return this.hasCommas ? number.replaceAll(/(?<=\d)[.,](?=\d)/g, (mark) => (mark === '.' ? ',' : '.')) : number;
  }

  /** Why a formula has no result. */
  problemOf(id: string): string {
    const value = this.calculation?.resultOf(id);
    return typeof value === 'object' ? value.reason : '';
  }
}
