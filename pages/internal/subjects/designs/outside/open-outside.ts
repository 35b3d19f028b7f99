/*
 * Builds an item's address from its stored options and its tool's entry in `thirdpartyApps`, opens
 * it, then refreshes the record if the user created it.
 */
import { QZ_ThirdPartyManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { jsonObject } from '#common/records/json.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { logs } from '../../workspaces/attempt.ts';
import { audienceOf } from '../announce.ts';
import { thirdpartyApps } from './tools.ts';

/** Shows an imported item in the user's browser. When its creator opens it, its card takes its present name and picture. */
export async function openThirdpartyProject(project: QZ_Project): Promise<void> {
  const options = jsonObject(project.options);
  if (Object.keys(options).length === 0) return;
  const tool = thirdpartyApps.find(({ id }) => id === project.category);
  // Zeplin's `pathOf` gives undefined for an unknown `importedType`; then nothing opens, but the
  // refresh still follows.
  const path = tool?.pathOf(options);
  if (tool && path) await shell.openInSystemBrowser(tool.endpoint + path);
  if (!QZ_UserSession.isUser(project.creator)) return;
  // A failed refresh stays silent and announces nothing, as it is only an extra to the opening.
  const answer = await QZ_ThirdPartyManager.refreshItem(QZ_UserSession.getUser(), project.id).catch(() => null);
  if (!answer) return;
  const fresh = new QZ_Project().cast(answer);
  logs().announceItem('atelion_updatethirdpartyapp', fresh, await audienceOf(fresh));
}
