/** The type of an alert that stays until its user has answered: a team has a seat for them. */
export const seatOffer = 'TEAM-SEAT';
/** The type of the alert that a team has a new owner, which leads nowhere. */
export const teamOwner = 'TEAM-OWNER';
/** The type of the alert that the mail server has refused a mail of its user, which leads nowhere either. */
export const refusedMail = 'MAIL-REFUSED';

/** What one user is told of an action. */
export interface AlertRecord {
  id: string;
  creator: string;
  creatorName: string;
  receiver: string;
  logtype: string;
  logMessage: string;
  logdata: string;
  projectid: string;
  projectName: string;
  projectType: string;
  createDate: Date;
  /** The user has seen it. */
  opened: boolean;
}

/** An entry of a workspace's activity feed. */
export interface ActivityRecord {
  id: string;
  type: string;
  /** The verb and its values, joined by "--__--". */
  operation: string;
  label: string;
  action: boolean;
  creator: string;
  creatorName: string;
  createDate: Date | null;
  spaceid: string;
  clientid: string;
  projectid: string;
  projectType: string;
  thumb: string;
}
