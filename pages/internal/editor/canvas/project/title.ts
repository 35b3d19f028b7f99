import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import type { EditorController } from '../EditorController.ts';

/** The open project gets another title. */
export const titleOperations = {
  /** Renames the project to what the user has typed. False, after an alert, when that is no title. */
  async renameProject(text: string): Promise<boolean> {
    const title = text.trim();
    const refusal = title ? title.length > longestTitle && 'Project title cannot exceed 200 characters' : 'Project title cannot be empty';
    if (refusal) await alert(refusal);
    else void this.setProjectTitle(title);
    return !refusal;
  },

  /** The window shows it at once; others hear of it when the service has taken it. With `naming` it is the first, and alerts nobody. */
  async setProjectTitle(title: string, callback?: () => void, naming = false): Promise<void> {
    const { projectObj: project, page } = this;
    if (!project || !page) return;
    const before = project.title;
    project.title = title;
    this.redraw();
    const answer = await QZ_ProjectManager.rename(QZ_UserSession.getUser(), project.company, project).catch(() => null);
    if (answer === 'updated') {
      qz_main.rtc?.changeSync({ type: 'updateProjectTitle', title }, page);
      if (title !== before) void qz_main.logController?.announceRename(project, before, naming);
    } else {
      if (project.title === title) project.title = before;
      display_ActionIndicator('The project could not be renamed.');
      this.redraw();
    }
    callback?.();
  },
} satisfies ThisType<EditorController>;
