/*
 * Keeps the shared store in the storeItems table, with an item's pictures in a folder named after
 * its id. Constructing the class stocks the starting content, so the tables declared at the end
 * must exist by then. Rows read through one shared column list pass the visibility rules and
 * become records for a given user, with flags, dates and picture addresses worked out on the way.
 * Loading a template goes further: it builds or reads the components, hands their assets to the
 * project and then counts the use.
 */
import { randomUUID } from 'node:crypto';
import type { DBComponentRecord, StoreItemRecord } from '#contract/records/SavedComponentRecord.ts';
import { boardMode, type StorePicture } from '#contract/store.ts';
import type { Caller } from '../../base/Caller.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import type { Tables } from '../../store/Database.ts';
import { isNamed } from '../sharing/Members.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { giveAssets, readAssets } from './assets.ts';
import { startingPacks, startingTemplates } from './content/index.ts';
import { screensOf, withMargin, writePieces } from './content/pieces.ts';

/**
 * A row as SQLite gives it: flags are 0 or 1 and the date is in milliseconds. describe turns these
 * into booleans and a Date.
 */
export interface ItemRow extends Pick<StoreItemRecord, 'id' | 'name' | 'description' | 'type' | 'itemType' | 'modeType' | 'downloads'> {
  packId: string | null;
  /** Null for what the store starts with. */
  creator: string | null;
  approved: number;
  featured: number;
  createDate: number;
}

export interface StoreListing {
  category: string;
  /**
   * Does two jobs in list: it picks the sorting, and the value of boardMode switches approved
   * listings to boards.
   */
  order: string;
  approved: boolean;
  start: number;
  count: number;
  searchText: string;
  itemType: string;
}

export const itemFolder = (id: string): string => `app/lattico/store/items/${id}`;

/** Whether the user looks after the store: a setting of the service, or else of the build, names those who do. */
export const isStaff = (user: UserRow): boolean =>
  isNamed(user, process.env.QZ_STORE_ADMINISTRATORS ?? import.meta.env.VITE_STORE_ADMINISTRATORS);

/**
 * The constructor's INSERT fills these by position, so a change of order here must be made there
 * too. The columns data and assets are left out, so listings don't carry them.
 */
const columns = 'id, name, description, type, itemType, modeType, packId, creator, approved, featured, downloads, createDate';
/**
 * These values go into the SQL as text, which a bound parameter could not do. An order missing
 * here falls back to the newest first.
 */
const orders = new Map([
  ['popular', 'downloads DESC'],
  ['name', 'folded(name)'],
]);

/** The templates and UI packs that all users share. Others see an item once staff have approved it. */
export class Store {
  /** Starting content is put in once: what staff have changed or removed stays so. */
  constructor(private readonly service: Service) {
    const { database } = service;
    const starting = [
      ...startingPacks.map((pack) => ({ ...pack, itemType: 'uipack', packId: pack.id })),
      ...startingTemplates.map((template) => ({ ...template, itemType: 'template', packId: null })),
    ];
    const now = Date.now();
    // Marker and item must be written together: a marker left without its item would make every
    // later start skip that item.
    database.transaction(() => {
      for (const { id, name, description, type, itemType, packId, isBoard, isFeatured } of starting) {
        // An id already in stockedItems inserts nothing, so the item is skipped even when its row
        // in storeItems is gone.
        if (!database.run('INSERT OR IGNORE INTO stockedItems (id) VALUES (?)', id)) continue;
        database.run(
          `INSERT INTO storeItems (${columns}) VALUES (?, ?, ?, ?, ?, ?, ?, NULL, 1, ?, 0, ?)`,
          id,
          name,
          description,
          type,
          itemType,
          isBoard ? boardMode : '',
          packId,
          isFeatured ? 1 : 0,
          now,
        );
      }
    });
  }

  /**
   * The column name becomes part of the SQL, so its type admits just these two. Both are unique in
   * the table, so at most one row matches.
   */
  find(column: 'id' | 'packId', value: string): ItemRow | undefined {
    return this.service.database.get(`SELECT ${columns} FROM storeItems WHERE ${column} = ?`, value);
  }

  /** Whether the user has offered it. The pack of a team stays with that when they leave. */
  isOwn(user: UserRow, { creator, packId }: ItemRow): boolean {
    // A null creator gives undefined here, so starting content is nobody's own. Case is ignored,
    // as in the creator column.
    if (creator?.toLowerCase() !== user.username.toLowerCase()) return false;
    // With a null packId the comparison matches no row, so for such an item the creator alone
    // decides.
    const pack = this.service.database.get<{ company: string }>('SELECT company FROM packs WHERE id = ?', packId);
    return !pack || this.service.use(TeamMembers).isInTeam(user, pack.company);
  }

  maySee(user: UserRow, item: ItemRow): boolean {
    return Boolean(item.approved) || isStaff(user) || this.isOwn(user, item);
  }

