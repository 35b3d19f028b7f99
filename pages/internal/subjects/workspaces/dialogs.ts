/*
 * Asks the user before a project is renamed, copied, moved or deleted, and passes the answer on to
 * the code that does it. Renaming and deleting use simple questions, while copying and moving use
 * the form dialog, which stays open when its `run` rejects.
 */
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { alert, askText, confirm } from '#common/widgets/questions.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { openFormDialog } from './form-dialog.ts';
import { renameItem, sendCopy, trashItem } from './items.ts';

export async function openItemRenameDialog(project: QZ_Project): Promise<void> {
  const title = await askText(`Rename ${nounOf(project)}`, {
    label: 'Name',
    value: project.title,
    action: 'Rename',
    longest: longestTitle,
  });
  // An empty or unchanged name, like a dismissed question, sends nothing.
  if (title && title !== project.title) await renameItem(project, title);
}

export function openCopyDialog(project: QZ_Project): Promise<void> {
  // On a board comments lie among the notes. Those of other projects do not go along.
  const comments = project.drawingType === 'mindcove' ? ', with the comments on the board and its cards' : '';
  return openFormDialog({
    title: 'For: ',
    named: project.title,
    note: `The receiver gets a copy of their own${comments}. Later changes do not reach it.`,
    label: "Receiver's email",
    action: 'Send a copy',
    async run(email) {
      // A rejection skips the text below and shows up as the problem in the form; the text
      // replaces the form only after success.
      await sendCopy(project, email);
      return `A copy of "${project.title}" is on its way to ${email.trim()}.`;
    },
  });
}

/** `move` answers whether it is done. */
export async function openMoveDialog(project: QZ_Project, spaces: QZ_Atelion[], move: (to: QZ_Atelion) => Promise<boolean>): Promise<void> {
  if (project.flash) return alert("You can't move the old flash type projects to other spaces ");
  // Must come before the form: with no choices at all, `run` would get an id that matches no
  // space.
  if (spaces.length === 0) return alert('You own no other space to move it to.');
  const [title, noun] = moves[project.projectType] ?? ['Move project', 'project'];
  await openFormDialog({
    title,
    note: `Move this ${noun} to another space. Note: Only owned spaces are listed here.`,
    label: 'Space',
    choices: Object.fromEntries(spaces.map(({ id, title }) => [id, title])),
    action: 'Move',
    // The form answers with the id, which tells spaces of the same title apart. The cast holds
    // because the choices are made from this same list. When `move` answers false, the form stays
    // open.
    run: (id) => move(spaces.find((space) => space.id === id) as QZ_Atelion),
  });
}

export async function openDeleteDialog(project: QZ_Project): Promise<void> {
  const detail = `“${project.title}” goes to the trash for everyone. It can be restored from there for 30 days.`;
  if (await confirm(`Delete ${nounOf(project)}`, { detail, action: 'Delete', danger: true })) await trashItem(project);
}

const nounOf = ({ projectType }: QZ_Project) => ({ designfile: 'file', designembed: 'embed' })[projectType] ?? 'project';

/**
 * Types without an entry here are moved as a plain "project".
 */
const moves: Record<string, [title: string, noun: string]> = {
  designfile: ['Move file', 'file'],
  designembed: ['Move Embed', 'embed'],
  powerupproject: ['Move Powerup', 'powerup'],
};
