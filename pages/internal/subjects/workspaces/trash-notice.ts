import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { takeStoredText, writeStored } from '#common/utils/storage.ts';
import { notice } from '#common/widgets/notice.ts';
import { restoreItem } from './trash.ts';

const key = 'qzTrashed';
let last: { project: QZ_Project; company: string } | undefined;

/**
 * Tells the user that an item is in the trash, with a way back; `company` is whose trash it is. Nobody takes anything out of the trash of
 * others.
 */
export function tellTrashed(project: QZ_Project, company: string, whenBack?: () => unknown): void {
  last = { project, company };
  const restore = async () => (await restoreItem(project)) && whenBack?.();
  const undo = company === QZ_UserSession.getUser().company && { action: 'Undo', run: () => void restore() };
  notice(`“${project.title}” is in the trash.`, { icon: 'trash', ...undo });
}

/** The page goes with the project that it shows: the next one says it. False when the user has not just put that into the trash. */
export function leaveTrashed(id: string): boolean {
  if (last?.project.id !== id) return false;
  writeStored(key, last, 'sessionStorage');
  return true;
}

export function tellLeftTrashed(open: (project: QZ_Project) => unknown): void {
  const left = takeStoredText(key);
  if (!left) return;
  const { project: record, company } = JSON.parse(left) as NonNullable<typeof last>;
  const project = new QZ_Project().cast(record);
  tellTrashed(project, company, () => open(project));
}
