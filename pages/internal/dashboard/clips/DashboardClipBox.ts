import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { takeClipsTo } from '#subjects/clips/follow-box.ts';
import { QZ_ClipBoxController } from '#subjects/clips/QZ_ClipBoxController.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** How many boards are offered. */
const mostBoards = 5;

/** The tray of the dashboard, from which clips are taken to a board. */
export class DashboardClipBox extends QZ_ClipBoxController {
  constructor(main: QZ_Main) {
    super({
      page: 'dashboard',
      targets: {},
      boards: () => main.dashboardController.recentProjects.filter(takesClips).slice(0, mostBoards),
      openBoard: (board) => {
        this.close();
        takeClipsTo(board.id);
        return main.atelionController.projectController.openProject(board);
      },
      redraw: () => main.redraw(),
    });
  }
}

/** Whether a board has a tray for clips: only the two editors do, for users who may edit. */
export const takesClips = ({ id, readonly, permissionType, drawingType }: QZ_Project): boolean =>
  Boolean(id) &&
  !readonly &&
  String(permissionType).toLowerCase() !== 'reviewer' &&
  ['', 'mindcove', 'wireframe', 'uidrawing'].includes(drawingType ?? '');
