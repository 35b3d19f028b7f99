import { QZ_UserSession } from '../QZ_UserSession.ts';
import { readStored, storedKeys, writeStored } from '../utils/storage.ts';
import { passwordNow, type Sealed, seal, unseal } from './sealed.ts';

/** Something that somebody has written or made, and that nothing else stores. */
export interface KeptWork {
  readonly id: string;
  /** The account, as `getAccount` names it. */
  readonly user: string;
  /** The open project that it belongs to, or the file of this machine; empty for all other pages. */
  readonly project: string;
  /** Its project does not open for the user any more: it is offered wherever they are. */
  readonly isHomeless?: boolean;
  /** What it is, as its owner calls it: "Comment". */
  readonly name: string;
  /** Others have written it, or may have: nobody here could type it again. The name says how it was about to go. */
  readonly isOfOthers?: boolean;
  readonly words: string;
  /** What goes into the clipboard in the place of the words, as of shapes. */
  readonly copied?: string;
  /** A picture or a recording. */
  readonly file?: Blob;
  readonly date: number;
  /** The page of a window in which somebody still works on it. Others leave it alone as long as that is there. */
  readonly page?: string;
  /** The field that the words stood in, as `placeOf` names it, and in `first` what it held before. */
  readonly place?: string;
  readonly first?: string;
  /** The user has left the field. It has the words when it shows again, and nobody is told. */
  readonly isLeft?: boolean;
  /** The service has it, too, as long as its data have this name. They get another one when they go back to an earlier state. */
  readonly storedIn?: string;
}

const day = 24 * 60 * 60 * 1000;
/** Nobody looks for words that old. */
const daysKept = 60;

const pageId = crypto.randomUUID();
const lockOf = (page: string) => `kept by ${page}`;
let isLocked = false;

function projectNow(): string {
  const { editorController: editor, fileProjName } = mainNow();
  // All files have the same id.
  return fileProjName || (editor?.projectObj?.id ?? '');
}

/** Nobody sees the drawer of a project that has closed itself to its user. */
export const isHomelessNow = (): boolean => Boolean(mainNow().rtc?.refusal);

const mainNow = () => (globalThis.qz_main as QZ_Main | undefined) ?? ({} as Partial<QZ_Main>);

/** Puts something into the drawer, or takes the place of what has the same `id` there. Answers the id once it lies on this machine. */
export async function keep(thing: Pick<KeptWork, 'name' | 'words'> & Partial<KeptWork>): Promise<string> {
  const { id = crypto.randomUUID() } = thing;
  const kept: KeptWork = {
    user: QZ_UserSession.getAccount(),
    project: projectNow(),
    isHomeless: isHomelessNow(),
    date: Date.now(),
    ...thing,
    id,
  };
  const password = passwordNow();
  const stored = password ? await seal(kept, password) : kept;
  await change((store) => {
    const putting = store.put(stored);
    // A page that goes would not be there to end it.
    store.transaction.commit();
    return putting;
  });
  return id;
}

/** The same, for what somebody still works on here: it is offered once this page has gone. */
export function keepWhileOpen(thing: Parameters<typeof keep>[0]): Promise<string> {
  if (!isLocked) void navigator.locks?.request(lockOf(pageId), () => new Promise(() => {}));
  isLocked = true;
  return keep({ ...thing, page: pageId });
}

/** The user may not open this project any more: what waits there, also for a field, is offered wherever they are. */
export async function takeFromProject(): Promise<void> {
  // What is being written is kept anew by itself.
  for (const kept of await keptHere()) if (kept.page !== pageId) await keep({ ...kept, isHomeless: true });
}

/** Deletes something kept, because it is stored elsewhere by now or given up. */
export const letGo = (id: string): Promise<void> => change((store) => store.delete(id));

/** A word or two is sooner typed again than read of. */
const fewLetters = 12;

type Words = Pick<KeptWork, 'words'> & Partial<KeptWork>;

const isShort = ({ file, copied, words }: Words) => file === undefined && copied === undefined && words.trim().length < fewLetters;

/** What an owner goes on with by itself is offered to nobody, and what its user has left waits in its field as long as that may show. */
const isAwaited = ({ isLeft, isHomeless, copied }: Words) => isLeft === true && (!isHomeless || copied !== undefined);

/** Whether kept work was interrupted, so that its user would miss it. */
export const isCutOff = (kept: Words): boolean => !isAwaited(kept) && (kept.isOfOthers === true || !isShort(kept));

/** The end of a word, as of a text that was taken away: it has no field to come back to, and nobody would miss it. */
export const isRemnant = (kept: KeptWork): boolean => kept.place === undefined && isShort(kept);

/** What the keys begin with under which fields keep the words of their user by themselves, outside the drawer. */
const ownDrafts = ['qzDraft', 'qzDesignComment'] as const;

