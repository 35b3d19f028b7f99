import {
  type DrawnSheet,
  possibleScale,
  type SheetFormat,
  type SheetLayout,
  type SheetOperations,
  type SheetProject,
} from '#contract/main/sheets.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';
import type { Implementation } from './asker.ts';

/** How long the hidden window waits for another sheet. */
const idleTime = 60_000;
/** A window that takes longer for one sheet hangs. */
const longest = 90_000;
const pixelsPerInch = 96;

/** It serves one project: fonts of the same name may differ in another. */
let press: { readonly window: AppWindow; readonly key: string } | undefined;
let lastTurn: Promise<unknown> = Promise.resolve();
let ending: NodeJS.Timeout | undefined;

/** One hidden window draws all sheets, one after another. */
export const sheetOperations: Implementation<SheetOperations> = {
  prepareSheets: ({ shell }, project) => inTurn(shell, project, async () => {}),
  drawSheet: ({ shell }, project, sheet, format) =>
    inTurn(shell, project, async (window): Promise<DrawnSheet> => {
      const layout = (await window.evaluate(`showSheet(${JSON.stringify(project)}, ${JSON.stringify(sheet)})`)) as SheetLayout;
      const { bytes, isWhole } = await capture(window, layout, format);
      return { ...layout, bytes, isWhole: layout.isWhole && isWhole };
    }),
};

function inTurn<Result>(shell: Shell, project: SheetProject, work: (window: AppWindow) => Promise<Result>): Promise<Result> {
  const result = lastTurn.then(async () => {
    endAfter(longest);
    try {
      return await work(await windowFor(shell, project));
    } finally {
      endAfter(idleTime);
    }
  });
  lastTurn = result.catch(() => undefined);
  return result;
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

function capture(window: AppWindow, { width, height }: SheetLayout, format: SheetFormat): Promise<Pick<DrawnSheet, 'bytes' | 'isWhole'>> {
  const sheet = { left: 0, top: 0, width, height };
  if (format.type === 'png') return window.takePicture(sheet, possibleScale({ width, height }, format.scale));
  const margins = { marginTop: 0, marginRight: 0, marginBottom: 0, marginLeft: 0 };
  // The browser rounds the paper; what it cut off would go to a second page.
  const [paperWidth, paperHeight] = [(width + 2) / pixelsPerInch, (height + 2) / pixelsPerInch];
  return window.whilePainted(sheet, () => window.printToPdf({ ...margins, paperWidth, paperHeight, pageRanges: '1' }));
}
