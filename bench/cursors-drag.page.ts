/*
 * Times one kind of drag on a shared canvas, with and without a timer that keeps moving the
 * cursors of guests.
 */
import { CursorController } from '#editor/features/cursors/CursorController.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { dragInEditor, openCanvas } from './support/dragging.ts';

const { editor } = await openCanvas(amount(2000, 100));
const cursors = new CursorController(editor);

/** Dragging a component on a page of 2,000 while twenty cursors move, against the same drag without them. */
export default {
  limit: 1.3,
  async ours() {
    let step = 0;
    const timer = setInterval(() => {
      step++;
      for (let index = 0; index < 20; index++) {
        // The places repeat after 60 ticks: cursor 2 goes from (60, 120) to (237, 179) and back.
        const place = { left: 30 * index + (step % 60) * 3, top: 100 + 10 * index + (step % 60) };
        cursors.showCursor({ sessionID: `session${index}`, firstName: `Guest ${index}`, clientid: '', ...place });
      }
    }, cursors.sendInterval);
    const time = await dragInEditor(editor, 1);
    // The bare side drags in the same editor, so a timer still running would slow it too.
    clearInterval(timer);
    cursors.hideAllCursor();
    return time;
  },
  bare: () => dragInEditor(editor, 1),
} satisfies Benchmark;
