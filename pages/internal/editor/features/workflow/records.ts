import { assetURL } from '#common/records/asset-addresses.ts';
import { own, record } from '#common/records/record.ts';
import type { WorkflowBoardRecord } from '#contract/records/WorkflowRecord.ts';

/** The id of the column of the pages that have no status. */
export const unassigned = 'unassigned';

/** A page with a status; its id is the page's. */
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
  /** The position among the columns, from 1. */
  sortDate = 0;
  color = '#cccccc';
  workflowItemList: QZ_WorkflowItem[] = [];
  /** @public */
  delBoardPerm = false;

  cast({ id = '', name = '', clientid = '', projectId = '', sortDate = 0, workflowItemList }: Partial<WorkflowBoardRecord>): this {
    this.id = id;
    this.name = name;
    this.clientid = clientid;
    this.projectId = projectId;
    this.sortDate = sortDate;
    this.workflowItemList = (workflowItemList ?? []).map((item) => new QZ_WorkflowItem().cast(item));
    return this;
  }
}

export const DEFCOLORS = ['#8b9794', '#e0a030', '#3b82d6', '#8a63d2', '#1f9d74', '#d9634c', '#d65c9e', '#2aa5b8'];
