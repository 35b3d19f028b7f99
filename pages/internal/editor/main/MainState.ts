import type { Role } from '../../../../contract/records/ProjectRecord.ts';
import { EditorController } from '../EditorController.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** What the boot of an editor window sets, and what its topics share. */
export class MainState {
  readonly editorController = new EditorController();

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
  rtc?: Room;
  hvoController?: { readonly thinking: boolean; readonly streamingReply: boolean };
}

interface Room {
  editorSync?(command: 'lockEditing' | 'unlockEditing', page: QZ_Page): void;
  siteMapSync?(command: 'savePage', page: QZ_Page): void;
  /** When each AI generation under way was asked for. */
  readonly genPending?: ReadonlyMap<string, number>;
}