  list(user: UserRow, { category, order, approved, start, count, searchText, itemType }: StoreListing): StoreItemRecord[] {
    // Among unapproved items, staff get all and others just their own, boards included. Commas
    // around both sides make a category match whole: type 'web app,mobile' becomes
    // ',webapp,mobile,', which contains ',webapp,' but not ',app,'. The rowid settles ties, so
    // that pages don't overlap when many items share a date, as the starting ones do.
    const rows = this.service.database.all<ItemRow>(
      `SELECT ${columns} FROM storeItems
       WHERE itemType = $itemType AND approved = $approved AND (approved OR $isStaff OR creator = $username)
         AND (NOT approved OR (modeType = '${boardMode}') = $isBoard)
         AND ($category = 'all' OR instr(',' || replace(folded(type), ' ', '') || ',', ',' || $category || ','))
         AND hasWords(name || ' ' || description || ' ' || type, $searchText)
       ORDER BY ${orders.get(order) ?? 'createDate DESC'}, rowid LIMIT $count OFFSET $start`,
      {
        itemType,
        start,
        count,
        searchText,
        username: user.username,
        category: category.toLowerCase().replaceAll(' ', '') || 'all',
        approved: Number(approved),
        isStaff: Number(isStaff(user)),
        isBoard: Number(order === boardMode),
      },
    );
    return rows.map((row) => this.describe(user, row));
  }

  featured(user: UserRow): StoreItemRecord[] {
    const sql = `SELECT ${columns} FROM storeItems WHERE itemType = 'uipack' AND approved AND featured ORDER BY rowid`;
    return this.service.database.all<ItemRow>(sql).map((row) => this.describe(user, row));
  }

  describe(user: UserRow, row: ItemRow): StoreItemRecord {
    const { files, url, accounts } = this.service;
    // Takes the username out of what is spread into the record; the client gets isOwn and author
    // instead.
    const { creator, ...item } = row;
    // Tries the kinds in the order given and takes the first that has a file, so each caller
    // states its own preference.
    const address = (...kinds: StorePicture[]) => {
      const paths = kinds.map((kind) => `${itemFolder(row.id)}/${kind}`);
      const path = paths.find((each) => files.find(each));
      // The update date changes the address when a picture is replaced, so a browser doesn't show
      // its cached copy.
      if (path) return `${url}files/${path}?${files.find(path)?.updateDate}`;
      return creator ? '' : `${url}files/app/lattico/store/starting/${row.id}`;
    };
    const maker = creator ? accounts.find(creator) : undefined;
    return {
      ...item,
      packId: row.packId ?? '',
      approved: Boolean(row.approved),
      featured: Boolean(row.featured),
      createDate: new Date(row.createDate),
      isOwn: this.isOwn(user, row),
      author: maker ? `${maker.firstName} ${maker.lastName}`.trim() : 'Quazel',
      thumbnailURL: row.modeType === boardMode ? address('featured', 'thumbnail', 'preview') : address('thumbnail', 'preview'),
      imageURL: address('preview', 'thumbnail'),
      featuredURL: address('featured', 'preview', 'thumbnail'),
    };
  }

  /** Adds an entry, which waits for review. Answers its id. */
  add(
    { username }: UserRow,
    entry: Pick<ItemRow, 'name' | 'description' | 'type' | 'itemType' | 'modeType' | 'packId'>,
    { id = randomUUID(), data = '', assets = '' } = {},
  ): string {
    // The three zeros are approved, featured and downloads. A second entry with the same packId
    // fails on the UNIQUE column, while null may repeat.
    this.service.database.run(
      `INSERT INTO storeItems (${columns}, data, assets)
       VALUES ($id, $name, $description, $type, $itemType, $modeType, $packId, $username, 0, 0, 0, $now, $data, $assets)`,
      { ...entry, id, username, now: Date.now(), data, assets },
    );
    return id;
  }

  /**
   * Leaves the id in stockedItems, which keeps a removed starting item from returning at the next
   * start.
   */
  remove(id: string): void {
    this.service.database.run('DELETE FROM storeItems WHERE id = ?', id);
    this.service.files.deleteFolder(itemFolder(id));
  }

  countUse(id: string): void {
    this.service.database.run('UPDATE storeItems SET downloads = downloads + 1 WHERE id = ?', id);
  }

  /** The components of a template; the project gets their pictures and fonts. */
  async load(caller: Caller, id: string, projectId: string | null | undefined): Promise<DBComponentRecord | null> {
    const item = this.find('id', id);
    // An unknown id, a pack and an item hidden from this user all give the same null.
    if (item?.itemType !== 'template' || !this.maySee(caller.user, item)) return null;
    const starting = startingTemplates.find((template) => template.id === id);
    const kept = this.service.database.get<{ data: string; assets: string }>('SELECT data, assets FROM storeItems WHERE id = ?', id);
    const pieces = starting?.pieces();
    // Starting templates have no stored data; their components are built anew at each load and
    // take precedence over the row.
    const data = pieces ? writePieces(withMargin(pieces)) : kept?.data;
    if (!data) throw new Refusal('This template is empty.');
    // Comes before the count, so a load that fails here is not counted as a use.
    const assets = await giveAssets(caller, readAssets(kept?.assets ?? ''), projectId);
    this.countUse(id);
    const screens = pieces ? screensOf(pieces) : [];
    return { id, name: item.name, data, ...(screens.length > 1 && { screens }), ...assets };
  }
}

/**
 * Renaming a user carries over to creator, and deleting one deletes their items. stockedItems has
 * no reference to storeItems, so its ids outlive the items.
 */
export const storeTables: Tables = {
  storeItems: `
    CREATE TABLE storeItems (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      description TEXT NOT NULL,
      type TEXT NOT NULL,
      itemType TEXT NOT NULL,
      modeType TEXT NOT NULL,
      packId TEXT UNIQUE,
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE CASCADE,
      approved INTEGER NOT NULL,
      featured INTEGER NOT NULL,
      downloads INTEGER NOT NULL,
      createDate INTEGER NOT NULL,
      data TEXT NOT NULL DEFAULT '',
      assets TEXT NOT NULL DEFAULT ''
    );
    CREATE TABLE stockedItems (id TEXT PRIMARY KEY);`,
};
