import type { Role } from '../../../../contract/records/ProjectRecord.ts';
import { EditorController } from '../canvas/EditorController.ts';
import { ComponentList } from '../features/palette/ComponentList.ts';
import type { RoomController } from '../room/RoomController.ts';

/** What the boot of an editor window sets, and what its topics share. */
export class MainState {
  readonly editorController = new EditorController();
  readonly componentList = new ComponentList(this.editorController);

  /** The project is a file of this machine. */
  FILEMODE = false;
  OFFLINE = false;
  VIEWER = false;
  /** The window is never seen: it makes pictures of pages. */
  RENDER = false;
  /** The window shows a stored revision. */
  REVISION = false;
  PUBLIC = false;
  /** Changes are suggestions: they are neither saved nor sent. */
  SUGGESTMODE = false;
  /** While true, `closeDialog` closes nothing. */
  NOCLOSEDIALOG = false;
  PERMISSION: Role = 'Owner';

  // Features of other rooms, as far as the editor asks them. Each is missing until it exists.
  rtc?: RoomController;
  hvoController?: { readonly thinking: boolean; readonly streamingReply: boolean };
}
