import { assetURL } from '#common/records/asset-addresses.ts';
import { own, record } from '#common/records/record.ts';
import { clamp } from '#contract/clamp.ts';
import type { WorkflowBoardRecord } from '#contract/records/WorkflowRecord.ts';

/** The id of the column of the pages that have no status. */
export const unassigned = 'unassigned';

/** A page on a board; its id is the page's. */
export class QZ_WorkflowItem extends record(
  { id: '', boardid: '', clientid: '', sortDate: 0, projectId: '', pageName: '', comments: 0, navHide: own(false) },
  {
    thumbnailURL: ({ clientid, projectId, id }) =>
      assetURL.bucketPath(`company/${clientid}/projects/${projectId}/pages/${id}/image/thumb/${id}.png`),
  },
) {}

/** A status, with the pages that have it. */
export class QZ_WorkflowBoard {
  id = '';
  name = '';
  clientid = '';
  projectId = '';
  /** Its place among the columns, from 1. */
  sortDate = 0;
  color = '#cccccc';
  workflowItemList: QZ_WorkflowItem[] = [];
  delBoardPerm = false;

  cast({ id = '', name = '', clientid = '', projectId = '', sortDate = 0, workflowItemList }: Partial<WorkflowBoardRecord>): this {
    const items = (workflowItemList ?? []).map((item) => new QZ_WorkflowItem().cast(item));
    return Object.assign(this, { id, name, clientid, projectId, sortDate, workflowItemList: items });
  }
}

export const DEFCOLORS = ['#8b9794', '#e0a030', '#3b82d6', '#8a63d2', '#1f9d74', '#d9634c', '#d65c9e', '#2aa5b8'];

/** A colour that belongs to a text, as six hexadecimal digits; `percent` makes it lighter or darker. */
export function string_to_color(text: string, percent = -10): string {
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = text.charCodeAt(index) + (hash << 5) - hash;
  const digits = [24, 16, 8, 0].map((shift) => ((hash >> shift) & 0xff).toString(16));
  const value = Number.parseInt(digits.join(''), 16);
  const lighten = (channel: number) => clamp(channel + Math.round(2.55 * percent), 0, 255);
  return [value >> 16, (value >> 8) & 0xff, value & 0xff].map((channel) => lighten(channel).toString(16).padStart(2, '0')).join('');
}
