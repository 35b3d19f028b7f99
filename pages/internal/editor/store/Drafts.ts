import { draftFolders } from '../../subjects/account/draft-folders.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** Unsaved work of one page. */
export interface Draft {
  readonly eid: string;
  readonly name: string;
  readonly data: string;
  /** The digest of the saved form that it started from. */
  readonly base: string;
}

/** Keeps unsaved pages on this machine, so that neither an outage nor the sudden end of the window loses them. */
export class Drafts {
  /** What was kept last, by page: the same again needs no writing. */
  readonly #kept = new Map<string, string>();
  #last = Promise.resolve();

  constructor(readonly folder: FileSystemDirectoryHandle) {}

  keep({ eid, pageName, pagedata }: QZ_Page, data: string): Promise<void> {
    if (this.#kept.get(eid) === data) return this.#last;
    const { data: saved } = pagedata;
    this.#kept.set(eid, data);
    return this.#afterOthers(async () => {
      const draft: Draft = { eid, name: pageName, data, base: await digest(saved) };
      const file = await (await this.folder.getFileHandle(fileName(eid), { create: true })).createWritable();
      await file.write(JSON.stringify(draft));
      // Only now does the new text take the place of the old.
      await file.close();
    });
  }

  async list(): Promise<Draft[]> {
    const drafts: Draft[] = [];
    for await (const file of this.folder.values()) {
      const text = file instanceof FileSystemFileHandle ? await (await file.getFile()).text() : '';
      // A file whose first writing never ended is empty.
      if (text) drafts.push(JSON.parse(text));
    }
    for (const { eid, data } of drafts) this.#kept.set(eid, data);
    return drafts;
  }

  forget(eid: string): Promise<void> {
    if (!this.#kept.delete(eid)) return this.#last;
    return this.#afterOthers(() => this.folder.removeEntry(fileName(eid)));
  }

  /** What is forgotten stays so, also when an earlier writing takes long. A full disk must not stop the editor. */
  #afterOthers(work: () => Promise<void>): Promise<void> {
    this.#last = this.#last.then(work).catch((error) => console.error('Unsaved work could not be put aside', error));
    return this.#last;
  }
}

/** Null while another window has the same project: that one keeps the drafts. With `waits`, answers when it has closed. */
export async function openDrafts(username: string, projectId: string, waits = false): Promise<Drafts | null> {
  const name = fileName(`${username} ${projectId}`);
  if (!(await hold(`drafts of ${name}`, waits))) return null;
  return new Drafts(await (await draftFolders()).getDirectoryHandle(name, { create: true }));
}

export async function digest(text: string): Promise<string> {
  return new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))).toHex();
}

const fileName = encodeURIComponent;

/** Takes a lock for as long as the window lives. */
function hold(name: string, waits: boolean): Promise<boolean> {
  return new Promise((answer) => {
    void navigator.locks.request(name, { ifAvailable: !waits }, (lock) => {
      answer(lock !== null);
      return lock && new Promise(() => {});
    });
  });
}
