import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { type CellValue, isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { placeKeys, placesAfter } from '#contract/powerups/spreadsheet/lines.ts';
import type { Worksheet } from '#contract/powerups/spreadsheet.ts';
import { customsIn } from '#contract/settle-cells.ts';
import { isStepUnderWay } from '#editor/model/undo/step.ts';
import type { FilledCell } from './filling.ts';
import type { Calculation, Typed } from './formulas/Calculation.ts';
import type { Value } from './formulas/values.ts';
import type { SheetCellField } from './SheetCellField.ts';
import type { Cells } from './SheetText.ts';

/** Loaded with the first sheet. */
let formulas:
  | Pick<typeof import('./formulas/Calculation.ts') & typeof import('./formulas/values.ts'), 'Calculation' | 'sheetValueText'>
  | undefined;

let hasFailed = false;
let loading: Promise<void> | undefined;

/** Loads what works out formulas. Where it cannot be loaded, formulas go on showing their texts. */
export function loadFormulas(): Promise<void> {
  loading ??= load();
  return loading;
}

async function load(): Promise<void> {
  try {
    const [{ Calculation }, { sheetValueText }] = await Promise.all([import('./formulas/Calculation.ts'), import('./formulas/values.ts')]);
    formulas = { Calculation, sheetValueText };
  } catch (error) {
    hasFailed = true;
    loading = undefined;
    reportError(error);
  }
}

/** Where more cells have changed, it is as quick to work out everything anew. */
const mostFollowed = 500;

/** How much is worked out for one drawing: what needs more shows in the next ones, and the window answers in between. */
const atOnce = 2500;
/** As much as that in the step that changes it, which has enough to do. */
const atOnceInStep = 300;

/** What the cells of a sheet come to. It is never stored: each window works it out for itself. */
export class Results {
  private sheet: Pick<Worksheet, 'data' | 'formulas' | 'cellFormats' | 'cellFormatOptions'> | undefined;
  private hasFormulas = false;
  private calculation: Calculation | undefined;
  /** What cells came to before all was worked out anew. */
  private former: Calculation | undefined;
  private isBehind = false;
  /** What is being written. */
  private typed: Typed | undefined;
  /** How many cells have a decimal comma, and how many a decimal point. */
  private marks: { commas: number; points: number } | undefined;

  /** Takes the sheet, with what is being written. True when formulas wait for their code, and show their texts until then. */
  takeIn(sheet: Worksheet, field: SheetCellField | undefined): boolean {
    const { data, cellFormats, cellFormatOptions } = this.sheet ?? {};
    const isKnown = sheet.data === data && sheet.cellFormats === cellFormats && sheet.cellFormatOptions === cellFormatOptions;
    if (!isKnown) {
      const hasFormulas = Object.keys(sheet.formulas).length > 0;
      Object.assign(this, { sheet, calculation: undefined, former: undefined, marks: undefined, hasFormulas });
    }
    const { place, kept } = field ?? {};
    this.typed = place && kept && { id: getCellId(place.row, place.col), value: kept.data };
    const hasFormulas = this.hasFormulas || isFormula(this.typed?.value);
    if (hasFormulas && formulas) this.calculation ??= new formulas.Calculation(sheet.data, sheet);
    this.calculation?.type(this.typed);
    this.calculation?.begin(isStepUnderWay() ? atOnceInStep : atOnce);
    this.isBehind = false;
    return hasFormulas && !formulas && !hasFailed;
  }

  /** The cells of one sheet lie elsewhere in the next one. The difference names what has changed besides, by the lasting names of lines. */
  carry(sheet: Worksheet, next: Worksheet, difference: readonly [before: Cells, now: Cells]): void {
    if (this.sheet?.data !== sheet.data) return;
    // What has gone with its line, nobody asks for.
    const changed = placeKeys(next, [...new Set(difference.flatMap(Object.keys))]);
    this.calculation = changed.length > mostFollowed ? undefined : this.calculation?.carried(next, placesAfter(sheet, next));
    this.former = undefined;
    this.sheet = next;
    if (this.calculation) for (const [, id] of changed) this.calculation.follow(id);
    for (const [index, cells] of difference.entries())
      for (const [key, value] of Object.entries(cells)) if (key.startsWith('data ')) this.count(value, index === 0 ? -1 : 1);
  }

  /** Something else stands in these cells of the sheet that was taken in last. */
  follow(before: Cells, now: Cells): void {
    for (const [key, value] of Object.entries(now)) {
      const [kind, id = ''] = key.split(' ');
      if (kind === 'data') {
        this.count(before[key], -1);
        this.count(value, 1);
        this.hasFormulas ||= isFormula(value);
      }
      this.calculation?.follow(id);
    }
  }

  /** Something else stands in very many cells, all of which are known. */
  followAll(cells: readonly FilledCell[]): void {
    const { cellFormats = {} } = this.sheet ?? {};
    const changed = new Set<string>();
    for (const { kind, id, before, after } of cells) {
      if (kind === 'data') {
        this.count(before, -1);
        this.count(after, 1);
        this.hasFormulas ||= isFormula(after);
      }
      // Of the formats, only that of a day says what a text comes to.
      const isOfDay =
        kind === 'cellFormats' ? before === 'date' || after === 'date' : kind === 'cellFormatOptions' && cellFormats[id] === 'date';
      if (kind === 'data' || isOfDay) changed.add(id);
    }
    if (changed.size > mostFollowed) Object.assign(this, { former: this.calculation ?? this.former, calculation: undefined });
    else for (const id of changed) this.calculation?.follow(id);
  }

  /** What a drawing shows: of a long column whose turn comes later, what it was until now. */
  shownResultOf(id: string): CellValue {
    if (this.calculation?.isReady(id) !== false) return this.resultOf(id);
    this.isBehind = true;
    return asShown(this.former?.knownResultOf(id) ?? '');
  }

  /** Call it after a drawing. True where that has left something out, so that another one has to follow. */
  endDrawing(): boolean {
    if (!this.isBehind) this.former = undefined;
    return this.isBehind;
  }

  /** Whether each letter that is written in this field may change other cells. */
  dependOn({ element }: SheetCellField): boolean {
    return this.calculation !== undefined || isFormula(element.value);
  }

  resultOf(id: string): CellValue {
    return asShown(this.calculation?.resultOf(id) ?? this.contentOf(id));
  }

  /** A number as the cells of the sheet are written, whoever looks at it: next to 1,42 a reader would take 1.207 for more than a thousand. */
  written(number: string): string {
    return this.hasCommas ? number.replaceAll(/(?<=\d)[.,](?=\d)/g, (mark) => (mark === '.' ? ',' : '.')) : number;
  }

  /** Why a formula has no result. */
  problemOf(id: string): string {
    const value = this.calculation?.knownResultOf(id);
    return typeof value === 'object' ? value.reason : '';
  }

  private contentOf(id: string): CellValue {
    return (this.typed?.id === id ? this.typed.value : this.sheet?.data[id]) ?? '';
  }

  private get hasCommas(): boolean {
    const { typed, sheet } = this;
    if (!this.marks) {
      this.marks = { commas: 0, points: 0 };
      for (const value of Object.values(sheet?.data ?? {})) this.count(value, 1);
    }
    const { commas, points } = this.marks;
    const [before, now] = typed ? [hasComma(sheet?.data[typed.id]), hasComma(typed.value)] : [];
    const others = { commas: commas - Number(before === true), points: points - Number(before === false) };
    return others.commas + Number(now === true) > 0 && others.points + Number(now === false) === 0;
  }

  private count(value: unknown, by: 1 | -1): void {
    const hasOne = this.marks && hasComma(value);
    if (this.marks && hasOne !== undefined) this.marks[hasOne ? 'commas' : 'points'] += by;
  }
}

function asShown(value: Value): CellValue {
  // Behind the last digits that a number can hold there is only noise.
  if (typeof value === 'number') return Number(value.toPrecision(15));
  return typeof value === 'string' ? value : (formulas?.sheetValueText(value) ?? '');
}

/** Whether a cell has a decimal comma or a point; nothing where it does not tell. */
const hasComma = (value: unknown): boolean | undefined =>
  typeof value === 'string' && /\d[.,]\d/.test(value) && !isFormula(value) ? customsIn([value]).hasDecimalComma : undefined;
