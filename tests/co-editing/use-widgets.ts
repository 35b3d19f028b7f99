/*
 * Runs one random action on the voting and list widgets of a page. The actions stand in three
 * lists, for everyone, for editors and for the owner, and the lists a user draws from depend on
 * the rights that the poll reports. The poll thus speaks for the other widgets too.
 */
import type { QZ_CheckList_ID } from '#editor/components/workshop/lists/QZ_CheckList_ID.ts';
import type { QZ_AllHandsMeeting_ID } from '#editor/components/workshop/voting/QZ_AllHandsMeeting_ID.ts';
import type { QZ_Poll_ID } from '#editor/components/workshop/voting/QZ_Poll_ID.ts';
import type { QZ_SpinningWheel_ID } from '#editor/components/workshop/voting/QZ_SpinningWheel_ID.ts';
import type { QZ_UpvoteIdeas_ID } from '#editor/components/workshop/voting/QZ_UpvoteIdeas_ID.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

/** One thing that this user may do to the widgets of a page, each of which has its kind as its `cid`. */
export function useWidgets(page: QZ_Page, { next, pick }: ReturnType<typeof randomNumbers>): void {
  const find = <Kind>(name: string) => page.getComponentByCID(`QZ_${name}_ID`) as Kind;
  const [poll, board] = [find<QZ_Poll_ID>('Poll'), find<QZ_UpvoteIdeas_ID>('UpvoteIdeas')];
  const [wheel, show] = [find<QZ_SpinningWheel_ID>('SpinningWheel'), find<QZ_AllHandsMeeting_ID>('AllHandsMeeting')];
  const list = find<QZ_CheckList_ID>('CheckList');
  // Without ideas this is '', which makes the upvote below do nothing.
  const [text, idea] = [`Text ${next(1000)}`, pick(board.ideas)?.id ?? ''];
  const ofAll = [
    () => poll.castVote(next(poll.options.length)),
    () => show.answer(pick(['up', 'down'] as const)),
    () => wheel.recordSpin(next(wheel.options.length)),
    () => board.addIdea(text),
    () => idea && board.upvoteIdea(idea),
  ];
  const ofEditors = [
    () => QZ_ChangeManager.execUndo(),
    () => QZ_ChangeManager.execRedo(),
    () => pick([() => board.updateIdea(idea, text), () => board.removeIdea(idea)])(),
    () => pick([() => wheel.addOption(text), () => wheel.removeOption(next(3)), () => wheel.moveOption(0, 1)])(),
    () => list.addTodoItem({ item: text, checked: false }),
    () => list.setTask(next(3), pick([undefined, { checked: true }, { index: 0 }, { item: text }])),
  ];
  // Whichever widget has its votes cleared, the call runs inside an edit of the poll.
  const ofOwner = [
    () => poll.edit(() => pick([poll, board, show]).clearVotes()),
    () => poll.moveOption(0, 2),
    () => show.edit(() => Object.assign(show, { pollEnded: !show.pollEnded })),
  ];
  // Rights are read anew on each call. An owner who can edit draws from 14 actions, an editor from
  // 11 and others from 5, so a vote is likelier from those with fewer rights.
  pick([...ofAll, ...(poll.canEdit ? ofEditors : []), ...(poll.isOwner() ? ofOwner : [])])();
}
