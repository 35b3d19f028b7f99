import { LinkMarks } from '#editor/features/interactions/LinkMarks.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { followers } from '#editor/model/render-queue.ts';
import { RoomController } from '#editor/room/RoomController.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openCanvas, pressFirst, settled } from './support/dragging.ts';
import { painted, until } from './support/editor.ts';

const all = amount(100_000, 200);
const few = amount(1000, 100);
const { editor, show } = await openCanvas(few, all);
new LinkMarks(editor);
const room = joinRoom();

/** Letting go of all that was dragged, until the panel is filled again, on a page of 100,000 against one of 1,000. */
export default { limit: 12, pairs: 5, ours: () => release(all), bare: () => release(few) } satisfies Benchmark;

async function release(count: number): Promise<number> {
  await show(count);
  if (editor.page) await room.followPage(editor.page);
  const send = pressFirst(editor, count);
  send('pointermove', 40, 30);
  await settled();
  const time = await elapsed(async () => {
    send('pointerup', 40, 30);
    await painted();
    // The panel follows nothing during a drag.
    await until(() => editor.lastSetting !== null && followers.has(editor.lastSetting), 'No panel came');
  });
  QZ_ChangeManager.execUndo();
  return time;
}

/** The room of a service that numbers each edit at once. */
function joinRoom(): RoomController {
  let seq = 0;
  const emit = (event: string, ...given: unknown[]) => {
    const answer = given.at(-1) as (reply: object) => void;
    if (event === 'missededits') answer({ seq, edits: [] });
    if (event === 'sendmsg' && typeof answer === 'function') setTimeout(() => answer({ seq: ++seq }));
  };
  const room = Object.assign(new RoomController(editor), { socket: { id: 'bench', connected: true, emit } as never, projectloaded: true });
  qz_main.rtc = room;
  room.followTree({ seq: 0, edits: [] });
  room.catchUp();
  return room;
}
