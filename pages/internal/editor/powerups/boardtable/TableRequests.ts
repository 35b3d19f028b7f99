import { problemText } from '#common/problems.ts';
import { localAIConnected, requireAI } from '#common/utils/ai.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { BoardTable } from '#contract/powerups/boardtable/document.ts';
import {
  isOfPictures,
  mostTablePictures,
  opRequest,
  type TableOp,
  tableAIFailure,
  tableCellKey,
} from '#contract/powerups/boardtable/operations.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

/** What a table was when it was asked about, by the ids of the operations: a page that was fetched anew has another object for it. */
const asked = new Map<string, BoardTable>();

export const takeAskedTable = (id: string | undefined): BoardTable | undefined => {
  const found = asked.get(id ?? '');
  asked.delete(id ?? '');
  return found;
};

/** What the AI is writing in a table. Several operations may be under way, each with its own cells. */
export class TableRequests {
  /** The operation that will write a cell last. */
  private readonly busy = new Map<string, string>();

  constructor(private readonly table: QZ_BoardTable_ID) {}

  isBusy({ rowId, fieldId }: OfCell): boolean {
    return this.busy.size > 0 && this.busy.has(tableCellKey(rowId, fieldId));
  }

  hasAsked(id: string | undefined): boolean {
    return [...this.busy.values()].includes(id ?? '');
  }

  /** Another field is on its way. */
  get hasField(): boolean {
    return this.busy.has('field');
  }

  async run(given: TableOp): Promise<void> {
    const { table, busy } = this;
    const { document: read } = table;
    const field = given.kind === 'fill' ? table.fieldOf({ fieldId: given.col }) : undefined;
    const enableImages = field !== undefined && isOfPictures(field);
    if (!read || table.isReadonly || !isAllowed(enableImages)) return;
    const request = opRequest(read, given, table.people);
    if ('msg' in request) {
      display_ActionIndicator(request.msg);
      return;
    }
    const id = `op${crypto.randomUUID().slice(0, 8)}`;
    const tableOp = { ...request.op, id };
    asked.set(id, read);
    for (const key of tableOp.cells ?? []) busy.set(key, id);
    table.redraw();
    const { prompt, wanted, left = 0 } = request;
    const data = { prompt, userPrompt: given.ask, modify: true, replace: true, enableImages, tableOp, wanted };
    try {
      await aiSource()?.generateAIComp(data, table.eid, table.NAME);
      if (left > 0)
        display_ActionIndicator(`${mostTablePictures} pictures are drawn at a time. ${left} rows are left: fill the field again.`, 6000);
    } catch (error) {
      // The user has heard of it where the request was held back.
      if (!(error instanceof DOMException)) display_ActionIndicator(problemText(error) || tableAIFailure, 6000);
    } finally {
      asked.delete(id);
      this.release(tableOp);
    }
  }

  /** A later operation on the same cell keeps its mark. */
  release({ id = '', cells = [] }: TableOp): void {
    for (const key of cells) if (this.busy.get(key) === id) this.busy.delete(key);
    this.table.redraw();
  }
}

function isAllowed(enableImages: boolean): boolean {
  const isRefused = enableImages && localAIConnected();
  if (isRefused) display_ActionIndicator("Picture fill needs Quazel AI and isn't available on a local agent.");
  return !isRefused && requireAI();
}