/** The key of such a field. `name` says where it belongs. */
export const draftKey = (kind: (typeof ownDrafts)[number], name: string): string => QZ_UserSession.ownKey(kind, name);

/**
 * Whether something of this user waits here, in any project, also what they have left by themselves: a comment that is half written, or a
 * message that could not be sent. Nobody can read what belongs to a protected file. `findDataName` asks the service how its data are named;
 * without an answer it has what it had.
 */
export async function isAnythingWaiting(findDataName?: () => Promise<string | undefined>): Promise<boolean> {
  if (storedKeys().some((key) => ownDrafts.some((kind) => key.startsWith(draftKey(kind, ''))))) return true;
  const [user, all] = [QZ_UserSession.getAccount(), await readAll()];
  const isWork = (kept: KeptWork | Sealed) =>
    'content' in kept ||
    isCutOff(kept) ||
    (!isRemnant(kept) && kept.storedIn === undefined && (kept.file !== undefined || kept.copied !== undefined || kept.words.trim() !== ''));
  const own = all.filter((kept) => kept.user === user);
  if (own.some(isWork)) return true;
  const states = own.flatMap((kept) => ('storedIn' in kept && kept.storedIn) || []);
  const state = states.length > 0 ? await findDataName?.() : undefined;
  return state !== undefined && states.some((each) => each !== state);
}

/** The kept work of this user and place, the newest first, without what another window works on. */
export async function keptHere(): Promise<KeptWork[]> {
  const all = await readAll();
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  const [user, project] = [QZ_UserSession.getAccount(), projectNow()];
  const isOpen = ({ page }: Pick<KeptWork, 'page'>) =>
    page !== undefined && page !== pageId && held.some(({ name }) => name === lockOf(page));
  const limit = oldestDay() * day;
  const old = all.filter(({ date }) => date < limit);
  for (const { id } of old) void letGo(id);
  const here = all.filter(
    (kept) => kept.user === user && (kept.project === project || kept.isHomeless) && !isOpen(kept) && !old.includes(kept),
  );
  const read = await Promise.all(here.map((kept) => ('content' in kept ? unseal(kept, passwordNow()) : kept)));
  return read.filter((kept) => kept !== undefined).toSorted((one, other) => other.date - one.date);
}

/** What lies under the address of the user goes over to their account, unless it is older than that: somebody else had the address then. */
function readAll(): Promise<(KeptWork | Sealed)[]> {
  const { accountId, username, createDate } = QZ_UserSession.getUser();
  return change((store) => {
    const reading: IDBRequest<(KeptWork | Sealed)[]> = store.getAll();
    const takeOver = () => {
      for (const kept of reading.result)
        if (kept.user === username && kept.date >= Number(createDate)) store.put(Object.assign(kept, { user: accountId }));
    };
    if (accountId && username) reading.addEventListener('success', takeOver);
    return reading;
  });
}

/** Only days on which a window was open here count: a clock that is wrong at one start throws nothing away. */
function oldestDay(): number {
  const today = Math.floor(Date.now() / day);
  const days = [...new Set([today, ...(readStored<number[]>('qzDaysHere') ?? [])])].toSorted((one, other) => other - one);
  writeStored('qzDaysHere', days.slice(0, daysKept));
  return Math.min(days[daysKept - 1] ?? 0, today - daysKept);
}

let database: Promise<IDBDatabase> | undefined;

type Work<Result> = (store: IDBObjectStore) => IDBRequest<Result>;

/** Resolves when the change has reached the disk. Where the browser closes the drawer in the middle of it, it is made in the next one. */
async function change<Result>(work: Work<Result>, isAgain = false): Promise<Result> {
  database ??= open();
  const used = database;
  try {
    return await changeIn(await used, work);
  } catch (error) {
    if (isAgain || !/^(AbortError|InvalidStateError)$/.test(Object(error).name)) throw error;
    if (database === used) database = undefined;
    return change(work, true);
  }
}

async function changeIn<Result>(drawer: IDBDatabase, work: Work<Result>): Promise<Result> {
  // Others are complete while the system still holds them, and a power cut takes them.
  const changing = drawer.transaction('kept', 'readwrite', { durability: 'strict' });
  const request = work(changing.objectStore('kept'));
  await new Promise((resolve, reject) => Object.assign(changing, { oncomplete: resolve, onabort: () => reject(changing.error) }));
  return request.result;
}

function open(): Promise<IDBDatabase> {
  const opening = indexedDB.open('kept', 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore('kept', { keyPath: 'id' });
  // The browser ends it by itself when its data are cleared or the disk fails: the next thing that is kept opens it anew.
  const forget = () => {
    database = undefined;
  };
  return new Promise((resolve, reject) => {
    opening.onsuccess = () => resolve(Object.assign(opening.result, { onclose: forget }));
    opening.onerror = () => {
      forget();
      reject(opening.error);
    };
  });
}
