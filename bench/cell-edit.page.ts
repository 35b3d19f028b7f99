import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openSheets } from './support/sheets.ts';

const { enter, share } = await openSheets({ large: amount(10_000, 500), small: 100 });
let price = 100;

/** Writes a price, until it and the sums show, and a co-editor has it too. */
async function write(cid: string): Promise<number> {
  const spreadsheet = await enter(cid);
  return elapsed(async () => {
    spreadsheet.selection.selectCell({ row: 3, col: 1 });
    spreadsheet.enterEditMode(true);
    const field = spreadsheet.ground.querySelector('textarea') as HTMLTextAreaElement;
    field.value = `${price++}.50`;
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    spreadsheet.endWriting();
    await share();
  }, 5);
}

/** A cell of a table of ten thousand rows against one of a hundred. The ratio falls for a while, as the compiler comes to the larger one. */
export default { limit: 2.5, pairs: 41, ours: () => write('large'), bare: () => write('small') } satisfies Benchmark;
