/*
 * Carries what a power-up tells others to the room, to the notices of collaborators and to the
 * log, and keeps the items by which it is pinned in a workspace. An operation that acts on an
 * existing item first looks it up with `findPin`, which yields only items of the calling power-up
 * in the open project. News of pinning and unpinning goes through `announcePin`, whose audience
 * comes from the workspace of the project. The services on `qz_main` are optional, and a step
 * whose service is absent is passed over.
 */
import { QZ_PowerupManager, QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { quotedWords } from '#common/utils/text.ts';
import { alert } from '#common/widgets/questions.ts';
import { cutText } from '#contract/cut-text.ts';
import { getLogMessage } from '#contract/notices/log-messages.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { type Asking, fail, succeed, textIn } from './asking.ts';

const longestNotice = 500;

/** Answers the calls with which a power-up tells others something, or puts it into the workspace of the project. */
export const noticeAnswers = {
  /** The command of a page is a word among its data: what the room does is never its choice. */
  async sendPowerupNotification({ project, powerup }: Asking, record: object): Promise<unknown> {
    const [command, messageStr] = [textIn(record, 'cmd'), cutText(textIn(record, 'messageStr'), longestNotice)];
    // `id` comes after the spread, so a record with an `id` of its own cannot speak for another
    // power-up.
    const data = { ...record, id: powerup.id };
    const { rtc } = qz_main;
    // The sender's fields are spread last and so replace any of the same name.
    rtc?.announce('powerupNotification', { powerupId: powerup.id, powerupName: powerup.name, messageStr, data, ...rtc.senderFields });
    const collaborators = (await qz_main.editorNotices?.getCollaborators()) ?? [];
    const logcmd = 'ZOOMMEETING-CREATE';
    const logdata = { projectid: project.id, projectname: project.title, words: quotedWords(messageStr) };
    const message = getLogMessage(logcmd, logdata);
    qz_main.editorNotices?.powerupSync(command, { collaborators, messageStr: message, logcmd, logdata });
    qz_main.logController?.logSpaceAction(logcmd, message, logdata, collaborators);
    return succeed();
  },

  /** The item lies beside the project, and opens the power-up there. */
  async pinPowerup(asking: Asking, options: object = {}): Promise<unknown> {
    const { project, powerup } = asking;
    const { id: category, spaceId } = project;
    // Checked before anything is created, as the item takes its `spaceId` from the project.
    if (!isInSpace(project)) return fail('This project is in no workspace.');
    const title = textIn(options, 'title').trim() || powerup.name;
    const id = guidGenerator();
    // Options are stored as one JSON text. A missing page id is kept as null, and missing data as
    // an empty text.
    const kept = JSON.stringify({ pageId: textIn(options, 'pageId') || null, data: textIn(options, 'data') });
    // `category` holds the id of the project and `powerupId` that of the power-up. `findPin`
    // compares these fields and `projectType`, so a change here without one there would cut
    // power-ups off from their own items.
    const item = { id, title, category, spaceId, projectType: 'powerup', drawingType: '', powerupId: powerup.id, options: kept };
    await QZ_ProjectManager.create(QZ_UserSession.getUser(), item);
    // Read back only after the creation has ended, so that others are told of the record as the
    // service holds it, not of the few fields sent.
    const pinned = new QZ_Project().cast(await QZ_ProjectManager.getProjectInfoData(project.company, id));
    qz_main.logController?.announceItem('atelionproject_add', pinned, await audienceOf(asking));
    await announcePin(asking, 'atelionpowerup_pin', pinned, title);
    return succeed(id);
  },

  // `Object(...)` turns a missing or primitive `project` into an object, from which `textIn` reads
  // an empty id. `findPin` then finds nothing, and the call fails without a request.
  async sendPinPowerupToSpace(asking: Asking, record: object): Promise<unknown> {
    const found = await findPin(asking, 'project' in record ? textIn(Object(record.project), 'id') : '');
    if (!found) return fail(notPinned);
    await announcePin(asking, textIn(record, 'cmd'), new QZ_Project().cast(found), textIn(record, 'title') || found.title);
    return succeed();
  },

  /** The link is the one that the service knows: others will follow it. */
  async updatePowerupPublicLinkInSpace(asking: Asking, record: object): Promise<unknown> {
    const found = await findPin(asking, textIn(record, 'projectId'));
    if (!found) return fail(notPinned);
    const { id: projectId, share, publicURL, spaceId } = found;
    const collaborators = (await qz_main.editorNotices?.getCollaborators()) ?? [];
    // The waits above leave time for the user to open another project, and `getCollaborators` is
    // not told which one is meant. Without this check the link could go out for a project that is
    // no longer open.
    if (asking.editor.projectObj !== asking.project) return fail('Another project is open.');
    // An item that is not shared sends an empty link, even if its record still holds one.
    const link = { collaborators, projectId, publicURL: share ? publicURL : '', spaceId };
    qz_main.editorNotices?.powerupPublicLinkSync(textIn(record, 'cmd'), link);
    return succeed();
  },

  // Takes an item out of the workspace and hands on the service's parsed answer as it is, without
  // `succeed`.
  async unpinPowerup(asking: Asking, options: object = {}): Promise<unknown> {
    const { project } = asking;
    if (!isInSpace(project)) return fail('This project is in no workspace.');
    const id = textIn(options, 'id');
    if (!id) {
      // The alert is not awaited, so the page gets its answer while the message is still showing.
      void alert('Power-up is not available in the Atelion.');
      return fail('Power-up is not available in the Atelion.');
    }
    // The record is fetched before the item is unpinned, because the announcement afterwards still
    // needs it.
    const found = await findPin(asking, id);
    if (!found) return fail(notPinned);
    const answer = JSON.parse(await QZ_ProjectManager.unpinPowerupData(QZ_UserSession.getUser(), id));
    await announcePin(asking, 'atelionpowerup_unpin', new QZ_Project().cast(found), answer.pintitle);
    return answer;
  },

  /** The data of the item that the window was opened for, which another power-up may have pinned. */
  async getPowerupPinData(asking: Asking): Promise<unknown> {
    // `openSpacePowerupHandler` sets `poweruprefId` and leaves it set when other power-ups are
    // opened later. For an item that is not the caller's the answer is empty rather than a
    // failure.
    const found = await findPin(asking, qz_main.poweruprefId ?? '');
    if (!found) return '';
    const answer = await QZ_PowerupManager.getPowerupPinData(QZ_UserSession.getUser(), found.id, asking.project.company);
    // An empty answer is returned as it is, since `JSON.parse` would throw on an empty text.
    return answer && JSON.parse(answer);
  },

  getPinnedPowerupData({ project, powerup }: Asking, options?: object): Promise<unknown> {
    // No page id, or one that is not a text, is passed on as null.
    const pageId = textIn(options, 'pageId') || null;
    return QZ_PowerupManager.getPinnedPowerupData(QZ_UserSession.getUser(), project.id, powerup.id, pageId);
  },
};

/**
 * A project counts as outside any workspace when its `spaceId` is empty or `default`.
 */
const isInSpace = ({ spaceId }: QZ_Project) => Boolean(spaceId) && spaceId !== 'default';

const notPinned = 'This power-up has not pinned such an item.';

/** A page speaks only of what was pinned of it. */
async function findPin({ project, powerup }: Asking, id: string): Promise<ProjectRecord | undefined> {
  // An empty id costs no request. Otherwise all three must match: in project `p1`, power-up `w1`
  // gets a `powerup` item with category `p1` and `powerupId` `w1`, but not one that `w2` pinned
  // there.
  const found = id ? await QZ_ProjectManager.getProjectInfoData(project.company, id) : undefined;
  const isOwn = found?.projectType === 'powerup' && found.category === project.id && found.powerupId === powerup.id;
  return isOwn ? found : undefined;
}

/**
 * Without an audience the lists are empty and the space has no title, so callers can read the
 * fields without checking.
 */
const audienceOf = async ({ project }: Asking) => {
  const audience = await qz_main.logController?.getAudience(project, project.spaceId);
  return audience ?? { ids: [], members: [], space: { id: project.spaceId, title: '', clientid: project.company } };
};

/** Only these two commands are sent. */
async function announcePin(asking: Asking, command: string, item: QZ_Project, projectname: string): Promise<void> {
  const logcmd = { atelionpowerup_pin: 'ADD-PINPOWERUP', atelionpowerup_unpin: 'UNPINPOWERUP' }[command];
  if (!logcmd) return;
  // The audience belongs to the project of the call, not to the item, and serves both the notice
  // and the log entry.
  const { ids: collaborators, space } = await audienceOf(asking);
  const logdata = { spaceid: space.id, spacename: space.title, projectid: item.id, projectname };
  const messageStr = getLogMessage(logcmd, logdata);
  qz_main.editorNotices?.pinPowerupSync(command, { collaborators, project: item, spaceId: space.id, messageStr, logcmd, logdata });
  qz_main.logController?.logSpaceAction(logcmd, messageStr, logdata, collaborators);
}

declare global {
  interface QZ_Main {
    /** The item of a workspace that the window was opened for. */
    poweruprefId?: string;
  }
}
