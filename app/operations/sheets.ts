import { once } from 'node:events';
import {
  type DrawnSheet,
  possibleScale,
  printableScale,
  type Sheet,
  type SheetFormat,
  type SheetLayout,
  type SheetOperations,
  type SheetProject,
} from '#contract/main/sheets.ts';
import type { WindowBounds } from '#contract/main/windows.ts';
import { taskQueue } from '#contract/task-queue.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';
import type { Implementation } from './asker.ts';

/** How long the hidden window waits for another sheet. */
const idleTime = 60_000;
/** A window that takes longer for one step of its work hangs. */
const longest = 90_000;
const pixelsPerInch = 96;
/** The scale of what is printed as a picture. */
const photographScale = 2;
/** In pixels. */
const pageMargin = 32;

/** The hidden window. It serves one project: fonts of the same name may differ in another. */
let press: { readonly window: AppWindow; readonly key: string } | undefined;
const queue = taskQueue();
let ending: NodeJS.Timeout | undefined;
/** The drawings under way or in the queue, by their ids. */
const drawings = new Map<string, AbortController>();

/** One hidden window draws all sheets, one after another. */
export const sheetOperations: Implementation<SheetOperations> = {
  prepareSheets: ({ shell }, project) => inTurn(shell, project, async () => {}),
  async drawSheet({ shell }, project, sheet, format, drawing) {
    const stop = new AbortController();
    drawings.set(drawing, stop);
    try {
      return await inTurn(shell, project, (window) => unlessStopped(draw(window, project, sheet, format), stop.signal), stop.signal);
    } finally {
      drawings.delete(drawing);
    }
  },
  stopSheet: (_asker, drawing) => drawings.get(drawing)?.abort(),
};

async function draw(window: AppWindow, project: SheetProject, sheet: Sheet, format: SheetFormat): Promise<DrawnSheet> {
  const shown = new AbortController();
  // What hangs would be waited for as long as a large map.
  const giveUp = () => shown.signal.aborted || window.evaluate('endWaiting()');
  window.whenFrameHangs(shown.signal).then(giveUp).catch(console.error);
  try {
    const layout = (await window.evaluate(`showSheet(${JSON.stringify(project)}, ${JSON.stringify(sheet)})`)) as SheetLayout;
    endAfter(longest);
    if (sheet.isOnPages) return { ...layout, ...(await printPages(window, layout)) };
    const { isWhole, ...file } = await capture(window, layout, format);
    return { ...layout, ...file, isWhole: layout.isWhole && isWhole };
  } finally {
    shown.abort();
  }
}

/** The window may hang with what it draws, and goes. The next drawing gets another one. */
function unlessStopped<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> {
  const stopped = once(signal, 'abort').then((): never => {
    void closePress();
    throw signal.reason;
  });
  return Promise.race([work, stopped]);
}

function inTurn<Result>(
  shell: Shell,
  project: SheetProject,
  work: (window: AppWindow) => Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  return queue(async () => {
    signal?.throwIfAborted();
    endAfter(longest);
    try {
      const window = await windowFor(shell, project);
      signal?.throwIfAborted();
      endAfter(longest);
      return await work(window);
    } finally {
      endAfter(idleTime);
    }
  });
}

function endAfter(time: number): void {
  clearTimeout(ending);
  ending = setTimeout(closePress, time).unref();
}

async function closePress(): Promise<void> {
  const window = press?.window;
  press = undefined;
  if (window && !window.isClosed) await window.destroy().catch(console.error);
}

async function windowFor(shell: Shell, { id, folder }: SheetProject): Promise<AppWindow> {
  const key = `${id} ${folder}`;
  if (press?.key === key && !press.window.isClosed) return press.window;
  await closePress();
  const window = await shell.openWindow('sheet.html', { hidden: true });
  press = { window, key };
  await window.whenTrue(`'showSheet' in globalThis`);
  await window.makeTransparent();
  return window;
}

/** The browser breaks the content into pages, each with this much of it and a margin around. It gets some at a time. */
async function printPages(window: AppWindow, { width, height }: SheetLayout): Promise<Pick<DrawnSheet, 'bytes' | 'more'>> {
  const margin = pageMargin / pixelsPerInch;
  const margins = { marginTop: margin, marginRight: margin, marginBottom: margin, marginLeft: margin };
  const [paperWidth, paperHeight] = [width / pixelsPerInch + 2 * margin, height / pixelsPerInch + 2 * margin];
  const print = () => window.printToPdf({ ...margins, paperWidth, paperHeight, generateTaggedPDF: false });
  const bytes = await print();
  const more: (typeof bytes)[] = [];
  while (await window.evaluate('turnPages()')) {
    endAfter(longest);
    more.push(await print());
  }
  return { bytes, more };
}

async function capture(
  window: AppWindow,
  { width, height }: SheetLayout,
  format: SheetFormat,
): Promise<Pick<DrawnSheet, 'bytes' | 'scale' | 'isWhole'>> {
  const sheet = { left: 0, top: 0, width, height };
  if (format.type === 'png') return window.takePicture(sheet, possibleScale({ width, height }, format.scale));
  const photographs: string[] = [];
  for (const part of (await window.evaluate('partsToPhotograph()')) as WindowBounds[]) {
    const { bytes } = await window.takePicture(part, possibleScale(part, photographScale));
    photographs.push(`data:image/png;base64,${bytes.toString('base64')}`);
    endAfter(longest);
  }
  if (photographs.length > 0) await window.evaluate(`layPhotographs(${JSON.stringify(photographs)})`);
  const margins = { marginTop: 0, marginRight: 0, marginBottom: 0, marginLeft: 0 };
  // The browser rounds the paper; what it cut off would go to a second page.
  const scale = printableScale({ width, height });
  // The browser scales to no less than a tenth by itself.
  if (scale < 1) await window.evaluate(`shrink(${scale})`);
  const [paperWidth, paperHeight] = [width, height].map((length) => (length * scale + 2) / pixelsPerInch);
  const print = () => window.printToPdf({ ...margins, paperWidth, paperHeight, pageRanges: '1' });
  return { ...(await window.whilePainted(sheet, print)), scale };
}
