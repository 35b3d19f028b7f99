import { type Clip, type ClipPart, clipParts, type LastBoard, type NewClip } from '#contract/clips.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import type { ReceivedFile, StoredFile } from '../../store/Files.ts';
import { createSecret, hashSecret } from '../../store/secrets.ts';

/** The most clips that wait in a box, and the most bytes: a user who never looks into it must not fill the disk. */
const mostClips = 200;
const mostBytes = 2 * 2 ** 30;

/** In milliseconds: a window that has been silent for so long works on no clip any more. */
const patience = 180_000;

interface Board extends LastBoard {
  readonly address: string;
  readonly page: string;
}

const folderOf = (uid: string) => `clips/${uid}`;

/** What the browsers of each user have sent, until it has become content. */
export class ClipBox {
  /** The windows that bring clips onto their pages, by the ids of the clips. */
  private readonly holders = new Map<string, { readonly window: string; readonly end: number }>();

  constructor(private readonly service: Service) {}

  // Browsers

  connect({ username }: UserRow): string {
    const secret = createSecret();
    const sql = 'INSERT INTO clipBrowsers (username, hash, createDate) VALUES (?, ?, ?)';
    this.service.database.run(sql, username, hashSecret(secret), Date.now());
    return secret;
  }

  browsers({ username }: UserRow): { id: number; createDate: Date; lastUse: Date | null }[] {
    const sql = 'SELECT id, createDate, lastUse FROM clipBrowsers WHERE username = ? ORDER BY id';
    const rows = this.service.database.all<{ id: number; createDate: number; lastUse: number | null }>(sql, username);
    return rows.map(({ id, createDate, lastUse }) => ({
      id,
      createDate: new Date(createDate),
      lastUse: lastUse ? new Date(lastUse) : null,
    }));
  }

  disconnect({ username }: UserRow, id: number): void {
    this.service.database.run('DELETE FROM clipBrowsers WHERE username = ? AND id = ?', username, id);
  }

  /** A browser that has never come with its key has no extension yet. What waits shows also when its browser is gone. */
  detect(user: UserRow): { installed: boolean; v: string; count: number } {
    const sql = "SELECT version FROM clipBrowsers WHERE username = ? AND version <> '' ORDER BY lastUse DESC LIMIT 1";
    const v = this.service.database.get<{ version: string }>(sql, user.username)?.version ?? '';
    const count = this.count(user);
    return { installed: v !== '' || count > 0, v, count };
  }

  /** The user whose browser has this key. */
  ownerOf(key: string, version = ''): UserRow {
    const { database, accounts } = this.service;
    const hash = hashSecret(key);
    const browser = database.get<{ username: string }>('SELECT username FROM clipBrowsers WHERE hash = ?', hash);
    const owner = browser && accounts.find(browser.username);
    if (!owner) throw new Refusal('Quazel no longer knows this browser. Take a new key from its account settings.', 401);
    database.run(
      "UPDATE clipBrowsers SET lastUse = ?, version = coalesce(nullif(?, ''), version) WHERE hash = ?",
      Date.now(),
      version,
      hash,
    );
    return owner;
  }

  // Clips

  keepPart(owner: UserRow, uid: string, part: ClipPart, file: ReceivedFile): void {
    const { database, files } = this.service;
    const isTaken = database.get('SELECT 1 FROM clips WHERE uid = ?', uid) !== undefined;
    const uploaders = files.list(folderOf(uid)).map((path) => files.find(path)?.uploader);
    if (isTaken || uploaders.some((uploader) => uploader !== owner.username)) throw new Refusal('This clip is already in the box.');
    if (files.sizeOf('clips', owner) + file.size > mostBytes)
      throw new Refusal('Too much waits in Quazel. Take some clips to a board first.');
    files.keep(`${folderOf(uid)}/${part}`, file, owner);
  }

  /** Adds a clip, which shows from now on with all the parts that have come. */
  add(owner: UserRow, clip: NewClip): void {
    const { database, files } = this.service;
    const paths = files.list(folderOf(clip.uid));
    if (paths.length === 0 || paths.some((path) => files.find(path)?.uploader !== owner.username)) throw new Refusal('This clip is empty.');
    if (this.count(owner) >= mostClips) throw new Refusal(`${mostClips} clips wait in Quazel. Take some to a board first.`);
    const sql = 'INSERT OR IGNORE INTO clips (uid, username, clip, createDate) VALUES (?, ?, ?, ?)';
    database.run(sql, clip.uid, owner.username, JSON.stringify(clip), Date.now());
    this.tellChange(owner);
  }

