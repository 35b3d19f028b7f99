/*
 * Passes the pages' questions about updates on to the two updaters, one for the application and
 * one for packs.
 */
import type { UpdateOperations } from '#contract/main/updates.ts';
import type { Updaters } from '../ota/start-updaters.ts';
import type { Implementation } from './asker.ts';

/**
 * Read only when an operation runs, so the table can be built first; `offerUpdaters` must have run
 * before any call.
 */
let updaters: Updaters;

/** Makes the updaters known to the operations below, before the first window opens. */
export function offerUpdaters(started: Updaters): void {
  updaters = started;
}

export const updateOperations: Implementation<UpdateOperations> = {
  'qz-autoupdate-state': () => updaters.application.mergedState(),
  'qz-autoupdate-install': () => updaters.application.quitAndInstall(),
  'qz-ota-state': () => updaters.packs.getState(),
  'qz-ota-check': () => updaters.packs.checkForUpdates(),
  'qz-ota-relaunch': () => updaters.packs.relaunch(),
};
