import { QZ_UserSession } from '../QZ_UserSession.ts';
import { get_gravatar } from '../utils/addresses.ts';
import type { QZ_Activity } from './QZ_Activity.ts';
import type { QZ_Atelion } from './QZ_Atelion.ts';
import type { QZ_Project } from './QZ_Project.ts';
import { Field, list, nullText, own, record } from './record.ts';

const notice = {
  messageStr: nullText,
  sender: own(() => QZ_UserSession.getUser().username),
  senderName: own(() => QZ_UserSession.getUser().firstName),
  receiver: nullText,
  project: null as Partial<QZ_Project> | null,
  /** The user ids of everyone who receives the notice. */
  collaborators: list<string>(),
  /** The user ids that show it as an alert; none means every receiver. */
  notifyCollaborators: new Field<string[]>(
    () => [],
    (_given, source) => source.collaborators as string[],
  ),
  /** The type of the event and what describes it, for the log. */
  logcmd: own<string | undefined>(undefined),
  logdata: own<object | undefined>(undefined),
  activity: own<QZ_Activity | undefined>(undefined),
};

const profileImage = () => get_gravatar(QZ_UserSession.getUser().username, 32);

/** A notice that the dashboard sends to a workspace's members. Its sender is who was signed in when it was made. */
export class QZ_DashboardRTCItem extends record({ ...notice, space: null as Partial<QZ_Atelion> | null }, { profileImage }) {}

/** A notice from an editor window: it goes to those who hear of the open project, in that project's workspace. */
export class QZ_EditorRTCItem extends record(
  { ...notice, collaborators: list(() => qz_main.powerupController?.getRTCCollaboratorList() ?? []) },
  { profileImage, space: (): string | undefined => qz_main.editorController?.projectObj?.spaceId },
) {
  declare spaceId?: string;
}
