import { takeTurns } from '#common/utils/next-frame.ts';
import { parseStored } from '#common/utils/storage.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import { draftFolderOf, draftFolders, draftLock } from '#subjects/account/draft-folders.ts';

/** Unsaved work of one page; with an empty `eid`, of the list of pages. */
export interface PageDraft {
  readonly eid: string;
  readonly name: string;
  readonly data: string;
  /** The digest of the saved form that it started from. */
  readonly base: string;
  /** All that the service did not have, as its window has signed it: sent again, it merges with what others have done since. */
  readonly edits?: readonly Edit[];
  /** The thing in the drawer as which it was offered to a user who could not bring it to the project. */
  readonly offered?: string;
}

/** A draft, with the saved form that it started from. */
export type SetAsidePage = Pick<PageDraft, 'eid' | 'name' | 'data' | 'edits'> & { readonly saved: string };

/** How much is written at once, in characters: that takes less than a frame. */
const portion = 2 ** 20;
/** The longest text that the browser reads, in characters. */
const mostText = 2 ** 29 - 24;

/** Keeps unsaved pages on this machine, so that neither an outage nor the sudden end of the window loses them. */
export class Drafts {
  /** What was kept last, by page: the same again needs no writing. */
  readonly #kept = new Map<string, { readonly edits: string; readonly data: string }>();
  #base: { readonly saved: string; readonly digest: Promise<string> } | undefined;
  #last = Promise.resolve();

  private constructor(
    readonly folder: FileSystemDirectoryHandle,
    /** What an earlier window has left behind, by page. Nobody asks for what this one puts aside. */
    readonly left: Map<string, PageDraft>,
    /** Leaves the drafts to another window: this one will put nothing aside. */
    readonly release: () => void,
  ) {
    for (const eid of left.keys()) this.#kept.set(eid, { edits: '', data: '' });
  }

  static async in(folder: FileSystemDirectoryHandle, release: () => void): Promise<Drafts> {
    return new Drafts(folder, new Map((await readAll(folder)).map((draft) => [draft.eid, draft])), release);
  }

  /** The pages of which something lies there. */
  get kept(): string[] {
    return [...this.#kept.keys()];
  }

  /** The edits of an earlier window, once. */
  takeEdits(eid: string): readonly Edit[] {
    const { edits } = this.left.get(eid) ?? {};
    if (edits) this.left.delete(eid);
    return edits ?? [];
  }

  keep({ eid, name, data, edits, saved }: SetAsidePage): Promise<void> {
    const state = { edits: `${edits?.at(-1)?.number} ${edits?.length}`, data };
    const kept = this.#kept.get(eid);
    if (kept?.edits === state.edits && kept.data === data) return this.#last;
    this.#kept.set(eid, state);
    return this.#afterOthers(async () => this.#write({ eid, name, data, base: await this.#digestOf(saved), edits }));
  }

  /** Many drafts start from the same saved form. */
  #digestOf(saved: string): Promise<string> {
    if (this.#base?.saved !== saved) this.#base = { saved, digest: digest(saved) };
    return this.#base.digest;
  }

  noteOffered(draft: PageDraft, offered: string): Promise<void> {
    return this.#afterOthers(() => this.#write({ ...draft, offered }));
  }

  async list(): Promise<PageDraft[]> {
    await this.#last;
    return readAll(this.folder);
  }

  forget(eid: string): Promise<void> {
    this.left.delete(eid);
    // What has been saved since takes the place of this text, which is as long as the page.
    this.#base = undefined;
    if (!this.#kept.delete(eid)) return this.#last;
    return this.#afterOthers(() => this.folder.removeEntry(fileName(eid)));
  }

  async #write(draft: PageDraft): Promise<void> {
    const file = await (await this.folder.getFileHandle(fileName(draft.eid), { create: true })).createWritable();
    let length = 0;
    for (const piece of piecesOf(draft)) {
      if (length > 0) await takeTurns();
      length += piece.length;
      if (length > mostText) {
        await file.abort();
        throw new RangeError('It is too long to be read again');
      }
      await file.write(piece);
    }
    // Only now does the new text take the place of the old.
    await file.close();
  }

  /** What is forgotten stays so, also when an earlier writing takes long. A full disk must not stop the editor. */
  #afterOthers(work: () => Promise<void>): Promise<void> {
    this.#last = this.#last.then(work).catch((error) => console.error('Unsaved work could not be put aside', error));
    return this.#last;
  }
}

