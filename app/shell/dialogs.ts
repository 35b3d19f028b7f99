import { once } from 'node:events';
import type { MessageBox, OpenDialog, SaveDialog } from '../../contract/main/dialogs.ts';
import type { Bounds } from '../../contract/main/windows.ts';
import type { AppWindow } from './app-window.ts';
import { askWithZenity } from './ask-with-zenity.ts';
import { pickFiles } from './pick-files.ts';
import { type GivenSavePath, readSavePath } from './save-path.ts';
import { takeScriptedAnswer } from './scripted-answers.ts';
import type { Shell } from './shell.ts';

/** Questions to the user. A dialog takes the mouse and the keyboard from its parent, the window that it belongs to. */
export class Dialogs {
  /** Paths that the user chose: the only ones that a page may name in a later call. */
  readonly chosenPaths = new Set<string>();
  private readonly answering = new Map<string, (answer: unknown) => Promise<void>>();

  constructor(
    private readonly shell: Shell,
    private readonly isHeadless: boolean,
  ) {}

  async showMessageBox(parent: AppWindow | undefined, box: MessageBox): Promise<number> {
    const scripted = takeScriptedAnswer('showMessageBox');
    if (scripted !== undefined) return scripted;
    const answer = await this.showPage(parent, 'message-box.html', 190, box, async (button) => Number(button));
    return answer ?? box.cancelId ?? 0;
  }

  async showOpenDialog(parent: AppWindow, dialog: OpenDialog = {}): Promise<string[]> {
    const paths = takeScriptedAnswer('showOpenDialog') ?? (await pickFiles(parent, dialog));
    for (const path of paths) this.chosenPaths.add(path);
    return paths;
  }

  async showSaveDialog(parent: AppWindow, dialog: SaveDialog = {}): Promise<string | undefined> {
    const path = takeScriptedAnswer('showSaveDialog') ?? (await this.askSavePath(parent, dialog));
    if (path) this.chosenPaths.add(path);
    return path ?? undefined;
  }

  /** Takes the answer of a dialog page and closes it. */
  async answer(window: AppWindow, answer: unknown): Promise<void> {
    await this.answering.get(window.id)?.(answer);
  }

  private async askSavePath(parent: AppWindow, dialog: SaveDialog): Promise<string | undefined> {
    const native = this.isHeadless ? undefined : await whileBlocked(parent, () => askWithZenity(dialog, lifetimeOf(parent)));
    if (native) return native.path;
    return this.showPage(parent, 'save-dialog.html', 250, dialog, (given, window) =>
      readSavePath(given as GivenSavePath, async (name) => {
        const message = `Replace the file ${name}?`;
        return (await this.showMessageBox(window, { message, buttons: ['Cancel', 'Replace'] })) === 1;
      }),
    );
  }

  /** Resolves with what `read` makes of the page's answer; undefined when the user closes the dialog. */
  private async showPage<Answer>(
    parent: AppWindow | undefined,
    page: string,
    height: number,
    question: object,
    read: (answer: unknown, window: AppWindow) => Promise<Answer>,
  ): Promise<Answer | undefined> {
    return whileBlocked(parent, async () => {
      const size = { width: 460, height };
      const place = parent && centre(size, await parent.bounds());
      const window = await this.shell.openWindow(`${page}?${encodeURIComponent(JSON.stringify(question))}`, { ...size, ...place });
      let answer: Answer | undefined;
      this.answering.set(window.id, async (given) => {
        answer = await read(given, window);
        await window.destroy();
      });
      if (!window.isClosed) await once(window, 'closed');
      this.answering.delete(window.id);
      return answer;
    });
  }
}

const centre = (size: { width: number; height: number }, { left, top, width, height }: Bounds) => ({
  left: Math.round(left + (width - size.width) / 2),
  top: Math.round(top + (height - size.height) / 3),
});

function lifetimeOf(window: AppWindow): AbortSignal {
  const lifetime = new AbortController();
  window.once('closed', () => lifetime.abort());
  return lifetime.signal;
}

async function whileBlocked<Result>(parent: AppWindow | undefined, ask: () => Promise<Result>): Promise<Result> {
  await parent?.setInputIgnored(true);
  try {
    return await ask();
  } finally {
    if (!parent?.isClosed) await parent?.setInputIgnored(false);
  }
}
