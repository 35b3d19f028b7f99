import type { NumberedEdit } from '#contract/rooms/edits.ts';

/** An edit that cannot be applied must not keep those after it from the page: the next save would erase them. */
export function passOver({ cmd, seq }: NumberedEdit, reason: unknown): void {
  console.warn(`Edit ${seq} (${cmd}) of a co-editor is passed over:`, reason);
}

export const tooDeep = 'Its values are nested too deeply';