  count({ username }: UserRow): number {
    return this.service.database.get<{ count: number }>('SELECT count(*) AS count FROM clips WHERE username = ?', username)?.count ?? 0;
  }

  list({ username }: UserRow): Clip[] {
    const { database, files } = this.service;
    const sql = 'SELECT uid, clip, createDate FROM clips WHERE username = ? ORDER BY createDate DESC, rowid DESC';
    return database.all<{ uid: string; clip: string; createDate: number }>(sql, username).map(({ uid, clip, createDate }) => {
      const parts = clipParts.filter((part) => files.find(`${folderOf(uid)}/${part}`));
      const given: NewClip = JSON.parse(clip);
      return { ...given, createdAt: createDate, parts: Object.fromEntries(parts.map((part) => [part, `${uid}/${part}`])) };
    });
  }

  /** Answers those that this window may take, which no other one gets meanwhile. What it held before is free again. */
  hold({ username }: UserRow, window: string, uids: readonly string[]): string[] {
    const now = Date.now();
    for (const [uid, holder] of this.holders) if (holder.window === window || holder.end < now) this.holders.delete(uid);
    const isOwn = (uid: string) => this.service.database.get('SELECT 1 FROM clips WHERE username = ? AND uid = ?', username, uid);
    const free = uids.filter((uid) => !this.holders.has(uid) && isOwn(uid));
    for (const uid of free) this.holders.set(uid, { window, end: now + patience });
    return free;
  }

  remove(owner: UserRow, uids: readonly string[]): void {
    const { username } = owner;
    const { database, files } = this.service;
    database.transaction(() => {
      for (const uid of uids)
        if (database.run('DELETE FROM clips WHERE username = ? AND uid = ?', username, uid)) files.deleteFolder(folderOf(uid));
    });
    this.tellChange(owner);
  }

  /** The windows of the user look again. */
  private tellChange({ username }: UserRow): void {
    this.service.notices.tell(username, () => ({ cmd: 'clips_changed', sessionID: '' }));
  }

  /** The content under an id of `parts`. */
  read({ username }: UserRow, id: string): StoredFile | undefined {
    const [uid = '', part = ''] = id.split('/');
    const isOwn = this.service.database.get('SELECT 1 FROM clips WHERE username = ? AND uid = ?', username, uid);
    return isOwn ? this.service.files.find(`${folderOf(uid)}/${part}`) : undefined;
  }

  // The board that was open last

  rememberBoard({ username }: UserRow, board: Board): void {
    this.service.database.run('INSERT OR REPLACE INTO clipBoards (username, board) VALUES (?, ?)', username, JSON.stringify(board));
  }

  lastBoard(owner: UserRow): LastBoard | null {
    const board = this.boardOf(owner);
    return board && { title: board.title };
  }

  /** Brings the window with the board to the front, with the clips, or with a video of one. */
  openBoard(owner: UserRow, clip?: string): void {
    const { address: board } = this.boardOf(owner) ?? {};
    const address = clip ? `${board}#clipbox&videomaker=${clip}` : board;
    if (board) this.service.notices.tell(owner.username, () => ({ cmd: 'clips_open', sessionID: '', address }));
  }

  private boardOf({ username }: UserRow): Board | null {
    const row = this.service.database.get<{ board: string }>('SELECT board FROM clipBoards WHERE username = ?', username);
    return row ? JSON.parse(row.board) : null;
  }

  /** What a browser did not finish, and what an account has left. */
  tidy(): void {
    const { database, files } = this.service;
    const known = new Set(database.all<{ uid: string }>('SELECT uid FROM clips').map(({ uid }) => uid));
    const anHourAgo = Date.now() - 3_600_000;
    for (const path of files.list('clips'))
      if (!known.has(path.split('/')[1] ?? '') && (files.find(path)?.updateDate ?? 0) < anHourAgo) files.delete(path);
  }
}
