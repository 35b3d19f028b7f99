import { nothing } from 'lit';
import { toolButton } from '../../../../common/widgets/controls.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

/** Whoever may only look has no toolbar; a screen leaves by its title bar. */
export function viewerTools(wireframe: QZ_Wireframe_ID): unknown {
  const isOffered = wireframe.isReadonly && !wireframe.isPicture && !wireframe.isBlank && isViewing(wireframe);
  return isOffered ? toolButton('Export', 'download', () => wireframe.openExport()) : nothing;
}

/** Editors of a locked page keep their toolbars. */
const isViewing = ({ editor }: QZ_Wireframe_ID) =>
  !qz_main.REVISION && (qz_main.PUBLIC ? editor.projectObj?.enableExport === true : editor.VIEWER === true);
