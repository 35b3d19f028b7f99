/*
 * Answers the editor's calls about power-ups: the store and its screenshots, installations, the
 * values they keep, their files, mails and pins. Every handler sits in a wrapper that hands it the
 * caller, and the project where the call concerns one, so a handler checks only what goes beyond
 * that, such as `needStaff` or a higher role. Records go through `Powerups` and values through
 * `Values`, and the handlers share no state of their own. What is forbidden throws a `Refusal`,
 * while an expected miss comes back as 'fail', null or an empty string.
 */
import { randomUUID } from 'node:crypto';
import { deflateSync, gunzipSync } from 'node:zlib';
import { largestPowerupValue, type PublicDataOptions, publicDataOptions, QZ_PowerupManager } from '#contract/managers/QZ_PowerupManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { isPathWithin } from '#contract/powerups/paths.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, inProjectOrPublic, signedIn } from '../../base/manager.ts';
import { quoted } from '../../Mails.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder } from '../../store/Files.ts';
import { assetFolder, Powerups } from './Powerups.ts';
import { SentMails } from './SentMails.ts';
import { needStaff } from './staff.ts';
import { Values } from './Values.ts';
import { zipFonts } from './zip-fonts.ts';

export const powerupCalls = answer(QZ_PowerupManager, {
  listAllPowerups: signedIn(({ service }, { limit }) => service.use(Powerups).list(limit)),
  getPowerupById: signedIn(({ service }, { id }) => service.use(Powerups).find(id) ?? null),
  listscreenshots: signedIn(({ service }, { powerupId }) => service.use(Powerups).screenshots(powerupId)),

  savePowerup: signedIn((caller, { powerup }) => {
    // Being signed in is all that the wrapper asks for, so this must come before anything is
    // written.
    needStaff(caller);
    const store = caller.service.use(Powerups);
    // A new one is known by its folder, as those are that other parts of the editor ask for.
    const id = powerup.id ?? (/^[\w-]{1,64}$/.test(powerup.slug) && !store.find(powerup.slug) ? powerup.slug : randomUUID());
    // The second argument has to look at the given id, as `id` is filled by now. A new slug `mine`
    // that is still free becomes the id `mine`; one that is taken, or holds other characters, gets
    // a random id.
    store.save({ ...powerup, id }, !powerup.id);
    return store.find(id) as NonNullable<ReturnType<typeof store.find>>;
  }),
  deletePowerup: signedIn((caller, { powerup }) => {
    needStaff(caller);
    caller.service.use(Powerups).remove(powerup.id);
    return 'success';
  }),
  updateScreenshotSortorder: signedIn((caller, { powerupId, screenshots }) => {
    needStaff(caller);
    const { database } = caller.service;
    // One transaction, so that a failing update does not leave half of the new order behind. An id
    // that belongs to another power-up matches no row.
    database.transaction(() => {
      for (const { id, sortorder } of screenshots)
        database.run('UPDATE powerupScreenshots SET sortorder = ? WHERE powerupid = ? AND id = ?', sortorder, powerupId, id);
    });
    return 'success';
  }),
  deleteScreenshot: signedIn((caller, { powerupId, screenshotId }) => {
    needStaff(caller);
    const { database, files } = caller.service;
    // The row goes first: without a match nothing is deleted, and the file is touched only for a
    // screenshot that this power-up really had.
    if (!database.run('DELETE FROM powerupScreenshots WHERE powerupid = ? AND id = ?', powerupId, screenshotId)) return 'fail';
    files.delete(`${assetFolder(powerupId)}/screenshots/${screenshotId}`);
    return 'success';
  }),

  listInstalledPowerups: inProjectOrPublic(
    ({ service }, { id }) => service.use(Powerups).installed(id),
    (service, { id }) =>
      service
        .use(Powerups)
        .installed(id)
        .filter(({ isPublic }) => isPublic),
  ),
  installPowerup: inProject('Editor', ({ service }, project, { id }) => service.use(Powerups).install(project.id, id)),
  uninstallPowerup: inProject('Editor', ({ service }, project, { id }) => {
    service.database.run('DELETE FROM installedPowerups WHERE projectid = ? AND powerupid = ?', project.id, id);
    // What was pinned of it leads nowhere.
    service.database.run("DELETE FROM projects WHERE projectType = 'powerup' AND category = ? AND powerupId = ?", project.id, id);
    // The folder lies within the project, so what the same power-up keeps in other projects stays.
    service.files.deleteFolder(`${projectFolder(project)}/powerup/${id}`);
  }),
  updatePowerupSortorder: inProject('Editor', ({ service }, project, { powerups }) => {
    const { database } = service;
    // The order of the list is what counts: the first power-up gets 1, the second 2. Ids that are
    // not installed here change nothing.
    database.transaction(() => {
      for (const [index, { id }] of powerups.entries())
        database.run('UPDATE installedPowerups SET sortorder = ? WHERE projectid = ? AND powerupid = ?', index + 1, project.id, id);
    });
  }),

  getStoreData: inProjectOrPublic(
    (caller, { id, company }, { installationid, name }) => {
      // Looking the installation up together with the project refuses one of another project,
      // whose values would else be open to anybody with a role in this one.
      const installation = caller.service.use(Powerups).installation(id, installationid);
      return pack(caller.service.use(Values).read(caller, installation, company, name));
    },
    (service, { id }, { installationid, name }) => {
      // A visitor has no caller, hence `readPublic`. If the installation is not public, the answer
      // is null, just as for a name without a value.
      const installation = service.use(Powerups).installation(id, installationid);
      return pack(installation.isPublic ? service.use(Values).readPublic(installation, name) : undefined);
    },
  ),
  putStoreData: inProject('Reviewer', (caller, { id, company }, { installationid, name, value, scope }) => {
    // A reviewer may keep values of scope 'user'. With any other scope the value concerns the
    // project, which takes an editor.
    if (scope !== 'user') caller.project(id, 'Editor');
    const { service } = caller;
    service.use(Values).put(caller, service.use(Powerups).installation(id, installationid), company, name, value, scope);
    return success;
  }),
  deleteStoreData: inProject('Reviewer', (caller, { id, company }, { installationid, name }) => {
    const { service } = caller;
    const installation = service.use(Powerups).installation(id, installationid);
    // The check for an editor is handed over as a function, since only the name is known here and
    // not whether the value is the user's own or the project's.
    const isDeleted = service.use(Values).delete(caller, installation, company, name, () => caller.project(id, 'Editor'));
    return isDeleted ? success : JSON.stringify({ status: 'fail', message: 'There is no data of this name.' });
  }),
  putStorePublicData: inProject('Editor', (caller, { id }, { installationid, name, data, options, isEncoded }) => {
    const { service } = caller;
    const installation = service.use(Powerups).installation(id, installationid);
    if (!installation.isPublic) throw new Refusal('Powerup is not enabled for public');
    const given = publicDataOptions.parse(JSON.parse(options));
    const value = isEncoded ? unpack(data) : data;
    // The pin comes before the value, so a refused link leaves nothing published. Here
    // `installation.id` is the id of the power-up, not of the installation.
    if (given.itemId) changePin(caller, findPin(caller, given.itemId, id, installation.id), given);
    service.use(Values).publish(installation, name, value, given.isPublic);
    return success;
  }),

  copyPowerupFile: inProject('Editor', ({ service }, project, { powerupId, from, to }) => {
    // Both paths are joined to the folder below, so neither may lead out of it; '/b' and an empty
    // path are refused too.
    if (![from, to].every(isPathWithin)) throw new Refusal('Invalid URL');
    service.use(Powerups).installationOf(project.id, powerupId);
    const { files, database } = service;
    const folder = `${projectFolder(project)}/powerup/${powerupId}`;
    if (!files.find(`${folder}/${from}`)) return 'fail';
    // Without this, the deletion below would remove the very file that is to be copied.
    if (from === to) return 'success';
    database.transaction(() => {
      files.delete(`${folder}/${to}`);
      files.copy(`${folder}/${from}`, `${folder}/${to}`);
    });
    return 'success';
  }),

  exportFontsToZip: inProject('Editor', async ({ service }, project, { powerupId, pathId, pageId }) => {
    service.use(Powerups).installationOf(project.id, powerupId);
    // The same page and path give the same name, so a later export is saved to the same place.
    const path = `${projectFolder(project)}/powerup/${powerupId}/page/${pageId}/${pathId}/fonts.zip`;
    await service.files.save(path, 'application/zip', await zipFonts(service, project));
    return JSON.stringify({ status: 'success', message: path });
  }),

  sendEmail: inProject('Editor', async ({ service, user }, { title }, { to, subject, content }) => {
    // Takes one plain address: a list or a name in angle brackets fails the pattern. `take` is
    // asked last, so a malformed address never reaches it.
    if (!/^[^\s@,;<>]+@[^\s@,;<>]+$/.test(to) || !service.use(SentMails).take(user.username)) return 'fail';
    const name = `${user.firstName} ${user.lastName}`.trim();
    const text = `${name} (${user.username}) sends you this from “${title}” in Quazel:\n\n${quoted(content)}`;
    service.mails.send({ to, subject, text }, user);
    const { state } = await service.mails.fateOf(to, user);
    // Only a refusal counts as a failure; any other state is reported as success.
    return state === 'refused' ? 'fail' : 'success';
  }),

  getPowerupIDfromRef: inProject('Reviewer', (_caller, { powerupId }) => powerupId),
  getPowerupPinData: signedIn((caller, { referenceId }) => {
    if (!referenceId) return '';
    const { id, title, options, projectType } = caller.project(referenceId);
    // The stored options are spread last, so an `id` or `title` among them wins over that of the
    // record.
    return projectType === 'powerup' ? JSON.stringify({ id, title, ...JSON.parse(options || '{}') }) : '';
  }),
  getPinnedPowerupData: inProject('Reviewer', ({ service, user }, { id }, { powerupId, pageId }) => {
    const ids = `SELECT id FROM projects WHERE projectType = 'powerup' AND category = $id AND powerupId = $powerupId AND deletedon IS NULL`;
    // Items for which the user has no permission are left out.
    const items = service.projects.list(user, ids, { id, powerupId }).filter(({ permissionType }) => permissionType);
    const described = items.map(({ id, title, options }) => ({ id, title, pageId: null, data: '', ...JSON.parse(options || '{}') }));
    // Without a `pageId` all items are answered. With one, those whose options name no page drop
    // out, as their `pageId` is null.
    return described.filter((item) => !pageId || item.pageId === pageId);
  }),
});

