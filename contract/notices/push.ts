/** What the service pushes to a browser, and what a notification keeps of it. */
export interface PushData {
  /** The kind, such as "meeting-start". */
  type?: string;
  projectid?: string;
  commentid?: string;
  title?: string;
  body?: string;
  tag?: string;
  /** A window that shows the board raises this alert itself. */
  boardAlerts?: boolean;
  dashboardAlerts?: boolean;
  /** The address of the window that has raised it. */
  url?: string;
  /** What opens when no window shows the board. */
  path?: string;
}

/** What the push worker says to a window. A probe is answered with a `ProbeAnswer`. */
export type WorkerMessage =
  | { type: 'qz-push-probe'; id: string; projectid?: string; pushType?: string; boardAlerts: boolean; dashboardAlerts: boolean }
  | { type: 'qz-push-shown'; data: PushData }
  | { type: 'qz-notification-click'; pushType?: string; projectid?: string; commentid: string };

export interface ProbeAnswer {
  id: string;
  covering: boolean;
}

/** A later notification with this tag takes the place of the earlier one. */
export const meetingTag = (projectId: string): string => `qzmeeting-${projectId}`;

export const meetingTitle = (startuser: string | undefined, presentmode: boolean | undefined): string =>
  `${startuser?.trim() || 'Someone'} started a ${presentmode ? 'presentation' : 'meeting'}`;
