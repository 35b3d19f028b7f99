import { once } from 'node:events';
import type { FolderListing, MessageBox, OpenDialog, SaveDialog } from '#contract/main/dialogs.ts';
import type { WindowBounds } from '#contract/main/windows.ts';
import type { AppWindow } from './app-window.ts';
import { keepInFront, whileCovered } from './cover.ts';
import { pickFilePaths } from './pick-file-paths.ts';
import { firstFolder, type GivenSavePath, listFolder, readSavePath } from './save-path.ts';
import { takeScriptedAnswer } from './scripted-answers.ts';
import type { Shell } from './shell.ts';

/** Questions to the user. A dialog takes the mouse and the keyboard from its parent, the window that it belongs to. */
export class Dialogs {
  /** Paths that the user chose: the only ones that a page may name in a later call. */
  readonly chosenPaths = new Set<string>();
  /** The dialogs that are pages of ours, by their windows. */
  private readonly shown = new Map<AppWindow, { page: string; question: object; answer(given: unknown): Promise<void> }>();
  /** A page may ask, and a quick user answer, before its window has been put in its place. */
  private opening: Promise<unknown> | undefined;
  private lastSavePath: string | undefined;

  constructor(private readonly shell: Shell) {}

  async showMessageBox(parent: AppWindow | undefined, box: MessageBox): Promise<number> {
    const scripted = takeScriptedAnswer('showMessageBox');
    if (scripted !== undefined) return scripted;
    const answer = await this.showPage(parent, 'message-box.html', { width: 460, height: 190 }, box, async (button) => Number(button));
    return answer ?? box.cancelId ?? 0;
  }

  async showOpenDialog(parent: AppWindow, dialog: OpenDialog = {}): Promise<string[]> {
    const paths = takeScriptedAnswer('showOpenDialog') ?? (await pickFilePaths(parent, dialog));
    for (const path of paths) this.chosenPaths.add(path);
    return paths;
  }

  async showSaveDialog(parent: AppWindow, dialog: SaveDialog = {}): Promise<string | undefined> {
    const path = takeScriptedAnswer('showSaveDialog') ?? (await this.askSavePath(parent, dialog));
    if (!path) return undefined;
    this.chosenPaths.add(path);
    this.lastSavePath = path;
    return path;
  }

  /** Takes the answer of a dialog page and closes it. */
  async answer(window: AppWindow, answer: unknown): Promise<void> {
    await this.opening;
    await this.shown.get(window)?.answer(answer);
  }

  /** A save dialog shows the user's folders, so no other page may take its picture. */
  async isDialog(window: AppWindow): Promise<boolean> {
    await this.opening;
    return this.shown.has(window);
  }

  /** No other page may look into the user's folders. */
  async listFolder(window: AppWindow, folder?: string): Promise<FolderListing> {
    await this.opening;
    const dialog = this.shown.get(window);
    if (dialog?.page !== savePage) throw new Error('This window is no save dialog');
    return listFolder(folder ?? (await firstFolder(dialog.question, this.lastSavePath)), dialog.question);
  }

  private async askSavePath(parent: AppWindow, dialog: SaveDialog): Promise<string | undefined> {
    return this.showPage(parent, savePage, { width: 560, height: 520 }, dialog, (given, window) =>
      readSavePath(given as GivenSavePath, dialog, async (name) => {
        const message = `Replace the file ${name}?`;
        return (await this.showMessageBox(window, { message, buttons: ['Cancel', 'Replace'] })) === 1;
      }),
    );
  }

  /** Resolves with what `read` makes of the page's answer; undefined when the user closes the dialog. */
  private async showPage<Answer>(
    parent: AppWindow | undefined,
    page: string,
    size: Size,
    question: object,
    read: (answer: unknown, window: AppWindow) => Promise<Answer>,
  ): Promise<Answer | undefined> {
    return whileCovered(parent, async () => {
      const bounds = parent && centre(enlarged(size, await parent.zoom()), await parent.bounds());
      const opening = this.shell.openWindow(`${page}?${encodeURIComponent(JSON.stringify(question))}`, bounds ?? size);
      this.opening = opening.catch(() => {});
      const window = await opening;
      let answer: Answer | undefined;
      const take = async (given: unknown) => {
        answer = await read(given, window);
        await window.destroy();
      };
      this.shown.set(window, { page, question, answer: take });
      // Either window may close meanwhile.
      if (parent) keepInFront(window, parent).catch(() => {});
      if (!window.isClosed) await once(window, 'closed');
      this.shown.delete(window);
      return answer;
    });
  }
}

const savePage = 'save-dialog.html';

interface Size {
  readonly width: number;
  readonly height: number;
}

const enlarged = ({ width, height }: Size, zoom: number): Size => ({ width: Math.round(width * zoom), height: Math.round(height * zoom) });

/** What is larger than its parent begins at the edge of the screen, also of one to the left of the first. */
const centre = (size: Size, { left, top, width, height }: WindowBounds): WindowBounds => ({
  ...size,
  left: Math.max(Math.min(0, left), Math.round(left + (width - size.width) / 2)),
  top: Math.max(Math.min(0, top), Math.round(top + (height - size.height) / 3)),
});
