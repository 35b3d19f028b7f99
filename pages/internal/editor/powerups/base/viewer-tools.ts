import { nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import type { PowerUp } from './PowerUp.ts';

/** The export button in the title bar, for those who may only look and so have no toolbar. */
export function viewerTools(
  drawing: Pick<PowerUp, 'isReadonly' | 'isPicture' | 'editor'>,
  isBlank: boolean,
  open: (event: MouseEvent) => unknown,
): unknown {
  return offersExport(drawing) && !isBlank ? toolButton('Export', 'download', open) : nothing;
}

/** Whether a drawing itself offers its export, to those who only look. Editors of a locked page keep their toolbars. */
export function offersExport({ isReadonly, isPicture, editor }: Pick<PowerUp, 'isReadonly' | 'isPicture' | 'editor'>): boolean {
  if (!isReadonly || isPicture) return false;
  return qz_main.PUBLIC ? editor.projectObj?.enableExport === true : editor.VIEWER === true;
}
