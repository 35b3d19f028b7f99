/**
 * What the service asks an open window, the only place with everybody's unsaved edits: the event that asks, and that of the answer, which
 * has the `requestId` of the question.
 */
export const queryEvents = {
  modifydata: ['qz-fetch-modifydata', 'qz-modifydata-reply'],
  boardsearch: ['qz-fetch-boardsearch', 'qz-boardsearch-reply'],
  referencedata: ['qz-fetch-referencedata', 'qz-referencedata-reply'],
  modifycluster: ['qz-fetch-modifycluster', 'qz-modifycluster-reply'],
  arrange: ['qz-run-arrange', 'qz-arrange-reply'],
  savework: ['qz-save-work', 'qz-save-work-reply'],
} as const;

export type QueryName = keyof typeof queryEvents;

export interface RoomQuery {
  readonly requestId?: string;
  readonly [field: string]: unknown;
}

export interface QueryAnswer extends RoomQuery {
  readonly ok: boolean;
}

/** The events with which the service asks. A window says by `hear` at once that it is there; older ones do not. */
export type QueryEvents = {
  [Name in QueryName as (typeof queryEvents)[Name][0]]: (handshakeName: string, query: RoomQuery, hear?: () => void) => void;
};

/** The events with which a window answers. */
export type QueryReplies = { [Name in QueryName as (typeof queryEvents)[Name][1]]: (answer: QueryAnswer) => void };
