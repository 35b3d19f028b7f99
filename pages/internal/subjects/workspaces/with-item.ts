import { QZ_ProjectManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { Unanswered } from '#common/remote.ts';
import { notice } from '#common/widgets/notice.ts';

/** The item with this id, where the user can open it. Rejects where the service does not answer: then nobody knows. */
export async function findItem(id: string): Promise<QZ_Project | undefined> {
  const answer = await QZ_ProjectManager.getProjectInfoData(QZ_UserSession.getUser().company, id).catch((error) => {
    if (error instanceof Unanswered) throw error;
  });
  return answer && !answer.isdeleted ? new QZ_Project().cast(answer) : undefined;
}

/** Continues with the item that a link or a notice leads to: with `gone` where the user can no longer open it. */
export async function withItem(id: string, open: (item: QZ_Project) => unknown, gone: () => unknown): Promise<void> {
  let item: QZ_Project | undefined;
  try {
    item = await findItem(id);
  } catch (error) {
    return tellProblem(error);
  }
  await (item ? open(item) : gone());
}

/** Tells the user why a link leads to no project. */
export const tellNoProject = (): void => notice('This board is no longer there, or not shared with you.');

/** Tells the user why a link leads to no space: an older list says nothing of what was shared a moment ago. */
export const tellNoSpace = (isListed: boolean): void =>
  notice(isListed ? 'The space is no longer available.' : 'The spaces could not be listed. Try again.');
