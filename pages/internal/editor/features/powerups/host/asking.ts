import type { QZ_Powerup } from '#common/records/catalogue.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import type { HostResult } from '#contract/powerups/host.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { PowerupFrame } from '../PowerupFrame.ts';

/** The sender of a power-up's call: its frame, and the project that it is about. */
export interface Asking {
  readonly editor: EditorController;
  readonly frame: PowerupFrame;
  readonly powerup: QZ_Powerup;
  readonly project: QZ_Project;
}

export const succeed = (message: unknown = ''): HostResult => ({ status: 'success', message });
export const fail = (message: string): HostResult => ({ status: 'fail', message });

/** A text of a record that a page has given; empty without one. */
export function textIn(record: object | undefined | null, name: string): string {
  const value = record && Object.hasOwn(record, name) ? Reflect.get(record, name) : '';
  return typeof value === 'string' ? value : '';
}
