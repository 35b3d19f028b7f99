/** A status of the pages of a project. */
export interface WorkflowBoardRecord {
  id: string;
  name: string;
  clientid: string;
  projectId: string;
  /** The position among the columns, from 1. */
  sortDate: number;
  workflowItemList: WorkflowItemRecord[];
}

/** A page with a status; its id is the page's. */
export interface WorkflowItemRecord {
  id: string;
  boardid: string;
  clientid: string;
  projectId: string;
  /** The position in the column, from 1. */
  sortDate: number;
  pageName: string;
  comments?: number;
}
