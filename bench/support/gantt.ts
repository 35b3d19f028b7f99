/*
 * Keeps one editor with one Gantt chart open and times how long it takes to show 500 tasks. The
 * tasks, their encoded text and the chart are made once, when the module loads, and shared by what
 * `ganttBenchmark` returns, so each run has to leave the chart or the bare box empty for the next.
 */
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_GanttChart_ID } from '#editor/powerups/gantt/QZ_GanttChart_ID.ts';
import { type Benchmark, elapsed } from '../benchmark.ts';
import { openEditor, painted } from './editor.ts';

const dayOf = (index: number) => new Date(2027, 0, 1 + (index % 90)).toISOString();
const tasks = Array.from({ length: 500 }, (_, index) => ({
  id: `task${index}`,
  title: `Task ${index}`,
  startDate: dayOf(index),
  endDate: dayOf(index + 7),
  priority: 'medium',
  assignees: [{ name: 'Grace Okafor' }],
}));
const columns = Array.from({ length: 10 }, (_, at) => ({
  id: `group${at}`,
  title: `Group ${at}`,
  cards: tasks.slice(at * 50, at * 50 + 50),
}));
const full = encodeDocument({ columns, settings: {} });

const editor = await openEditor();
await editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>
  <component type="QZ_GanttChart_ID" eid="k" cid="k" x="0" y="0" w="1200" h="600"><settings></settings></component></children></component>`);
editor.showBox({ x: 0, y: 0, width: 1200, height: 600 });
await editor.whenLoaded(60_000);
const gantt = editor.page?.getComponentByCID('k') as QZ_GanttChart_ID;

async function show(data: string, rows: number): Promise<void> {
  gantt.ganttData = data;
  await painted();
  const shown = gantt.ground.querySelectorAll('.gantt-task').length;
  // Throws unless exactly the expected rows are there. With `autoSize` the height must also be
  // over 1000 pixels with rows and at most 1000 without, so a run that draws nothing cannot pass
  // for a fast one.
  if (shown !== rows || (gantt.autoSize && gantt.height > 1000 !== rows > 0)) throw new Error(`${shown} rows on ${gantt.height} pixels`);
}

const bare = document.createElement('div');
bare.style.cssText = 'position: fixed; top: 0; width: 1200px; height: 600px; overflow: auto; background: white';

function drawBare(): void {
  const box = (style: string, textContent = '') => Object.assign(document.createElement('div'), { style, textContent });
  for (const [index, { title, startDate, endDate }] of tasks.entries()) {
    const row = bare.appendChild(box('position: relative; display: flex; height: 36px'));
    // Fourteen pixels a day from 400 on: task 91 wraps to day 1 and gets 414. Being absolute, the
    // bar takes no room in the flex row.
    const bar = box(`position: absolute; left: ${400 + (index % 90) * 14}px; width: 112px; height: 24px; background: #1c7ce2`, title);
    row.append(box('width: 200px', title), box('width: 66px', startDate.slice(5, 10)), box('width: 66px', endDate.slice(5, 10)), bar);
  }
  document.body.append(bare);
}

/** Measures from the stored text of 500 tasks to their painted chart, against as many bare rows and bars. */
export const ganttBenchmark = (autoSize: boolean): Benchmark => ({
  limit: 3,
  ours: async () => {
    gantt.autoSize = autoSize;
    const time = await elapsed(() => show(full, tasks.length));
    // Emptied after the clock has stopped; `show` also waits for the painting, which keeps it out
    // of the next measurement.
    await show(encodeDocument({ columns: [] }), 0);
    return time;
  },
  bare: async () => {
    const time = await elapsed(async () => {
      drawBare();
      await painted();
    });
    bare.replaceChildren();
    bare.remove();
    await painted();
    return time;
  },
});
