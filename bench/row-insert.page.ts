import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openSheets } from './support/sheets.ts';

const { enter, share } = await openSheets({ large: amount(10_000, 500), small: 100 });

/** Inserts a row near the top, moves and deletes it, until all of that shows, and a co-editor has it too. */
async function arrange(cid: string): Promise<number> {
  const spreadsheet = await enter(cid);
  return elapsed(async () => {
    spreadsheet.insertLines('rows', 5, 1);
    await share();
    spreadsheet.change('movelines', { axis: 'rows', at: 5, to: 8 });
    await share();
    spreadsheet.deleteLines('rows');
    await share();
  });
}

/** A row in a table of ten thousand against one in a hundred. All cells below it have other names in the stored text then. */
export default { limit: 10, pairs: 5, ours: () => arrange('large'), bare: () => arrange('small') } satisfies Benchmark;
