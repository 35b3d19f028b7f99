import { nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import type { PowerUp } from './PowerUp.ts';

/** Whoever may only look has no toolbar: what makes files of its own has a button in its title bar. */
export function viewerTools(
  drawing: Pick<PowerUp, 'isReadonly' | 'isPicture' | 'editor'>,
  isBlank: boolean,
  open: (event: MouseEvent) => unknown,
): unknown {
  return offersExport(drawing) && !isBlank ? toolButton('Export', 'download', open) : nothing;
}

/** To those who only look. Editors of a locked page keep their toolbars. */
export function offersExport({ isReadonly, isPicture, editor }: Pick<PowerUp, 'isReadonly' | 'isPicture' | 'editor'>): boolean {
  if (!isReadonly || isPicture || qz_main.REVISION) return false;
  return qz_main.PUBLIC ? editor.projectObj?.enableExport === true : editor.VIEWER === true;
}
