/*
 * Answers the remote calls about component packs: listing, creating, cloning and deleting them,
 * installing them from the store, and looking after their components and filters. A pack is either
 * the saved components of a project or a pack of a team, and `shelfOf` gives the table and key
 * column that hold its rows. Handlers that change a pack first ask `Packs` for it, which refuses
 * those without the right, and write afterwards. Files follow the rows: a team pack keeps copies
 * in its own folder, while a project's components carry an empty list of assets.
 */
import { randomUUID } from 'node:crypto';
import { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, countingGrowth, inProject, inProjectOrPublic, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { reachesRole } from '../../store/members.ts';
import { eachForVisitors } from '../pins/show-to-visitors.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { allowedAssets, assetFiles, copyAssets, findAssets, giveAssets, loadSaved, readAssets } from './assets.ts';
import { type Pack, Packs, packFolder, packIconPath, shelfOf, symbolsOf } from './Packs.ts';
import { isStaff, Store } from './Store.ts';

/** The work of a call for a user who may change the pack that it names, as one change of the database. */
const changing = <Given extends { packId: string }>(work: (packs: Packs, pack: Pack, given: Given, service: Service) => unknown) =>
  signedIn<Given, void>((caller, given) => {
    // `change` runs before the transaction opens, so a refusal leaves the database untouched. What
    // `work` returns is dropped, and nothing here waits for a promise, so the work has to be
    // synchronous.
    const packs = caller.service.use(Packs);
    const pack = packs.change(caller, given.packId);
    caller.service.database.transaction(() => work(packs, pack, given, caller.service));
  });

/** What a short call copies counts as what its user writes. */
const makeRoom = (caller: Caller, rows: readonly { readonly data: string }[]) =>
  caller.service.gate.keepRoomForText(
    caller.service.folder,
    caller,
    rows.reduce((size, { data }) => size + data.length, 0),
  );

export const packCalls = answer(QZ_PackManager, {
  listPacks: signedIn((caller, { project: open }) => {
    const packs = caller.service.use(Packs);
    const project = open?.id ? caller.project(open.id) : undefined;
    // Within a project the packs come from the company that owns it, otherwise from the user's
    // own.
    const company = project?.company ?? caller.user.company;
    const symbols = project ? [packs.describe(symbolsOf(project), company, reachesRole(project.permissionType, 'Editor'))] : [];
    // Somebody invited to a project without being in its company's team gets the project's symbols
    // alone.
    const others = caller.service.use(TeamMembers).isInTeam(caller.user, company) ? packs.ofTeam(company) : [];
    return [...symbols, ...others.map((pack) => packs.describe(pack, company, true))];
  }),

  createPack: signedIn((caller, { pack, merged }) => {
    // An ordinary pack stores null, a merged one a JSON list of ids, even if that list is empty.
    // Later checks tell the two apart by null.
    caller.service.use(Packs).create(caller, pack, merged === undefined ? null : idsOf(merged));
  }),

  updatePack: signedIn((caller, { pack: { id, name, includeCommon, linkedSkillId } }) => {
    const pack = caller.service.use(Packs).changeTeamPack(caller, id);
    // Users who are not staff keep the stored skill, whatever they send, and get no error for it.
    const skill = isStaff(caller.user) ? linkedSkillId : pack.linkedSkillId;
    const sql = 'UPDATE packs SET name = ?, includeCommon = ?, linkedSkillId = ? WHERE id = ?';
    caller.service.database.run(sql, name, Number(includeCommon), skill, id);
  }),

  deletePack: signedIn((caller, { packId, clientid }) => {
    const { service, user } = caller;
    const packs = service.use(Packs);
    packs.needTeam(caller, clientid);
    const pack = packs.find(packId);
    // A pack that is gone or belongs to another company is only uninstalled: the team loses its
    // link to it, and the pack itself stays.
    if (pack?.company !== clientid)
      return void service.database.run('DELETE FROM installedPacks WHERE company = ? AND packid = ?', clientid, packId);
    if (!packs.mayRemove(user, pack)) throw new Refusal('Only pack creator or license admin can perform this operation.');
    // An offered pack takes its store entry along, so that no entry names a deleted pack.
    const entry = service.use(Store).find('packId', packId);
    if (entry) service.use(Store).remove(entry.id);
    service.database.run('DELETE FROM packs WHERE id = ?', packId);
    service.files.deleteFolder(packFolder(packId));
    service.files.delete(packIconPath(packId));
  }),

  cloneUIPack: signedIn(async (caller, { source, pack: wanted }) => {
    const { service } = caller;
    const packs = service.use(Packs);
    const from = packs.read(caller, source.id, wanted.id);
    const pack = packs.create(caller, wanted);
    // From here on the new pack exists, so any failure, including a refusal for lack of room, has
    // to take it away again.
    try {
      packs.copyFilters(from.id, pack.id);
      const rows = packs.rowsOf(from);
      makeRoom(caller, rows);
      for (const row of rows.reverse()) {
        // Components of a project have no stored list of assets, so their data is searched for
        // them; a team pack has the list ready.
        const assets = from.isProject ? findAssets(caller, row.data) : readAssets(row.assets);
        packs.keep(pack, { ...row, assets: JSON.stringify(copyAssets(service, assets, packFolder(pack.id))) });
        for (const column of ['filter', 'thumbnail'] as const) packs.set(pack, row.id, column, row[column]);
      }
    } catch (error) {
      // Files of earlier rows may already be copied when a later one fails, hence the folder goes
      // with the row. The caller still gets the first error.
      service.database.run('DELETE FROM packs WHERE id = ?', pack.id);
      service.files.deleteFolder(packFolder(pack.id));
      throw error;
    }
  }),

  updateMergeablePackData: changing((_packs, { id }, { merged }, { database }) =>
    database.run('UPDATE packs SET merged = ? WHERE id = ? AND merged IS NOT NULL', idsOf(merged), id),
  ),

  installPack: signedIn((caller, { packId, clientid }) => {
    if (!install(caller, packId, clientid)) throw new Refusal('This pack is not in the store.');
  }),
  getPackID: signedIn((caller, { category }) => offeredPack(caller, category)?.packId ?? ''),
  createNewProjectFromPack: inProject('Editor', (caller, project, { category }) => void install(caller, category, project.company)),

  listComponents: signedIn((caller, { packId }) => {
    const packs = caller.service.use(Packs);
    return packs.componentsOf(packs.read(caller, packId));
  }),

  saveComponent: countingGrowth(
    signedIn(async (caller, { packId, component }) => {
      const { service } = caller;
      const packs = service.use(Packs);
      const pack = packs.change(caller, packId);
      if (pack.merged !== null) throw new Refusal('A merged pack has no components of its own.');
      // The files of a project's component already lie with the project, so only a team pack needs
      // copies. They are made before the transaction, as copying has to be awaited.
      const assets = pack.isProject ? '' : JSON.stringify(copyAssets(service, findAssets(caller, component.data), packFolder(packId)));
      // `keep` is evaluated first and its result is the growth that the gate judges. A refusal is
      // thrown inside the transaction, so the row does not stay.
      service.database.transaction(() => service.gate.keepRoomForText(service.folder, caller, packs.keep(pack, { ...component, assets })));
    }),
  ),

  updateComponentDetails: changing((packs, pack, { item, thumbnail }) => {
    packs.set(pack, item.n, 'name', item.l);
    packs.set(pack, item.n, 'filter', item.filter);
    // Null means that the thumbnail has not changed.
    if (thumbnail !== null) packs.set(pack, item.n, 'thumbnail', thumbnail);
  }),

  deleteComponent: changing((packs, pack, { item }, { database, files }) => {
    // SQL cannot bind the names of tables and columns, so they are put into the text; they come
    // from `shelfOf`, while the ids stay bound.
    const [table, key] = shelfOf(pack);
    const needed = () => new Set(packs.rowsOf(pack).flatMap(({ assets }) => assetFiles(readAssets(assets)).map(([, name]) => name)));
    const before = needed();
    database.run(`DELETE FROM ${table} WHERE ${key} = ? AND id = ?`, pack.id, item.n);
    const after = needed();
    // Components may share a file. If two show `logo`, deleting one leaves it in `after` and the
    // file stays; deleting the other removes it.
    for (const name of before) if (!after.has(name)) files.delete(`${packFolder(pack.id)}/${name}`);
  }),

  sortComponents: changing((packs, pack, { items }) => {
    for (const { n, sort } of items) packs.set(pack, n, 'sort', sort);
  }),

  loadPackComponent: signedIn(async (caller, { id, packId, project }) => {
    const packs = caller.service.use(Packs);
    const row = packs.rowsOf(packs.read(caller, packId, project?.id ?? packId)).find((each) => each.id === id);
    return row ? loadSaved(caller, row, project?.id) : null;
  }),

  copyBlock2SaveComp: inProject('Editor', async (caller, project, { blocks }) => {
    const packs = caller.service.use(Packs);
    // A block whose component no longer exists adds no row, so fewer copies than blocks may come
    // back.
    const rows = blocks.flatMap(({ compid, packid }) =>
      packs.rowsOf(packs.read(caller, packid, project.id)).filter(({ id }) => id === compid),
    );
    makeRoom(caller, rows);
    const copies = [];
    for (const { name, data, assets } of rows) {
      await giveAssets(caller, allowedAssets(caller, readAssets(assets), project.id), project.id);
      const id = randomUUID();
      // The project is asked for again after the await, as the caller's role may have changed
      // meanwhile. The fresh id lets the same component be copied repeatedly.
      packs.keep(symbolsOf(caller.project(project.id, 'Editor')), { id, name, data, assets: '' });
      copies.push({ id });
    }
    return copies;
  }),

  copy2BlockUI: signedIn(async (caller, { compid, packid, blockid, deletecomp }) => {
    const { service } = caller;
    const packs = service.use(Packs);
    const [from, to] = [packs.read(caller, packid, blockid), packs.changeTeamPack(caller, blockid)];
    const row = packs.rowsOf(from).find(({ id }) => id === compid);
    if (!row || to.merged !== null) return 'fail';
    makeRoom(caller, [row]);
    // For a move, the right to change the source is settled before anything is copied, so a
    // refusal leaves the target as it was.
    const source = deletecomp ? packs.change(caller, packid) : undefined;
    const assets = from.isProject ? findAssets(caller, row.data) : readAssets(row.assets);
    packs.keep(to, { ...row, id: randomUUID(), assets: JSON.stringify(copyAssets(service, assets, packFolder(to.id))) });
    const [table, key] = shelfOf(from);
    // The source row goes last, once the copy is kept, so a failed copy loses nothing.
    if (source) service.database.run(`DELETE FROM ${table} WHERE ${key} = ? AND id = ?`, source.id, compid);
    return 'success';
  }),

  loadSymbols: inProjectOrPublic(
    ({ service }, { id }, { ids }) => findSymbols(service, id, ids),
    (service, project, { ids }) => eachForVisitors(service, project, findSymbols(service, project.id, ids)),
  ),

  saveFilter: changing((_packs, pack, { filter }, { database }) =>
    database.run(
      'INSERT INTO packFilters (packid, id, name, sort) VALUES ($pack, $id, $name, $sort) ON CONFLICT DO UPDATE SET name = excluded.name',
      { ...filter, pack: pack.id },
    ),
  ),

  deleteFilter: changing((_packs, pack, { filterId }, { database }) => {
    const [table, key] = shelfOf(pack);
    database.run('DELETE FROM packFilters WHERE packid = ? AND id = ?', pack.id, filterId);
    // Components outlive their filter: they fall back to having none, in the same transaction that
    // deletes it.
    database.run(`UPDATE ${table} SET filter = '' WHERE ${key} = ? AND filter = ?`, pack.id, filterId);
  }),

  updateFilterSortorder: changing((_packs, pack, { filters }, { database }) => {
    for (const { id, sort } of filters) database.run('UPDATE packFilters SET sort = ? WHERE packid = ? AND id = ?', sort, pack.id, id);
  }),

  updateMultipleComponentFilter: changing((packs, pack, { items }) => {
    for (const { n, filter } of items) packs.set(pack, n, 'filter', filter);
  }),
});

/**
 * Keeps the first of equal ids and drops all other fields: `[{"id":"a"},{"id":"b"},{"id":"a"}]`
 * becomes `["a","b"]`. Text that is not JSON throws.
 */
const idsOf = (merged: string) => JSON.stringify([...new Set((JSON.parse(merged) as { id: string }[]).map(({ id }) => id))]);

/** The store's entry that a category names, by its own id or its pack's. */
function offeredPack({ service, user }: Caller, category: string) {
  // The pack's id is tried before the entry's own. An entry without a pack, or one that the user
  // may not see, counts as not found.
  const store = service.use(Store);
  const entry = store.find('packId', category) ?? store.find('id', category);
  return entry?.packId && store.maySee(user, entry) ? { ...entry, packId: entry.packId } : undefined;
}

/** False for a pack that the store does not offer: what waits for its review can only be had where it was made, as a team keeps what it has. */
function install(caller: Caller, category: string, company: string): boolean {
  const { service, user } = caller;
  const entry = offeredPack(caller, category);
  // An entry passes if it is approved, if the user is staff, or if the pack belongs to the very
  // company that installs it.
  if (!entry || !(entry.approved || isStaff(user) || service.use(Packs).find(entry.packId)?.company === company)) return false;
  service.use(Packs).needTeam(caller, company);
  // Installing again changes no row, so the use is counted once for each company, yet the call
  // still succeeds.
  const isNew = service.database.run('INSERT OR IGNORE INTO installedPacks (company, packid) VALUES (?, ?)', company, entry.packId);
  if (isNew) service.use(Store).countUse(entry.id);
  return true;
}

/**
 * The ids travel as one JSON parameter, so the statement stays the same for any number of them.
 * Ids from other projects are left out silently.
 */
const findSymbols = ({ database }: Service, projectId: string, ids: string[]) =>
  database.all<{ id: string; data: string }>(
    'SELECT id, data FROM savedComponents WHERE projectid = ? AND id IN (SELECT value FROM json_each(?))',
    projectId,
    JSON.stringify(ids),
  );
