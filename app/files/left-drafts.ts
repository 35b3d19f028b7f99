import { access } from 'node:fs/promises';
import type { DraftRecord, OpenedProject } from '#contract/main/files.ts';
import { detachDraft, dropDraft, type KeptDraft, listDrafts } from './drafts.ts';
import type { ProjectFolder } from './ProjectFolder.ts';

/** What was there when the application started, by its id. Other drafts belong to the windows of this run. */
let left: Promise<Map<string, KeptDraft>> | undefined;
let isOffered = false;

/** Called before any window can put something aside. */
export function findLeftDrafts(): Promise<Map<string, KeptDraft>> {
  left ??= listDrafts().then(
    (drafts) => new Map(drafts.map((draft) => [draft.id, draft])),
    (error) => {
      console.error('Drafts could not be read', error);
      return new Map();
    },
  );
  return left;
}

/** Takes the drafts that earlier runs have left, once in each run. `choose` lets windows open the files that are named. */
export async function takeLeftDrafts(choose: (file: string) => void): Promise<DraftRecord[]> {
  if (isOffered) return [];
  isOffered = true;
  const drafts = [...(await findLeftDrafts()).values()];
  return Promise.all(
    drafts.map(async ({ base, ...draft }) => {
      const isThere = draft.file !== '' && (await access(draft.file).then(...answers));
      if (isThere) choose(draft.file);
      return { ...draft, file: isThere ? draft.file : '' };
    }),
  );
}

/** Restores the draft of a file that has been opened, unless the file has changed since. */
export async function recoverDraft(folder: ProjectFolder, password?: string): Promise<OpenedProject['draft']> {
  const drafts = await findLeftDrafts();
  const draft = (await listDrafts()).find(({ file }) => file === folder.file);
  if (!draft) return undefined;
  // The file opens, whatever has become of the draft.
  const isBack = folder.holds(draft.base) && (await folder.openDraft(draft, password).catch(() => false));
  if (!isBack) {
    const { base, ...apart } = await detachDraft(draft);
    drafts.set(draft.id, { ...apart, base });
    return apart;
  }
  drafts.delete(draft.id);
  return 'back';
}

export async function openLeftDraft(folder: ProjectFolder, id: string, password?: string): Promise<boolean> {
  const drafts = await findLeftDrafts();
  // The window that has it may load anew.
  const draft = folder.draftId === id ? (await listDrafts()).find((each) => each.id === id) : drafts.get(id);
  if (!draft) throw new Error('This unsaved work is open in another window, or was deleted.');
  if (!(await folder.openDraft(draft, password))) return false;
  drafts.delete(id);
  return true;
}

export async function deleteLeftDraft(id: string): Promise<void> {
  if ((await findLeftDrafts()).delete(id)) await dropDraft(id);
}

const answers = [() => true, () => false] as const;
