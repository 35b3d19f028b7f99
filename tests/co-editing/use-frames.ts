/*
 * Carries out one randomly picked step on the AI frames of a page: an answer that fills, creates
 * or changes a frame, a user's edit of a frame or its children, or undo and redo. The frame and
 * child are drawn first and may both be missing, in which case the steps that need them do
 * nothing. Answers load the AI tools and are awaited, so a caller has to await the whole step.
 */
import type { QZ_DesignFrame_ID } from '#editor/components/sections/designs/QZ_DesignFrame_ID.ts';
import { loadAITools } from '#editor/generating/load-ai-tools.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

/**
 * The type is drawn anew for each answer, without regard to the kind of frame that the answer goes
 * to.
 */
const types = ['gendesigner2', 'genmoodboard', 'genwhiteboard'];

/** One thing that a user may do to the AI's frames of a page, or that the AI answers. */
export async function useFrames(page: QZ_Page, { next, pick }: ReturnType<typeof randomNumbers>): Promise<void> {
  const editor = qz_main.editorController;
  if (!editor) return;
  const frames = page.childComponents.data.filter(({ NAME }) => /^QZ_(Design|Mood|Whiteboard)Frame_ID$/.test(NAME)) as QZ_DesignFrame_ID[];
  const frame = frames.length > 0 ? pick(frames) : undefined;
  const child = frame?.children.length ? pick(frame.children) : undefined;
  const text = `Text ${next(1000)}`;
  // Pieces are 60 high and start 70 apart, so they stack with gaps of 10: the first covers 0 to 60
  // and the second begins at 70.
  const piece = (index: number) => ({
    t: pick(['QZ_Text', 'QZ_Rectangle2', 'QZ_Note2']),
    x: next(300),
    y: index * 70,
    w: 100 + next(100),
    h: 60,
    text,
  });
  const layout = { title: text, c: Array.from({ length: 1 + next(5) }, (_, index) => piece(index)) };
  // The layout travels as JSON text inside the data, beside the target frame or the wish for a new
  // container.
  const answer = async (generatedui: object, data: object) =>
    void (await (
      await loadAITools(editor)
    ).showResults({ aitype: pick(types), data: { ...data, generatedui: JSON.stringify(generatedui) } }));
  const edit = (component: QZ_Component | undefined, values: object) =>
    component && QZ_ChangeManager.edit([component], () => Object.assign(component, values));
  // From four frames on, the first action fills the drawn frame instead of asking for another
  // container.
  const isFull = frames.length > 3;
  // In the answer that changes a child, the piece to remove is drawn separately, so the same child
  // may be rewritten and removed at once.
  await pick<() => unknown>([
    () => answer(layout, isFull ? { frame: frame?.cid } : { container: true }),
    () => answer(layout, frame ? { frame: frame.cid } : { container: true }),
    () =>
      child &&
      answer(
        { c: [{ id: child.cid, text }, piece(9)], removed: next(2) ? [{ id: pick(frame?.children ?? [child]).cid }] : [] },
        { frame: frame?.cid },
      ),
    () => edit(child, { text }),
    () => child && QZ_ChangeManager.edit([child], () => child.moveBy(next(60) - 30, next(60) - 30)),
    () => frame?.setDesignSize(200 + next(400), 200 + next(400), text),
    () => edit(frame, { fillAlpha: next(2) }),
    () => child && QZ_ChangeManager.edit([null], () => page.removeComponent(child.eid)),
    QZ_ChangeManager.execUndo,
    QZ_ChangeManager.execRedo,
  ])();
}
