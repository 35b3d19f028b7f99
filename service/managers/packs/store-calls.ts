/*
 * Answers the store's calls: pasting copied components, listing templates and site maps, and
 * sharing, changing or removing entries. Entries are read and written through Store, or by direct
 * updates of storeItems, while Packs is asked about the pack behind an entry. A shared pack is
 * found by its packId; a template has a null packId and brings its own data and assets. Staff may
 * change entries that are not their own.
 */
import { randomUUID } from 'node:crypto';
import { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { matchesSearch } from '#contract/search.ts';
import { answer, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { bringThreads, findRecordings } from '../pins/bring-threads.ts';
import { bringsPictures, copyAssets, findAssets, giveAssets } from './assets.ts';
import { siteMaps } from './content/site-maps.ts';
import { Packs } from './Packs.ts';
import { isStaff, itemFolder, Store } from './Store.ts';

export const onlyStaff = 'Only the staff of the store may do this.';

export const storeCalls = answer(QZ_WireframeStoreManager, {
  loadCopiedComponents: signedIn(async (caller, { data, project }) => {
    if (project?.id) bringThreads(caller, data, project.id);
    const assets = findAssets(caller, data);
    // A paste is no way around what an Editor may not upload.
    if (project?.id && bringsPictures(caller, assets, project.id)) caller.project(project.id, 'Editor', { needs: 'canUploadImage' });
    // Recordings are looked up only without a project. With one, the last spread gets false and
    // adds nothing.
    return {
      id: '',
      name: '',
      data,
      ...(await giveAssets(caller, assets, project?.id)),
      ...(!project?.id && findRecordings(caller, data)),
    };
  }),

  getTemplatesByOrder: signedIn(({ service, user }, listing) =>
    service.use(Store).list(user, { ...listing, searchText: listing.searching ? listing.searchText : '' }),
  ),
  getSiteMapTemplates: signedIn((_caller, { start, count, searching, searchText }) => {
    const term = searching ? searchText : '';
    const found = siteMaps.filter(({ name, description }) => matchesSearch(`${name} ${description}`, term));
    // A start of 20 with a count of 10 gives the matches at 20 to 29; a start past the end gives
    // an empty list.
    return found.slice(start, start + count);
  }),
  getStoreFeaturedPacks: signedIn(({ service, user }) => service.use(Store).featured(user)),
  isStoreStaff: signedIn(({ user }) => isStaff(user)),

  getPackEntry: signedIn((caller, { packId }) => {
    const store = caller.service.use(Store);
    const entry = store.find('packId', caller.service.use(Packs).changeTeamPack(caller, packId).id);
    return entry ? store.describe(caller.user, entry) : null;
  }),

  shareUIPack: signedIn((caller, { packId, entry }) => {
    const { service, user } = caller;
    const [packs, store] = [service.use(Packs), service.use(Store)];
    if (packs.rowsOf(packs.changeTeamPack(caller, packId)).length === 0) throw new Refusal('This pack has no components of its own.');
    // A pack without an entry leaves id undefined and is added. Sharing it again updates that
    // entry under the same id and leaves its approved and featured columns alone.
    const { id } = store.find('packId', packId) ?? {};
    if (!id) return store.add(user, { ...entry, itemType: 'uipack', packId });
    service.database.run(
      'UPDATE storeItems SET name = $name, type = $type, description = $description, modeType = $modeType WHERE id = $id',
      { ...entry, id },
    );
    return id;
  }),

  addTemplate: signedIn(async (caller, { entry, data }) => {
    // The text must begin with the library tag, without even a space before it, and have a
    // component tag with a space or line break after its name. The s flag lets the two stand on
    // different lines.
    if (!/^<library[\s>].*<component\s/s.test(data)) throw new Refusal('A template needs components.');
    // Made here because the assets are copied into a folder named by this id before the entry is
    // added.
    const id = randomUUID();
    const assets = JSON.stringify(copyAssets(caller.service, findAssets(caller, data), itemFolder(id)));
    return caller.service.use(Store).add(caller.user, { ...entry, itemType: 'template', packId: null }, { id, data, assets });
  }),

  updateTemplate: signedIn(({ service, user }, { item }) => {
    if (!isStaff(user)) throw new Refusal(onlyStaff);
    // Without this look, updating an id that is gone would change no row and still seem to
    // succeed.
    if (!service.use(Store).find('id', item.id)) throw new Refusal('This is no longer in the store.');
    service.database.run('UPDATE storeItems SET name = $name, type = $type, approved = $approved, featured = $featured WHERE id = $id', {
      ...item,
      approved: Number(item.approved),
      featured: Number(item.featured),
    });
  }),

  deleteTemplate: signedIn(({ service, user }, { item: { id } }) => {
    const store = service.use(Store);
    const item = store.find('id', id);
    // An item that is already gone is passed over in silence, so deleting twice is no error.
    if (item && !isStaff(user) && !store.isOwn(user, item)) throw new Refusal(onlyStaff);
    if (item) store.remove(id);
  }),

  deleteTemplateStore: signedIn(({ service, user }, { packId }) => {
    const [packs, store] = [service.use(Packs), service.use(Store)];
    const [pack, entry] = [packs.find(packId), store.find('packId', packId)];
    // A missing pack and a missing right both answer false instead of refusing. True also comes
    // back for a pack that had no entry.
    if (!pack || !(packs.mayRemove(user, pack) || isStaff(user))) return false;
    if (entry) store.remove(entry.id);
    return true;
  }),
});