/**
 * Opens the drafts of a project; null while another window has the same one, which keeps them. With `waits`, answers when that has closed.
 */
export async function openDrafts(projectId: string, waits = false): Promise<Drafts | null> {
  const name = draftFolderOf(projectId);
  // What a window from before an update has left comes there only while nobody has the lock.
  const folders = await draftFolders();
  const folder = folders.getDirectoryHandle(name, { create: true });
  folder.catch(() => {});
  const release = await hold(draftLock(name), waits);
  return release && Drafts.in(await folder, release);
}

/** Whether a window has left unsaved work of the project. */
export async function hasProjectDrafts(projectId: string): Promise<boolean> {
  const folder = await (await draftFolders()).getDirectoryHandle(draftFolderOf(projectId)).catch(() => null);
  return folder !== null && !(await folder.keys().next()).done;
}

/** Whether a draft started from this saved form. Earlier versions took the digest of a long text as a whole. */
export const startedFrom = async ({ base }: Pick<PageDraft, 'base'>, saved: string): Promise<boolean> =>
  base === (await digest(saved)) || base === (await digestAtOnce(saved));

/** That of a long text is made of those of its portions: all of it at once would hold the window up. */
async function digest(text: string): Promise<string> {
  if (text.length <= portion) return digestAtOnce(text);
  const digests: string[] = [];
  for (let at = 0; at < text.length; at += portion) {
    digests.push(await digest(text.slice(at, at + portion)));
    await takeTurns();
  }
  return digest(digests.join(''));
}

const encoder = new TextEncoder();
const digestAtOnce = async (text: string): Promise<string> =>
  new Uint8Array(await crypto.subtle.digest('SHA-256', encoder.encode(text))).toHex();

/** The JSON text of a draft. What is long in it are its page, and components that an edit has brought back: these come in portions. */
function* piecesOf(draft: PageDraft): Generator<string> {
  const texts: string[] = [];
  const mark = crypto.randomUUID();
  const take = (_name: string, value: unknown) => {
    if (typeof value !== 'string' || value.length <= portion) return value;
    texts.push(value);
    return mark;
  };
  for (const [index, between] of JSON.stringify(draft, take).split(mark).entries()) {
    yield between;
    const text = texts[index] ?? '';
    // Half a sign at an end is written as its number, and joins the other half when it is read.
    for (let at = 0; at < text.length; at += portion) yield JSON.stringify(text.slice(at, at + portion)).slice(1, -1);
  }
}

async function readAll(folder: FileSystemDirectoryHandle): Promise<PageDraft[]> {
  const drafts: PageDraft[] = [];
  for await (const file of folder.values()) {
    // Where a window ended in the middle of writing, the browser leaves what it had beside the draft from before.
    if (file.name.endsWith('.crswap')) {
      await folder.removeEntry(file.name).catch(() => {});
      continue;
    }
    const content = file instanceof FileSystemFileHandle && (await file.getFile());
    const text = content ? await content.text() : '';
    const draft = parseStored<PageDraft>(text);
    if (draft) drafts.push(draft);
    // A file whose first writing never ended is empty.
    else if (content && text) await setAsideDamaged(folder, content).catch(reportError);
  }
  return drafts;
}

/** What a disk has damaged keeps no project from opening. Its user gets what is left of it. */
async function setAsideDamaged(folder: FileSystemDirectoryHandle, file: File): Promise<void> {
  const { keep } = await import('#common/kept/drawer.ts');
  const project = decodeURIComponent(folder.name).split(' ').at(-1) ?? '';
  // After a power cut it may hold nothing but zeros.
  const left = (await file.text()).replaceAll('\0', '').trim();
  if (left) await keep({ name: 'Damaged draft of a page.txt', words: '', file: new Blob([left]), project });
  await folder.removeEntry(file.name);
}

/** No id of a page becomes a single percent sign. */
const fileName = (eid: string) => encodeURIComponent(eid) || '%';

/** Takes a lock, and answers what gives it back before the window closes; null when another window has it. */
function hold(name: string, waits: boolean): Promise<(() => void) | null> {
  return new Promise((answer) => {
    void navigator.locks.request(name, { ifAvailable: !waits }, (lock) => {
      if (lock) return new Promise<void>((release) => answer(release));
      answer(null);
    });
  });
}