export const projectCalls = answer(QZ_ProjectManager, {
  unpinPowerupData: inProject('Editor', (caller, { id, title, projectType, spaceId }) => {
    // Without this check the call would delete a whole drawing, since pins and drawings share one
    // table.
    if (projectType !== 'powerup') throw new Refusal('This item was not pinned by a power-up.');
    const spacename = caller.service.database.get<{ title: string }>('SELECT title FROM spaces WHERE id = ?', spaceId)?.title ?? '';
    caller.service.database.run('DELETE FROM projects WHERE id = ?', id);
    return JSON.stringify({ status: 'success', spacename, pintitle: title });
  }),
});

/** The item that a power-up of the project has pinned. */
function findPin(caller: Caller, itemId: string, projectId: string, powerupId: string): ProjectRecord {
  // The right is asked for on the item itself, as a role in the project does not settle it. A pin
  // holds the project's id in `category`, so all three fields must agree.
  const item = caller.project(itemId, 'Editor');
  if (item.projectType !== 'powerup' || item.category !== projectId || item.powerupId !== powerupId)
    throw new Refusal('This power-up has not pinned such an item.');
  return item;
}

/** Changes the public link of an item. It leads to this service only, and needs the same right as any other public link. */
function changePin(caller: Caller, { id }: ProjectRecord, { isDeleteSection, isSaveURL, isPublic, publicURL }: PublicDataOptions): void {
  const { database, url } = caller.service;
  // Deleting wins over every other option, and leaves no link to check.
  if (isDeleteSection) return void database.run('DELETE FROM projects WHERE id = ?', id);
  if (!isSaveURL) return;
  // Saving a link takes an admin, though `findPin` was content with an editor.
  caller.project(id, 'Admin');
  if (publicURL && !publicURL.startsWith(`${url}view/`)) throw new Refusal('This is no public link of Quazel.');
  const taken = 'SELECT 1 FROM projects WHERE share AND publicURL = ? COLLATE NOCASE AND id <> ?';
  // Links that differ only in case clash, as `view/Poll` and `view/poll` do. The item's own link
  // does not count, so saving it again works.
  if (isPublic && publicURL && database.get(taken, publicURL, id)) throw new Refusal('Another item has this public link already.');
  // Without a link nothing is shared: `isPublic` with a `publicURL` of null stores 0 and an empty
  // link.
  database.run('UPDATE projects SET share = ?, publicURL = ? WHERE id = ?', Number(isPublic && publicURL !== null), publicURL ?? '', id);
}

const success = JSON.stringify({ status: 'success', message: '' });

/**
 * Only a missing value becomes null; an empty string still packs to some text. This is the zlib
 * format, not the gzip that `unpack` reads.
 */
const pack = (value: string | undefined) => (value === undefined ? null : deflateSync(value).toString('base64'));

function unpack(data: string): string {
  try {
    // The limit holds for the unpacked size, so a small body cannot grow without bound. Exceeding
    // it throws, and ends in the same refusal as broken data.
    return gunzipSync(Buffer.from(data, 'base64'), { maxOutputLength: 4 * largestPowerupValue }).toString();
  } catch {
    throw new Refusal('This data cannot be read.');
  }
}
