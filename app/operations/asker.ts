import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';

/** The window that asks for an operation. */
export interface Asker {
  shell: Shell;
  window: AppWindow;
}

/** The main process's side of a topic: each operation also learns who asks. */
export type Implementation<Topic> = {
  [Name in keyof Topic]: Topic[Name] extends (...given: infer Given) => Promise<infer Result>
    ? (asker: Asker, ...given: Given) => Result | Promise<Result>
    : never;
};
