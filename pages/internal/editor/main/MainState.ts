import type { ProjectStart } from '#contract/ai/start-prompt.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import type { RoomMember } from '#contract/rooms/room.ts';
import type { WritableEditor } from '../canvas/WritableEditor.ts';
import type { RoomController } from '../room/RoomController.ts';
import type { EditorSetup } from './EditorSetup.ts';

/** The state that the boot of an editor window sets, and that its topics share. */
export class MainState {
  readonly editorController: WritableEditor;

  /** The project is a file of this machine. */
  FILEMODE = false;
  OFFLINE = false;
  VIEWER = false;
  /** The window is never seen: it makes pictures of pages. */
  RENDER = false;
  PUBLIC = false;
  /** Changes are suggestions: they are neither saved nor sent. */
  SUGGESTMODE = false;
  /** Keeps `closeDialog` from closing anything. */
  NOCLOSEDIALOG = false;
  /** Mini mode is on. */
  noSidebarMode = false;
  WORKSPACE_WINDOW = false;
  PERMISSION: Role = 'Owner';
  /** The window is never seen: it draws what this run of an automation has made, and signs its edits with it. */
  AUTOMATIONRUN: string | undefined;

  /** What this window is to begin with, until it does. Loaded again, the project is one like any other. */
  AIMODESHOT: ProjectStart | undefined;
  /** The service has a template ready for that. */
  IMPORTTEMPLATE = '';
  /** Loaded again, the window would still begin so. */
  isBeginning = false;

  /** Missing in a file of this machine. */
  rtc?: RoomController;
  /** The people that another window has told this one, which only draws for it and is in no room. */
  toldMembers?: readonly RoomMember[];

  constructor(readonly setup: EditorSetup) {
    this.editorController = Object.assign(new setup.Controller(), { features: setup.features });
  }
}
