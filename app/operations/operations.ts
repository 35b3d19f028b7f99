/*
 * Gathers the groups of operations into one table and runs from it what a page names. `operate`
 * receives the id of the asking window, a name and the page's arguments. It looks the name up,
 * makes the asker of shell and window, and puts it before the arguments. The operation's result or
 * error becomes the outcome of the promise.
 */
import type { MainOperations } from '#contract/main/main-operations.ts';
import type { Shell } from '../shell/shell.ts';
import type { Asker, Implementation } from './asker.ts';
import { automationOperations } from './automations.ts';
import { dialogOperations } from './dialogs.ts';
import { fileOperations } from './files.ts';
import { filmingOperations } from './filming.ts';
import { loginOperations } from './login.ts';
import { measuringOperations } from './measuring.ts';
import { pictureOperations } from './pictures.ts';
import { serviceOperations } from './services.ts';
import { sharedValueOperations } from './shared-values.ts';
import { sheetOperations } from './sheets.ts';
import { updateOperations } from './updates.ts';
import { windowOperations } from './windows.ts';

/**
 * Names must differ between the groups: of two equal keys the later spread would win without a
 * word.
 */
const operations: Implementation<MainOperations> = {
  ...automationOperations,
  ...dialogOperations,
  ...fileOperations,
  ...filmingOperations,
  ...loginOperations,
  ...measuringOperations,
  ...pictureOperations,
  ...serviceOperations,
  ...sharedValueOperations,
  ...sheetOperations,
  ...updateOperations,
  ...windowOperations,
};

/** Runs the operation that a page of ours asked for. */
export async function operate(shell: Shell, windowId: string, name: string, given: unknown[]): Promise<unknown> {
  // Own keys alone count, or names such as "toString" would find what every object inherits.
  if (!Object.hasOwn(operations, name)) throw new Error(`The main process has no operation "${name}"`);
  const operation = operations[name as keyof MainOperations] as (asker: Asker, ...given: unknown[]) => unknown;
  return operation({ shell, window: shell.findWindow(windowId) }, ...given);
}
